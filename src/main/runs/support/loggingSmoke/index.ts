import { rmSync } from 'node:fs';
import {
  describeLogText,
  LOG_EMPTY_MESSAGE,
  LOG_UNREADABLE_MESSAGE,
  logGroupOf,
  logKindLabel,
  logSizeLabel,
  logWhenLabel,
  sortLogRows,
} from '../../../../shared/support/logWords';
import { narrateTask } from '../../../../shared/tasks/taskNarration';
import type { TaskRecord } from '../../../../shared/types/app/task';
import { getInstallation, logsFolder, setInstallation } from '../../../services/app/installation';
import { __resetSessionLogForTest } from '../../../services/app/sessionLog';
import { listLogFiles } from '../../../services/support/logFiles';
import { resolveNotifyAfterMs, shouldNotify } from '../../../services/tasks/readySignal';
import { withVariables } from '../../kit/gateEnvNeutral';
import { type Recorder, selfCheck } from '../../kit/selfCheck';
import { withTemporaryFolder } from '../../kit/series';
import { FAILURES_AT_END } from '../closings';
import { checkLogNames, checkRunLogs } from './runLogs';
import { checkSessionLogs } from './sessionLogs';
import { checkUnpromotable } from './unpromotable';

const NOW = Date.parse('2026-08-08T12:00:00.000Z');
const FIVE_DAYS = 5 * 24 * 3_600_000;

const iso = (ms: number): string => new Date(ms).toISOString();

/** It took six seconds. */
const promoteThatWrote = (count: number, intended?: number): TaskRecord => ({
  id: 'promote',
  kind: 'promote',
  series: 'gate-series',
  title: 'A promote',
  stage: 'done',
  state: 'done',
  detail: '',
  startedAt: iso(NOW - 6000),
  updatedAt: iso(NOW),
  logPath: '',
  cancellable: false,
  intent: intended ? { count: intended, noun: 'approved candidates' } : undefined,
  outcome: { count, noun: 'entries added' },
});

async function checkNotices({ ok }: Recorder): Promise<void> {
  const thresholdWith = (value?: string) => withVariables({ KELMO_NOTIFY_AFTER_MS: value }, resolveNotifyAfterMs);
  ok('9a the threshold of a notice is a minute', (await thresholdWith()) === 60_000);
  ok('9b a developer can shorten it', (await thresholdWith('1')) === 1);
  ok('9c an override that is no number keeps the minute', (await thresholdWith('not-a-number')) === 60_000);
  ok('9d a run of six seconds ends in silence', !shouldNotify(promoteThatWrote(646), NOW));
  ok('9e unless the threshold is lower', shouldNotify(promoteThatWrote(646), NOW, 1));

  const everything = /everything you approved is in your story bible/i;
  const { headline, flourish } = narrateTask(promoteThatWrote(0, 31), NOW);
  ok('10a a promote that wrote nothing never claims everything', !everything.test(headline) && !flourish);
  ok('10b it names what was expected', headline.includes('31'));
  ok(
    '10b a partial one counts both',
    narrateTask(promoteThatWrote(30, 31), NOW).headline.endsWith('30 of 31 entries added'),
  );
  ok('10d one that wrote all does', everything.test(narrateTask(promoteThatWrote(31, 31), NOW).headline));
  ok(
    '10e one without intent is never short',
    !/could not be added/i.test(narrateTask(promoteThatWrote(0), NOW).headline),
  );
}

function checkLabels({ ok }: Recorder): void {
  const groups = new Set(listLogFiles(logsFolder()).map(logGroupOf));
  ok('13a the listing holds runs and sessions', groups.has('run') && groups.has('session'));
  const kinds = ['ingest', 'promote', 'consolidate', 'infer', 'rescan', 'session'];
  ok(
    '13b each known kind has a label',
    kinds.every((kind) => ![kind, ''].includes(logKindLabel(kind))),
  );
  const unknown = 'a-lane-that-does-not-exist-yet';
  ok('13c an unknown one is labelled by itself', logKindLabel(unknown) === unknown);
  const sizes = [0, 1023, 1024, 3 * 1024 ** 2].map(logSizeLabel).join();
  ok(`13d sizes have their units, and nothing is no number — got ${sizes}`, sizes === 'empty,1023 B,1.0 KB,3.0 MB');
  const time = new Date(NOW).toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' });
  ok('13f0 a log of today shows its time alone', logWhenLabel(iso(NOW), NOW) === time);
  ok('13f1 an older one its date too', logWhenLabel(iso(NOW), NOW + FIVE_DAYS).endsWith(` ${time}`));
  const described = [null, '', ' \n\t', '[T] START ingest'].map((text) => describeLogText(text).kind).join();
  ok(`13g unreadable is not empty — got ${described}`, described === 'unreadable,empty,empty,text');
  ok(
    '13i and is told in other words',
    !LOG_EMPTY_MESSAGE.includes(LOG_UNREADABLE_MESSAGE) && !LOG_UNREADABLE_MESSAGE.includes(LOG_EMPTY_MESSAGE),
  );
  const rows = ['01', '13', '07'].map((day) => ({ day, modifiedAt: `2026-08-${day}T00:00:00.000Z` }));
  ok(
    '13j the newest comes first',
    sortLogRows(rows)
      .map(({ day }) => day)
      .join() === '13,07,01',
  );
}

/** The process ends with this run, so the user data stay pointed at the sandbox. */
function moveInto(sandbox: string): void {
  setInstallation({ ...getInstallation(), userDataFolder: sandbox });
  const ownLog = __resetSessionLogForTest();
  if (ownLog) rmSync(ownLog, { force: true });
}

export const runLoggingSmoke = (): Promise<number> =>
  selfCheck({ name: 'LOGGING', lines: 'none', closing: FAILURES_AT_END }, (recorder) =>
    withTemporaryFolder(async (sandbox) => {
      moveInto(sandbox);
      checkRunLogs(recorder);
      checkLogNames(recorder);
      checkSessionLogs(recorder);
      await checkNotices(recorder);
      await checkUnpromotable(recorder);
      checkLabels(recorder);
      return `${listLogFiles(logsFolder()).length} files in the sandbox log dir; evidence-in-line, intent-vs-outcome, absent-is-not-zero, voice-stays-out, survives-restart, path-escape-refused, console-to-file, unreadable-is-not-empty, unknown-kind-verbatim`;
    }),
  );
