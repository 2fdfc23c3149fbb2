/*
 * Checks how a task's end is put into words, when it causes a notification and what the taskbar
 * shows. Records made by finishedIngest go straight into the narration functions, while recording
 * surfaces stand in for the desktop and note each call. The surface, the task registry and the
 * notification setting are shared state, so the checks install a surface before they act and run
 * strictly one after another. The last step puts the surface back and empties the registry, even
 * after a failure.
 */
import { existsSync } from 'node:fs';
import {
  FLOURISH,
  FLOURISH_AFTER_MS,
  narrateTask,
  notificationText,
  READY_HEADLINE,
  STAGE_NARRATION,
  shouldFlourish,
} from '../../../shared/tasks/taskNarration';
import type { TaskRecord } from '../../../shared/types/app/task';
import {
  __setSignalSurfaceForTest,
  onTaskSnapshot,
  progressValueFor,
  READY_ROUTE,
  type SignalSurface,
  setNotifyOnFinish,
} from '../../services/tasks/readySignal';
import { __resetTaskRegistryForTest, finishTask, listTasks, startTask } from '../../services/tasks/taskRegistry';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withTemporaryRegistry } from '../kit/series';
import { findModule, listSourceFiles, readSource } from '../kit/sourceText';
import { FAILURES_AT_END } from '../support/closings';

/** How the author hears that work is ready, and that no way of telling it can get in the way of the work. */

const NOW = Date.parse('2026-08-08T12:00:00.000Z');
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const ago = (ms: number): string => new Date(NOW - ms).toISOString();

type Ok = Recorder['ok'];

/**
 * The record ends exactly at NOW and began the given duration before it: finishedIngest(HOUR) runs
 * from 11:00 to 12:00 UTC. The changes are spread last, so a caller can replace any field,
 * including state and outcome.
 */
const finishedIngest = (duration: number, changes: Partial<TaskRecord> = {}): TaskRecord => ({
  id: 'finished',
  kind: 'ingest',
  series: 'smoke',
  title: 'A run',
  startedAt: ago(duration),
  updatedAt: ago(0),
  stage: 'done',
  detail: '',
  state: 'done',
  logPath: '',
  cancellable: false,
  outcome: { count: 2277, noun: 'things to review' },
  ...changes,
});

function captureSurface(): SignalSurface & { titles: string[]; progress: number[]; routes: string[] } {
  const titles: string[] = [];
  const progress: number[] = [];
  const routes: string[] = [];
  return {
    titles,
    progress,
    routes,
    isSupported: () => true,
    // Clicks at once, so the route that a notification leads to is recorded without a user.
    notify({ title, onClick }) {
      titles.push(title);
      onClick();
    },
    setProgress: (value) => progress.push(value),
    focusAndRoute: (route) => routes.push(route),
  };
}

/**
 * The return type never lets this stand in for a method of any return type.
 */
function refuse(why: string): never {
  throw new Error(why);
}

/**
 * Says that notifications are unsupported and throws on everything else, so a single unguarded
 * call on the surface would break the task that caused it.
 */
const hostileSurface: SignalSurface = {
  isSupported: () => false,
  notify: () => refuse('no notification service'),
  setProgress: () => refuse('no window'),
  focusAndRoute: () => refuse('no window'),
};

/**
 * Matches anywhere in a text and in any case. It is applied to the spoken words only, so the
 * internal stage names may still contain such terms.
 */
const MACHINERY = /msgbatch_|batch|-submitted|polling|haiku|sonnet|gemini|qwen|ollama|anthropic|token/i;

function checkWords(ok: Ok): void {
  const leaking = Object.entries(STAGE_NARRATION).filter(([, words]) => MACHINERY.test(words));
  ok(`2. no stage speaks of the machinery: ${leaking.map(([stage]) => stage).join(', ')}`, leaking.length === 0);

  // One minute on either side of the limit, so the two runs differ only in whether they earn the
  // flourish. The exact limit itself is not tested.
  const long = finishedIngest(FLOURISH_AFTER_MS + MINUTE);
  const short = finishedIngest(FLOURISH_AFTER_MS - MINUTE);
  const { headline, flourish } = narrateTask(long, NOW);
  ok('3a. a long run carries the flourish', flourish === FLOURISH);
  ok('3b. it has a headline', headline !== '');
  // The record's count of 2277 is expected with a thousands separator.
  ok('3c. the count stands in the headline', headline.includes('2,277'));
  ok('3d. the flourish does not', !headline.includes(FLOURISH));
  ok('3e. the title is the flourish and the headline', notificationText(long, NOW).title === `${FLOURISH} ${headline}`);
  ok('4a. nine minutes earn no flourish', !shouldFlourish(short, NOW));
  ok('4b. eleven do', shouldFlourish(long, NOW));
  ok('4c. the count is there without it', narrateTask(short, NOW).headline.includes('2,277'));

  for (const state of ['failed', 'cancelled'] as const) {
    // Eight hours is a long run, so only the state can be the reason for leaving the flourish out.
    const told = narrateTask(finishedIngest(8 * HOUR, { state, stage: 'failed' }), NOW);
    ok(`5a. ${state}: no flourish`, told.flourish === undefined);
    ok(`5b. ${state}: no headline says ready`, !/ready/i.test(told.headline));
    ok(`5c. ${state}: nothing waits for the author`, !told.ready);
  }
  const inferred = narrateTask(finishedIngest(HOUR, { kind: 'infer', state: 'failed' }), NOW);
  // A detail that is absent passes too; only the denial itself is forbidden.
  ok('5d. what a failed pass has written is not denied', !inferred.detail?.includes('Nothing was added'));
}

