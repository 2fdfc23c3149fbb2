import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { endSentence, isPass, isWatched, type PassKind, taskSentence } from '../../../../shared/ingestion/runSentences';
import type { TaskRecord } from '../../../../shared/types/app/task';
import { useSeriesStore } from '../../../stores/seriesStore';
import type { Banner } from '../useBanner';

/** What the review page can set going. */
export type Work = PassKind | 'ingest' | 'promote' | 'detectChapters';

/** The tasks that end in an answer to a press on this page, as long as it is open. */
const answeredHere = new Set<string>();

export const isEndToldOnPage = ({ id, state }: TaskRecord): boolean => state !== 'running' && answeredHere.has(id);

/** Those whose end the author has been told, here or on an earlier visit. */
const told = new Set<string>();

/**
 * What lasts for hours may end while she is elsewhere, or have been begun before a restart. What a reading has changed in
 * the book stands nowhere else; of a failed one, its card tells.
 */
const endsWithoutAnswer = ({ kind, state }: TaskRecord): boolean =>
  isPass(kind) || (kind === 'ingest' && state === 'done');

/**
 * Follows the tasks of the open series in the banner, wherever they were begun. `awaited` is the work whose answer
 * comes to this page: it says how that ended.
 */
export function useWatchedTasks(banner: Banner, awaited: readonly Work[], onEnded: (task: TaskRecord) => void) {
  const [running, setRunning] = useState<readonly Pick<TaskRecord, 'id' | 'kind'>[]>([]);
  const openPath = useSeriesStore(({ activeSeries }) => activeSeries?.dbPath);
  const heard = useRef({
    ids: new Set<string>(),
    failedIds: new Set<string>(),
    sentence: '',
    promotionId: '',
    answeredId: '',
  });

  const follow = useEffectEvent((task: TaskRecord) => {
    const { id, kind, state } = task;
    const { current } = heard;
    if (!isWatched(kind) || task.seriesPath !== openPath) return;
    // Its answers may still come after it has failed, and then no press waits for them.
    const hasFailed = current.failedIds.has(id);
    if (state === 'failed') current.failedIds.add(id);
    if (hasFailed || awaited.some((work) => work === kind)) answeredHere.add(id);
    const isKnown = current.ids.has(id);
    current.ids.add(id);
    setRunning((tasks) => [
      ...tasks.filter((other) => other.id !== id),
      ...(state === 'running' ? [{ id, kind }] : []),
    ]);
    if (id === current.answeredId) return;
    if (kind === 'promote') current.promotionId = id;

    const isToldHere =
      state === 'done' && (hasFailed || (endsWithoutAnswer(task) && !awaited.some((work) => work === kind)));
    const sentence = isToldHere ? endSentence(task) : taskSentence(task);
    if (state !== 'running') told.add(id);
    if (sentence === null) banner.withdraw(current.sentence);
    else if (state !== 'running') banner.say(sentence, state === 'failed' ? 'danger' : 'info');
    else if (isKnown) banner.goOn(sentence);
    else banner.begin(sentence);
    if (state === 'running') current.sentence = sentence ?? '';
    else onEnded(task);
  });

  const catchUp = useEffectEvent((tasks: TaskRecord[]) => {
    const ended = tasks.filter(({ kind, state }) => isWatched(kind) && state === 'done');
    banner.withdrawFailureBefore(Math.max(0, ...ended.map(({ updatedAt }) => Date.parse(updatedAt))));
    const isNews = (task: TaskRecord) =>
      !heard.current.ids.has(task.id) && (task.state === 'running' || (endsWithoutAnswer(task) && !told.has(task.id)));
    for (const task of tasks.filter(isNews).reverse()) follow(task);
  });

  useEffect(() => {
    let mounted = true;
    // What was pushed meanwhile is newer than the list. Without the list, the page goes on with what it hears.
    taleweft.task.list().then(
      (tasks) => mounted && catchUp(tasks),
      () => undefined,
    );
    const stopListening = taleweft.on('task:update', (task) => follow(task));
    return () => {
      mounted = false;
      stopListening();
      answeredHere.clear();
    };
  }, []);

  return {
    isUnderWay: (work: Work): boolean => running.some(({ kind }) => kind === work),
    /** Once a promotion has answered, its summary stands, whatever its task still reports. */
    promotionAnswered(): void {
      heard.current.answeredId = heard.current.promotionId;
    },
  };
}
