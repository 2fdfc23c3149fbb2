import type { ModelTiers } from '../../../../shared/ai/constants';
import { counted } from '../../../../shared/common/counted';
import { FULL_CHUNK_CHARS } from '../../../../shared/ingestion/chunkSize';
import { n } from '../../../../shared/tasks/taskNarration';
import type { ContextDemand, ModelContextProbe } from '../../../../shared/types/ai/localModels';
import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import { modelTiers } from '../../ai/apiKey';
import type { KeyedAsk } from '../../ai/batchRun';
import { MAX_TOKENS, ollamaOutputBudget, ollamaRetryOutputBudget } from '../../ai/extractionPrompt';
import { type LaneProgress, reportUsage, throwIfCancelled } from '../../ai/laneProgress';
import { type LaneWindow, laneWindow, probeModelContext, withThinking } from '../../ai/ollama/ollamaContext';
import { demandOf, type LocalEngineOptions, runLocalPass } from '../localPass';
import { brokenExtraction, buildExtraction, emptyExtraction, failedExtraction, unheardExtraction } from './answer';
import { type LocalReading, reportReAsk, reportReading, reportStep, STAGE } from './localReports';
import { betterOf, ChunkExtractor, type ExtractionPass } from './passes';

interface ProbedPass extends ExtractionPass, LocalEngineOptions {
  probe: ModelContextProbe;
}

const withBudget = (asks: readonly KeyedAsk[], maxTokens: number): KeyedAsk[] =>
  asks.map((ask) => ({ ...ask, maxTokens }));

/** Every passage is given the room of a full one, as the run door reckons it. */
const demand = (ask: KeyedAsk): ContextDemand => ({ ...demandOf(ask), inputChars: FULL_CHUNK_CHARS });

async function readChunks(
  pass: ProbedPass,
  label: string,
  onWindow?: (window: LaneWindow) => void,
): Promise<LocalReading> {
  const outputTokens: number[] = [];
  const truncated: KeyedAsk[] = [];
  const heard = new Set<string>();
  const answered = new Set<string>();
  const result = await runLocalPass({
    ...pass,
    stage: STAGE,
    label,
    demand,
    onWindow,
    onCall({ usage, outputTruncated, outage, truncation }, ask) {
      if (!outage) heard.add(ask.key);
      if (truncation.verdict === 'clear') answered.add(ask.key);
      if (usage.outputTokens > 0) outputTokens.push(usage.outputTokens);
      if (outputTruncated) truncated.push(ask);
    },
    read: (answer, { key }, cut) => buildExtraction(key, answer, cut),
    readFinished: (entries, { key }) => brokenExtraction(key, entries),
    onResult: (extraction) => pass.progress.onChunkExtracted?.(extraction),
  });
  return { ...result, outputTokens, truncated, heard, answered };
}

/** An answer that was cut off wants more room, not a stronger model. It is asked for once more, and never a third time. */
async function reAsk(pass: ProbedPass, truncated: readonly KeyedAsk[]): Promise<ChunkExtraction[]> {
  const { model, probe, progress } = pass;
  const budget = ollamaRetryOutputBudget(MAX_TOKENS);
  const asks = withBudget(truncated, budget);
  if (!asks[0]) return [];
  const { numCtx, floor, sufficient } = laneWindow(
    withThinking(model, demand(asks[0]), { inForm: true }),
    probe.trainedContext,
  );
  if (!sufficient) {
    // With a budget trimmed to fit, the answer would be cut off again.
    console.warn(
      `[${STAGE}] ${asks.length} truncated chunk(s) not retried: ${model} holds ${probe.trainedContext ?? 'unknown'} tokens, and a ${budget}-token budget needs ${floor}`,
    );
    reportStep(progress, `⚠️ ${asks.length} truncated chunk(s) not retried — window too small`);
    return [];
  }
  reportStep(
    progress,
    `re-asking ${counted(asks.length, 'truncated chunk')} on ${model} — ${n(numCtx)}-token window, ${n(budget)}-token budget`,
  );
  const secondReading = await readChunks({ ...pass, asks }, 're-ask');
  reportUsage(progress, model, secondReading.usage);
  reportReAsk(progress, secondReading, budget);
  return secondReading.results;
}

export class OllamaBatchExtractor extends ChunkExtractor {
  protected readonly provider = 'ollama';

  constructor(
    private readonly opts: LocalEngineOptions = {},
    private readonly runTiers?: ModelTiers,
  ) {
    super();
  }

  protected tiers(): ModelTiers {
    return this.runTiers ?? modelTiers('ollama');
  }

  protected async runPass(extractionPass: ExtractionPass): Promise<ChunkExtraction[]> {
    const { model, progress } = extractionPass;
    progress.onModel?.(model);
    throwIfCancelled(progress.signal, 'extraction cancelled before the first request');
    const probe = await probeModelContext(model, { host: this.opts.host, signal: progress.signal });
    const budget = ollamaOutputBudget(MAX_TOKENS);
    const asks = withBudget(extractionPass.asks, budget);
    const pass = { ...extractionPass, ...this.opts, asks, probe };

    const firstReading = await readChunks(pass, 'extraction', ({ numCtx, floor }) =>
      reportStep(
        progress,
        `reading ${counted(asks.length, 'chunk')} on ${model} — ${n(numCtx)}-token window (needs ${n(floor)})`,
      ),
    );
    const extractions = new Map(firstReading.results.map((extraction) => [extraction.id, extraction]));
    for (const second of await reAsk(pass, firstReading.truncated)) {
      extractions.set(second.id, betterOf(second, extractions.get(second.id)));
    }
    const stillFailed = firstReading.failures.filter(({ id }) => !extractions.has(id));
    reportReading(pass, firstReading, { budget, stillFailed });
    reportUsage(progress, model, firstReading.usage);
    const reasons = new Map(stillFailed.map(({ id, reason }) => [id, reason]));
    const cutKeys = new Set(firstReading.truncated.map(({ key }) => key));
    function failed(key: string): ChunkExtraction {
      // What the model wrote instead of an answer is for the log.
      if (firstReading.answered.has(key)) {
        return { ...emptyExtraction(key), failed: true, ...(cutKeys.has(key) && { brokeOff: true }) };
      }
      return (firstReading.heard.has(key) ? failedExtraction : unheardExtraction)(key, reasons.get(key));
    }
    return asks.map(({ key }) => extractions.get(key) ?? failed(key));
  }

  protected reportSkippedEscalation(model: string, progress: LaneProgress): void {
    reportStep(
      progress,
      `escalation skipped — the stronger tier is the same model (${model}), so a second pass would ask the same question of the same model and get the same answer`,
    );
  }
}