async function checkNotifications(ok: Ok): Promise<void> {
  // Empties the registry so that listTasks()[0] below is the task started here.
  __resetTaskRegistryForTest();
  const atWork = captureSurface();
  __setSignalSurfaceForTest(atWork);
  const { task, report } = startTask({ kind: 'ingest', series: 'smoke', title: 'A run', cancellable: true });
  report('intake', 'reading');
  report('extraction-local', 'reading', { progress: { done: 3, total: 12 } });
  ok('6a. a running task makes no notification', atWork.titles.length === 0);

  const running = listTasks()[0] as TaskRecord;
  // A copy under another id with its start moved two hours back. Its state is still running, so
  // its age alone must not set off a notification.
  const stillGoing = { ...running, id: 'still-going', startedAt: ago(2 * HOUR), updatedAt: ago(0) };
  const forHours = captureSurface();
  __setSignalSurfaceForTest(forHours);
  onTaskSnapshot(stillGoing, [stillGoing], NOW);
  ok('6a2. nor does one that has run for hours', forHours.titles.length === 0);

  // finishTask has to meet the surface that 6b inspects. If forHours stayed installed, atWork
  // would be empty whatever happened.
  __setSignalSurfaceForTest(atWork);
  finishTask(task.id, 'done', undefined, { count: 5, noun: 'things to review' });
  ok('6b. a task of a moment ends in silence', atWork.titles.length === 0);

  const oldRun = finishedIngest(2 * HOUR, { id: 'old-run' });
  const atEnd = captureSurface();
  __setSignalSurfaceForTest(atEnd);
  onTaskSnapshot(oldRun, [oldRun], NOW);
  // The same finished record arrives a second time, yet the count below must stay at one.
  onTaskSnapshot(oldRun, [oldRun], NOW);
  ok('6c. a long task is announced once', atEnd.titles.length === 1);
  // Comparing the joined routes also fails when there is more than one route or none.
  ok('6d. a click opens the review page', atEnd.routes.join() === READY_ROUTE && READY_ROUTE === '/ingestion');
  ok('6e. the title holds the count', atEnd.titles[0]?.includes('2,277') ?? false);

  await withTemporaryRegistry(() => {
    const off = captureSurface();
    __setSignalSurfaceForTest(off);
    setNotifyOnFinish(false);
    // One of four steps is 0.25. The finished task is passed as the changed one and this running
    // copy as the list, so a single call tests the silenced notification and the taskbar side by
    // side.
    const quarter: TaskRecord = { ...oldRun, state: 'running', progress: { done: 1, total: 4 } };
    onTaskSnapshot(oldRun, [quarter], NOW);
    ok('6f. the author can turn notifications off', off.titles.length === 0);
    ok('6g. the taskbar moves all the same', off.progress[0] === 0.25);
    const on = captureSurface();
    __setSignalSurfaceForTest(on);
    setNotifyOnFinish(true);
    // Needs old-run to be announced anew, although 6c has already announced it on another surface.
    onTaskSnapshot(oldRun, [oldRun], NOW);
    ok('6h. and on again', on.titles.length === 1);
  });
}

function checkTaskbar(ok: Ok): void {
  const busy = finishedIngest(0, { state: 'running' });
  const known: TaskRecord = { ...busy, progress: { done: 3, total: 4 } };
  // The value is -1 to clear the bar, a fraction for known progress, and 2, above 1, for busy
  // without a measure. These are the meanings Electron gives to its progress bar.
  ok('7a. a task that is done clears the taskbar', progressValueFor([finishedIngest(0)]) === -1);
  ok('7b. one without a total is busy', progressValueFor([busy]) === 2);
  // The task without a total neither hides the fraction nor lowers it: 3 of 4 stays 0.75.
  ok('7c. a known fraction wins', progressValueFor([busy, known]) === 0.75);
  ok('7d. no task clears it', progressValueFor([]) === -1);
}

