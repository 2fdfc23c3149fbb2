import { CHARS_PER_TOKEN } from '../../../../shared/ingestion/chunkSize';
import { n } from '../../../../shared/tasks/taskNarration';
import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import type { KeyedAsk } from '../../ai/batchRun';
import type { LaneProgress } from '../../ai/laneProgress';
import {
  type DroppedItem,
  logCharsPerToken,
  type SequentialResult,
  summariseFailures,
} from '../../ai/ollama/localLane';
import type { ExtractionPass } from './passes';

export const STAGE = 'extraction-local';

/** One walk of a local model over some passages. */
export interface LocalReading extends SequentialResult<ChunkExtraction> {
  /** Of each answer. */
  outputTokens: number[];
  /** The questions whose answer stopped at its budget, readable or not. */
  truncated: KeyedAsk[];
  /** The questions that got through to the model. */
  heard: ReadonlySet<string>;
  /** Those that the model read whole, and answered in whatever way. */
  answered: ReadonlySet<string>;
}

export function reportStep(progress: LaneProgress, detail: string): void {
  progress.onProgress?.(STAGE, detail);
}

const log = (line: string, isWarning: boolean): void => console[isWarning ? 'warn' : 'log'](`[${STAGE}] ${line}`);

export function reportReAsk(
  progress: LaneProgress,
  { results, failures, truncated }: LocalReading,
  budget: number,
): void {
  const askCount = results.length + failures.length;
  log(
    `re-asked ${askCount} truncated chunk(s) at ${budget} tokens: ${results.length} recovered, ${failures.length} still without an answer, ${truncated.length} truncated AGAIN (not retried a third time)`,
    failures.length > 0,
  );
  reportStep(progress, `re-ask: ${results.length}/${askCount} recovered, ${truncated.length} truncated again`);
}

function distributionOf(counts: number[]): string {
  const sorted = [...counts].sort((a, b) => a - b);
  const at = (quantile: number) => sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * quantile))];
  return `min ${at(0)} · median ${at(0.5)} · p90 ${at(0.9)} · p99 ${at(0.99)} · max ${at(1)}`;
}

/** Running out of room and being unsure are two figures: the one wants a larger budget, the other a stronger model. */
function describeOutput({ results, outputTokens, truncated }: LocalReading, budget: number): string {
  const cutIds = new Set(truncated.map(({ key }) => key));
  const unsureCount = results.filter(({ id, confidence }) => confidence === 'low' && !cutIds.has(id)).length;
  const hit = `hit the ${n(budget)}-token budget`;
  const low = `${unsureCount} graded 'low' by the model itself`;
  const figures =
    cutIds.size > 0
      ? `⚠️ ${cutIds.size} answer(s) ${hit} (re-asked with more room), ${low} (escalation's, not the retry's)`
      : `0 ${hit} · ${low}`;
  return `output/chunk: ${distributionOf(outputTokens)} — ${figures}`;
}

function reportPayloads({ model, progress }: ExtractionPass, { results }: LocalReading): void {
  const items = results.flatMap((extraction) => extraction.items);
  if (items.length === 0) return;
  const emptyCount = items.filter(({ payload }) => Object.keys(payload).length === 0).length;
  const alarm =
    emptyCount === items.length
      ? ' — ⚠️ EVERY payload is empty, which is what a grammar that cannot fill a free-form object looks like (28-09 saw this shape on Gemini)'
      : '';
  log(`${model}: ${items.length} item(s), ${emptyCount} with an EMPTY payload${alarm}`, emptyCount > 0);
  reportStep(progress, `${model}: ${items.length} item(s), ${emptyCount} empty payload(s)`);
}

/** The figures are the first walk's; only the failures wait for the re-ask, which may have mended them. */
export function reportReading(
  pass: ExtractionPass,
  reading: LocalReading,
  { budget, stillFailed }: { budget: number; stillFailed: DroppedItem[] },
): void {
  const tell = (line: string, isWarning: boolean) => {
    log(line, isWarning);
    reportStep(pass.progress, line);
  };
  if (reading.outputTokens.length > 0) tell(describeOutput(reading, budget), reading.truncated.length > 0);
  reportPayloads(pass, reading);
  if (stillFailed.length > 0) {
    const share = `${stillFailed.length} of ${pass.asks.length}`;
    tell(`⚠️ ${share} chunk(s) came back with NO answer — ${summariseFailures(stillFailed)}`, true);
  }
  logCharsPerToken(STAGE, pass.model, reading, CHARS_PER_TOKEN);
}
