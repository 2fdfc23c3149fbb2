import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { endSentence, isPass, isWatched, type PassKind, taskSentence } from '../../../../shared/ingestion/runSentences';
import type { TaskRecord } from '../../../../shared/types/app/task';
import { useSeriesStore } from '../../../stores/seriesStore';
import type { Banner } from '../useBanner';

/** What the review page can set going. */
export type Work = PassKind | 'ingest' | 'promote' | 'detectChapters';

/** The tasks that end in an answer to a press on this page, as long as it is open. */
const idsToldByPage = new Set<string>();

export const isEndToldOnPage = ({ id, state }: TaskRecord): boolean => state !== 'running' && idsToldByPage.has(id);

/** Those whose end the author has been told, here or on an earlier visit. */
const idsOfToldEnds = new Set<string>();

/**
 * What lasts for hours may end while she is elsewhere, or have been begun before a restart. What a reading has changed in
 * the book stands nowhere else; of a failed one, its card tells.
 */
const isReportedNowhereElse = ({ kind, state }: TaskRecord): boolean =>
  isPass(kind) || (kind === 'ingest' && state === 'done');

function tell(banner: Banner, sentence: string, { state }: TaskRecord, isNew: boolean): void {
  if (state !== 'running') banner.say(sentence, state === 'failed' ? 'danger' : 'info');
  else if (isNew) banner.begin(sentence);
  else banner.goOn(sentence);
}

/**
 * Follows the tasks of the open series in the banner, wherever they were begun. `awaitedWork` is the work whose answer
 * comes to this page: it says how that ended.
 */
export function useWatchedTasks(banner: Banner, awaitedWork: readonly Work[], onEnded: (task: TaskRecord) => void) {
  const openPath = useSeriesStore(({ activeSeries }) => activeSeries?.dbPath);
  const [runningTasks, setRunningTasks] = useState<readonly TaskRecord[]>([]);
  const tasks = useRef(new Map<string, TaskRecord & { hasFailed: boolean }>());
  const lastSentence = useRef('');
  const answeredPromotion = useRef<TaskRecord>(undefined);

  /** Answers whether the task is new here, and whether it had failed before. */
  function remember(task: TaskRecord) {
    const taskBefore = tasks.current.get(task.id);
    tasks.current.set(task.id, { ...task, hasFailed: taskBefore?.hasFailed || task.state === 'failed' });
    setRunningTasks([...tasks.current.values()].filter(({ state }) => state === 'running'));
    return { isNew: !taskBefore, hadFailed: taskBefore?.hasFailed ?? false };
  }

  const showTask = useEffectEvent((task: TaskRecord) => {
    const { id, kind, state } = task;
    if (!isWatched(kind) || task.seriesPath !== openPath) return;
    const { isNew, hadFailed } = remember(task);
    const isAwaited = awaitedWork.some((work) => work === kind);
    // This page tells how these end, so the task card doesn't. After a failure, answers may still come, and no press waits for them.
    if (hadFailed || isAwaited) idsToldByPage.add(id);
    if (state !== 'running') idsOfToldEnds.add(id);
    if (id === answeredPromotion.current?.id) return;

    const showsEnd = state === 'done' && (hadFailed || (isReportedNowhereElse(task) && !isAwaited));
    const sentence = showsEnd ? endSentence(task) : taskSentence(task);
    if (sentence === null) banner.withdraw(lastSentence.current);
    else tell(banner, sentence, task, isNew);
    if (state === 'running') lastSentence.current = sentence ?? '';
    else onEnded(task);
  });

  const catchUp = useEffectEvent((listedTasks: TaskRecord[]) => {
    const doneTasks = listedTasks.filter(({ kind, state }) => isWatched(kind) && state === 'done');
    banner.withdrawFailureBefore(Math.max(0, ...doneTasks.map(({ updatedAt }) => Date.parse(updatedAt))));
    const isNews = (task: TaskRecord) =>
      !tasks.current.has(task.id) &&
      (task.state === 'running' || (isReportedNowhereElse(task) && !idsOfToldEnds.has(task.id)));
    for (const task of listedTasks.filter(isNews).reverse()) showTask(task);
  });

  useEffect(() => {
    let mounted = true;
    // What was pushed meanwhile is newer than the list. Without the list, the page goes on with what it hears.
    taleweft.task.list().then(
      (listed) => mounted && catchUp(listed),
      () => undefined,
    );
    const stopListening = taleweft.on('task:update', (task) => showTask(task));
    return () => {
      mounted = false;
      stopListening();
      idsToldByPage.clear();
    };
  }, []);

  return {
    isUnderWay: (work: Work): boolean => runningTasks.some(({ kind }) => kind === work),
    /** Once a promotion has answered, its summary stands, whatever its task still reports. */
    promotionAnswered(): void {
      answeredPromotion.current = [...tasks.current.values()].findLast(({ kind }) => kind === 'promote');
    },
  };
}
