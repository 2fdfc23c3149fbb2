import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { FLOURISH } from '../../../../shared/tasks/taskNarration';
import type { Quantity, TaskRecord } from '../../../../shared/types/app/task';
import { logsFolder } from '../../../services/app/installation';
import { listLogFiles, readLogFile } from '../../../services/support/logFiles';
import { NO_COUNT_REPORTED, resultLine } from '../../../services/tasks/runLog';
import { __resetTaskRegistryForTest, finishTask, readTaskLog, startTask } from '../../../services/tasks/taskRegistry';
import type { Recorder } from '../../kit/selfCheck';

function runTask(task: Pick<TaskRecord, 'kind' | 'series' | 'intent'>, outcome: Quantity): { id: string; log: string } {
  const started = startTask({ ...task, title: 'A run', cancellable: false });
  const { id, logPath } = started.task;
  started.report('promoting', 'writing approved candidates');
  finishTask(id, 'done', undefined, outcome);
  return { id, log: readFileSync(logPath, 'utf8') };
}

const listedRow = (id: string) => listLogFiles(logsFolder()).find(({ taskId }) => taskId === id);
const readBack = (id: string): string | null => readLogFile(logsFolder(), listedRow(id)?.fileName ?? '');

export function checkRunLogs({ ok }: Recorder): void {
  const promote = { kind: 'promote', series: 'gate-series' } as const;
  const plain = runTask(promote, { count: 646, noun: 'entries' });
  ok('M1 1c the run log ends with the count and the noun of its outcome', plain.log.endsWith('646 entries\n'));

  __resetTaskRegistryForTest();
  ok('2b after a restart the registry knows nothing of the task', readTaskLog(plain.id) === null);
  ok('M2 2e its log is listed with its task id and kind', listedRow(plain.id)?.kind === 'promote');
  ok('M2 2f and read back by name', readBack(plain.id) === plain.log);

  const short = runTask({ ...promote, intent: { count: 31, noun: 'candidates' } }, { count: 0, noun: 'entries' });
  ok('4a the first line says what was expected', /^\[.*\] START .* — expecting 31 candidates\n/.test(short.log));
  ok('4b the last says what is missing', short.log.endsWith('0 of 31 candidates — 31 candidates NOT accounted for\n'));
  const all = { count: 31, noun: 'x' };
  const complete = resultLine({ at: 'T', state: 'done', intent: all, outcome: all });
  ok('4d nothing is missing from a complete run', !/NOT accounted for/i.test(complete));
  const uncounted = resultLine({ at: 'T', state: 'done' });
  ok(
    '5a an absent count is said in words, never as 0',
    uncounted.includes(NO_COUNT_REPORTED) && !/\b0\b/.test(uncounted),
  );
  ok('5c a failed run names its error', resultLine({ at: 'T', state: 'failed', error: 'boom' }).includes('boom'));
  const logs = plain.log + short.log;
  ok("6a the author's narration stays out", !logs.includes(FLOURISH) && !/ready for you|your story bible/i.test(logs));
}

export function checkLogNames({ ok }: Recorder): void {
  const canary = join(logsFolder(), '../canary-outside-logs.txt');
  writeFileSync(canary, `canary-${process.pid}`);
  for (const name of ['../canary-outside-logs.txt', '..\\canary-outside-logs.txt', canary, 'sub/dir.log', '..', '']) {
    ok(`7a the name ${JSON.stringify(name)} reads nothing`, readLogFile(logsFolder(), name) === null);
  }
  for (const series of ['salt-road', 'And Then...']) {
    const { id, log } = runTask({ kind: 'ingest', series }, { count: 1, noun: 'thing' });
    const row = listedRow(id);
    ok(`7c the log of "${series}" is read by its listed name`, readBack(id) === log);
    ok(`7d and "${series}" is listed whole`, row?.series === series && row.kind === 'ingest');
  }
}
