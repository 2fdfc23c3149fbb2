import { useEffect, useState } from 'react';
import type { TaskKind, TaskRecord } from '../../../shared/types/task';
import { TaskCard } from './TaskCard';
import { TaskLogDialog } from './TaskLogDialog';
import { useTasks } from './useTasks';
import { WhileYouWait } from './WhileYouWait';

/** The background tasks, one card each, at the corner of the window whatever page or series is open. */
export function ActivityIndicator() {
  const { tasks, dismiss } = useTasks();
  const [now, setNow] = useState(Date.now);
  const [logged, setLogged] = useState<TaskRecord | null>(null);
  const [explained, setExplained] = useState<TaskKind | null>(null);

  const anyRunning = tasks.some(({ state }) => state === 'running');
  useEffect(() => {
    if (!anyRunning) return;
    const clock = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(clock);
  }, [anyRunning]);

  return (
    <>
      {tasks.length > 0 && (
        <section
          aria-label="Background tasks"
          className="fixed right-4 bottom-10 z-30 flex max-h-[70dvh] w-[22rem] max-w-[90vw] flex-col gap-3 overflow-y-auto"
        >
          {tasks.map((task) => (
            <TaskCard
              key={task.id}
              task={task}
              now={now}
              onDismiss={() => dismiss(task.id)}
              onExplain={() => setExplained(task.kind)}
              onLog={() => setLogged(task)}
            />
          ))}
        </section>
      )}
      {logged && <TaskLogDialog task={logged} onClose={() => setLogged(null)} />}
      {explained && <WhileYouWait kind={explained} onClose={() => setExplained(null)} />}
    </>
  );
}
