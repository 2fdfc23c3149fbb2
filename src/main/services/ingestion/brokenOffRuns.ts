import { statSync } from 'node:fs';
import { finishRun, listRuns } from '../../db/queries/ingestion/ingestionRuns';
import { listSentBatches } from '../../db/queries/ingestion/sentBatches';
import { getTask } from '../tasks/taskRegistry';

/** A local model may take ten minutes over a passage, and each is reported. */
const SILENCE_MS = 15 * 60_000;

/** A run without a window may be at it in another process. */
function wroteLately(logPath: string): boolean {
  const written = statSync(logPath, { throwIfNoEntry: false })?.mtimeMs ?? 0;
  return Date.now() - written < SILENCE_MS;
}

/** Ends the runs that the application was closed on and that wait for no answer. The counts come last, so one with them was done. */
export function closeBrokenOffRuns(): void {
  const running = listRuns().filter(({ id, state }) => state === 'running' && getTask(id)?.state !== 'running');
  if (running.length === 0) return;
  const waiting = new Set(listSentBatches().map(({ taskId }) => taskId));
  for (const { id, logPath, chunksSubmitted } of running) {
    if (waiting.has(id) || wroteLately(logPath)) continue;
    if (chunksSubmitted !== null) finishRun(id, 'done');
    else finishRun(id, 'failed', 'Taleweft was closed before this had ended.');
  }
}
