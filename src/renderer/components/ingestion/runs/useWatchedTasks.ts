import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { taskSentence, WATCHED_TASKS } from '../../../../shared/ingestion/runSentences';
import type { TaskRecord } from '../../../../shared/types/app/task';
import { useSeriesStore } from '../../../stores/seriesStore';
import type { Banner } from '../useBanner';

/** Follows the readings and promotions of the open series in the banner, wherever they were begun. */
export function useWatchedTasks(banner: Banner, onEnded: (task: TaskRecord) => void) {
  const [runningIds, setRunningIds] = useState<readonly string[]>([]);
  const openPath = useSeriesStore(({ activeSeries }) => activeSeries?.dbPath);
  const heard = useRef({ ids: new Set<string>(), sentence: '', promotionId: '', answeredId: '' });

  const follow = useEffectEvent((task: TaskRecord) => {
    const { id, kind, state } = task;
    const { current } = heard;
    if (!WATCHED_TASKS.includes(kind) || task.seriesPath !== openPath) return;
    current.ids.add(id);
    setRunningIds((ids) => [...ids.filter((other) => other !== id), ...(state === 'running' ? [id] : [])]);
    if (id === current.answeredId) return;
    if (kind === 'promote') current.promotionId = id;

    const sentence = taskSentence(task);
    if (sentence === null) banner.withdraw(current.sentence);
    else banner.say(sentence, state === 'failed' ? 'danger' : 'info');
    if (state === 'running') current.sentence = sentence ?? '';
    else onEnded(task);
  });

  useEffect(() => {
    let mounted = true;
    // What was pushed meanwhile is newer than the list. Without the list, the page goes on with what it hears.
    taleweft.task.list().then(
      (tasks) => {
        const running = tasks.filter(({ id, state }) => state === 'running' && !heard.current.ids.has(id));
        if (mounted) for (const task of running.reverse()) follow(task);
      },
      () => undefined,
    );
    const stopListening = taleweft.on('task:update', (task) => follow(task));
    return () => {
      mounted = false;
      stopListening();
    };
  }, []);

  return {
    isRunning: runningIds.length > 0,
    /** Once a promotion has answered, its summary stands, whatever its task still reports. */
    promotionAnswered(): void {
      heard.current.answeredId = heard.current.promotionId;
    },
  };
}
