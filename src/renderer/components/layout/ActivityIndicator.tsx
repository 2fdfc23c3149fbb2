import { useEffect, useState } from 'react';
import type { TaskKind, TaskRecord } from '../../../shared/types/app/task';
import { DialogBoundary } from '../shared/dialogs/DialogBoundary';
import { ErrorBoundary } from '../shared/status/ErrorBoundary';
import { TaskCard } from './TaskCard';
import { TaskLogDialog } from './TaskLogDialog';
import { useTasks } from './useTasks';
import { WhileYouWait } from './WhileYouWait';

/** The background tasks, one card each, whatever page or series is open. They stand under the page and cover nothing. */
export function ActivityIndicator() {
  const { tasks, dismiss } = useTasks();
  const [time, setTime] = useState(Date.now);
  const [logged, setLogged] = useState<TaskRecord | null>(null);
  const [explained, setExplained] = useState<TaskKind | null>(null);

  const anyRunning = tasks.some(({ state }) => state === 'running');
  useEffect(() => {
    if (!anyRunning) return;
    const clock = setInterval(() => setTime(Date.now()), 1000);
    return () => clearInterval(clock);
  }, [anyRunning]);

  return (
    <>
      {tasks.length > 0 && (
        <section
          aria-label="Background tasks"
          // Several may end side by side, and must not take a third of the page until they are dismissed.
          className={`${anyRunning ? 'max-h-[30dvh]' : 'max-h-28'} shrink-0 divide-y divide-border overflow-y-auto border-t border-border bg-surface`}
        >
          {tasks.map((task) => (
            <ErrorBoundary key={task.id} name="This task" resetKey={task}>
              <TaskCard
                task={task}
                time={time}
                onDismiss={() => dismiss(task.id)}
                onExplain={() => setExplained(task.kind)}
                onLog={() => setLogged(task)}
              />
            </ErrorBoundary>
          ))}
        </section>
      )}
      {logged && (
        <DialogBoundary onClose={() => setLogged(null)}>
          <TaskLogDialog task={logged} onClose={() => setLogged(null)} />
        </DialogBoundary>
      )}
      {explained && (
        <DialogBoundary onClose={() => setExplained(null)}>
          <WhileYouWait kind={explained} onClose={() => setExplained(null)} />
        </DialogBoundary>
      )}
    </>
  );
}
