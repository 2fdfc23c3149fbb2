import { appendFileSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Quantity, TaskProgress, TaskRecord } from '../../../shared/types/app/task';
import { failureMessage } from '../app/failureMessage';
import { logsFolder } from '../app/installation';
import { createLogger } from '../app/logger';

/**
 * The account of one task, for whoever has to find out what happened: stage keys, batch ids and counts, a line an event.
 * Lines are read back later, so their form is fixed.
 */

const logger = createLogger('TaskRegistry');

export const NO_COUNT_REPORTED = 'no count reported';

/** "2,277 chunks" on every machine. */
const grouped = (count: number): string => count.toLocaleString('en-US');
const quantity = ({ count, noun }: Quantity): string => `${grouped(count)} ${noun}`;

type IntentLine = Pick<TaskRecord, 'kind' | 'title' | 'series' | 'cancellable' | 'intent'> & {
  at: string;
  taskId: string;
};

export function intentLine({ at, kind, title, series, taskId, cancellable, intent }: IntentLine): string {
  const expected = intent ? `expecting ${quantity(intent)}` : 'expected size unknown at open';
  return `[${at}] START ${kind} "${title}" (series="${series}", task=${taskId}, cancellable=${cancellable}) — ${expected}`;
}

interface ActionLine {
  at: string;
  stage: string;
  detail?: string;
  batchId?: string;
  progress?: TaskProgress;
}

export function actionLine({ at, stage, detail, batchId, progress }: ActionLine): string {
  // The harvest of paid batches finds their ids by this dash.
  const remark = detail ? ` — ${detail}` : '';
  const batch = batchId ? ` (batch=${batchId})` : '';
  return `[${at}] ${stage}${remark}${batch}${progress ? ` [${progress.done}/${progress.total}]` : ''}`;
}

export const cancelLine = (at: string): string => `[${at}] CANCEL requested by operator`;

type ResultLine = Pick<TaskRecord, 'state' | 'error' | 'intent' | 'outcome'> & { at: string };

/** What was produced beside what was expected. A count that nobody reported is never written as 0. */
export function resultLine({ at, state, error, intent, outcome }: ResultLine): string {
  const end = `[${at}] ${state.toUpperCase()}`;
  if (state !== 'done') return error ? `${end} — ${error}` : end;
  if (!outcome) return `${end} — ${NO_COUNT_REPORTED}${intent ? `, expected ${quantity(intent)}` : ''}`;
  if (!intent) return `${end} — produced ${quantity(outcome)}`;
  const missing = intent.count - outcome.count;
  const shortfall = missing > 0 ? ` — ${quantity({ count: missing, noun: intent.noun })} NOT accounted for` : '';
  return `${end} — produced ${grouped(outcome.count)} of ${quantity(intent)}${shortfall}`;
}

/** A book's title as part of a file name; blanks, letters and hyphens stay as they are. */
function fileNamePart(label: string): string {
  const bytes = Buffer.from(label.replace(/[<>:"/\\|?*\p{Cc}]/gu, '-'));
  // File systems take some 250 bytes a name. A character cut in two is left out.
  return new TextDecoder().decode(bytes.subarray(0, 180), { stream: true });
}

/** Logs never stop the work they tell about: what can't be written is said on the console. */
function unlessItFails(step: () => void): void {
  try {
    step();
  } catch (failure) {
    logger.warn(`run log not written: ${failureMessage(failure)}`);
  }
}

export function openRunLog(kind: string, series: string, id: string): string {
  const folder = logsFolder();
  unlessItFails(() => mkdirSync(folder, { recursive: true }));
  return join(folder, `${kind}-${fileNamePart(series)}-${id}.log`);
}

export function appendLog(path: string, line: string): void {
  unlessItFails(() => appendFileSync(path, `${line}\n`));
}

export function readRunLog(path: string): string | null {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return null;
  }
}
