import { DEFAULT_INGEST_PROVIDER, PASTED_READ_PROVIDER } from '../../../../shared/ai/constants';
import { counted } from '../../../../shared/common/counted';
import { parseStoredTime } from '../../../../shared/common/storedTime';
import type { IngestionRun } from '../../../../shared/types/ingestion/ingestionRun';
import type { RunEvidence, RunTiming, TimeExpectation } from '../../../../shared/types/upkeep/tuning';
import { formatDuration } from '../../../../shared/upkeep/formatDuration';
import { listRuns } from '../../../db/queries/ingestion/ingestionRuns';

/** An import of a map is a run too, and an answer that the author pasted in was read elsewhere: neither took reading time. */
const listReadings = () =>
  listRuns().filter(({ kind, provider }) => kind === 'ingest' && provider !== PASTED_READ_PROVIDER);

// A run that was cancelled can be marked done; only its error tells.
const endedWell = ({ state, error }: IngestionRun): boolean => state === 'done' && !error?.trim();

/** Whether the run asked for only a part of its chunks, or got only a part: its time says nothing of the whole. */
function isPartial(run: IngestionRun, earlierRun: IngestionRun | undefined): boolean {
  const { chunks, chunksSubmitted, chunksFailed } = run;
  if (chunksFailed || (chunksSubmitted !== null && chunksSubmitted < chunks / 2)) return true;
  // After a reading that broke off, the next one asks for the rest.
  return earlierRun !== undefined && (!endedWell(earlierRun) || Boolean(earlierRun.chunksFailed));
}

/** How long the readings of the series took: those of one provider, or all. */
export function readRuns(provider?: string): RunEvidence {
  const evidence: RunEvidence = { healthy: [], overrun: [] };
  const readings = listReadings();
  for (const [index, run] of readings.entries()) {
    const { id, chunks, documentId, startedAt, finishedAt, provider: runProvider } = run;
    if (!finishedAt || (provider && (runProvider || DEFAULT_INGEST_PROVIDER) !== provider)) continue;
    const seconds = (parseStoredTime(finishedAt).getTime() - parseStoredTime(startedAt).getTime()) / 1000;
    if (Number.isNaN(seconds) || seconds <= 0) continue;
    const earlierRun = readings.slice(index + 1).find((other) => documentId && other.documentId === documentId);
    if (isPartial(run, earlierRun)) continue;
    evidence[endedWell(run) ? 'healthy' : 'overrun'].push({ runId: id, chunks, seconds, startedAt });
  }
  return evidence;
}

export const longestSeconds = (runs: RunTiming[]): number => Math.max(0, ...runs.map(({ seconds }) => seconds));

/** What to expect of reading so many chunks. It quotes a run that happened, and never works out a time of its own. */
export function timeExpectationFor(chunks: number, evidence?: RunEvidence | null, provider?: string): TimeExpectation {
  const { healthy, overrun } = evidence ?? readRuns(provider);
  const overrunLikely = longestSeconds(overrun) > longestSeconds(healthy);
  const distance = (run: RunTiming): number => Math.abs(run.chunks - chunks);
  const [nearestRun] = [...healthy].sort((one, other) => distance(one) - distance(other));
  if (nearestRun) {
    const note = `The closest run on this series — ${counted(nearestRun.chunks, 'chunk')} — took ${formatDuration(nearestRun.seconds)}.`;
    return { basis: 'measured', nearestRun, overrunLikely, note };
  }
  const note =
    overrun.length > 0 || listReadings().length > 0
      ? 'No reading run on this series has finished cleanly yet, so there is nothing measured to compare this one against.'
      : 'This is the first reading run on this series, so there is nothing measured to compare it against yet.';
  return { basis: 'none', nearestRun: null, overrunLikely, note };
}