/**
 * Goes through the real registry and not through onTaskSnapshot, because the point is that an
 * error from the desktop must not escape from report or finishTask into the work.
 */
function checkHostileDesktop(ok: Ok): void {
  __resetTaskRegistryForTest();
  __setSignalSurfaceForTest(hostileSurface);
  const { task, report } = startTask({ kind: 'ingest', series: 'smoke', title: 'Hostile OS', cancellable: false });
  report('intake', 'reading');
  finishTask(task.id, 'done', undefined, { count: 1, noun: 'thing to review' });
  ok('9a. a desktop that refuses everything does not stop a task', listTasks()[0]?.state === 'done');
  ok('9b. nor its log', existsSync(task.logPath));
}

function checkPartialReads(ok: Ok): void {
  const ready = READY_HEADLINE.ingest ?? '';
  const nothingToReview = { count: 0, noun: 'things to review' };
  const partial = finishedIngest(3 * MINUTE, { outcome: nothingToReview, coverage: { read: 2, sent: 7 } });
  const told = narrateTask(partial, NOW);
  // Every string starts with the empty string, so without a headline 10e and 10g would pass on
  // that part for no reason. This check rules that out first.
  ok('10. a reading has a ready headline', ready !== '');
  ok('10a. a part of the text does not wear it', !told.headline.startsWith(ready));
  ok('10b. it names the part', told.headline.includes('2 of 7'));
  ok('10c. it carries no flourish', told.flourish === undefined);
  ok('10d. nothing waits when nothing came of it', !told.ready);

  const full = narrateTask(finishedIngest(3 * MINUTE, { coverage: { read: 7, sent: 7 } }), NOW);
  ok('10e. the whole text is ready', full.headline.startsWith(ready));
  ok('10f. with its count', full.headline.includes('2,277'));
  // Without a coverage field nothing is known to be unread, so the run counts as complete.
  const unmeasured = narrateTask(finishedIngest(3 * MINUTE), NOW);
  ok('10g. so is one that was not measured', unmeasured.headline.startsWith(ready) && unmeasured.ready);

  // The counterpart to the first case: 5 of 7 parts were read, but 23 things came of them. So
  // ready depends on the yield, while the headline still depends on the coverage.
  const yielding = { outcome: { ...nothingToReview, count: 23 }, coverage: { read: 5, sent: 7 } };
  const partialYield = narrateTask(finishedIngest(3 * MINUTE, yielding), NOW);
  ok('10h. what came of a part waits for the author', partialYield.ready);
  ok('10i. under a headline that names the part', partialYield.headline.includes('5 of 7'));
  ok('10j. and a detail that names the yield', partialYield.detail?.includes('23') ?? false);
  // Two shortfalls at once, 1 thing out of an intended 31 and 2 parts read out of 7. The headline
  // has to name the parts.
  const short = { outcome: { ...nothingToReview, count: 1 }, intent: { ...nothingToReview, count: 31 } };
  const both = narrateTask(finishedIngest(3 * MINUTE, { ...short, coverage: { read: 2, sent: 7 } }), NOW);
  ok('10k. the unread part goes before the missing count', both.headline.includes('2 of 7'));
  ok('10l. the notification says the same', notificationText(partial, NOW).title === told.headline);
}

/** Two copies of a sentence would one day differ between the notification and the card on the page. */
function checkSourcesForCopies(ok: Ok): void {
  const holdsHeadline = (text: string) => Object.values(READY_HEADLINE).some((headline) => text.includes(headline));
  const home = findModule('taskNarration');
  const holding = listSourceFiles().filter((file) => holdsHeadline(readSource(file)));
  // The home module must itself hold a headline, or a search that found nothing anywhere would
  // pass. Each file that holds one must then belong to that module.
  const isOnlyHome = holdsHeadline(home.text) && holding.every((file) => home.files.includes(file));
  ok(`10m. the ready headlines are written once: ${holding.join(', ')}`, isOnlyHome);
}

export const runReadySignalSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'READY_SIGNAL', lines: 'none', closing: FAILURES_AT_END }, async ({ ok }) => {
    try {
      checkWords(ok);
      // Awaited because the checks below replace the same surface and reset the same registry.
      await checkNotifications(ok);
      checkTaskbar(ok);
      checkHostileDesktop(ok);
      checkPartialReads(ok);
      checkSourcesForCopies(ok);
    } finally {
      __setSignalSurfaceForTest(null);
      __resetTaskRegistryForTest();
    }
    return `${Object.keys(STAGE_NARRATION).length} stages narrated; strip test + two-run taskbar`;
  });
