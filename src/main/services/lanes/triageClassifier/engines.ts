import type Anthropic from '@anthropic-ai/sdk';
import type { AiProvider, ModelTiers } from '../../../../shared/ai/constants';
import { counted } from '../../../../shared/common/counted';
import { CHARS_PER_TOKEN, FULL_CHUNK_CHARS } from '../../../../shared/ingestion/chunkSize';
import { n } from '../../../../shared/tasks/taskNarration';
import type { BookContext } from '../../../../shared/types/ai/ai';
import type { ContextDemand } from '../../../../shared/types/ai/localModels';
import { modelTiers, resolveApiKey } from '../../ai/apiKey';
import type { KeyedAsk } from '../../ai/batchRun';
import { type LaneProgress, reportUsage, throwIfCancelled } from '../../ai/laneProgress';
import { logCharsPerToken, summariseFailures } from '../../ai/ollama/localLane';
import { claudeClient } from '../../ai/providerClients';
import { answerReader, askClaudeBatch, askGeminiBatch, type BatchAnswer, type LaneBatch } from '../batchRequest';
import { requireGeminiKey } from '../laneRequest';
import { demandOf, type LocalEngineOptions, listFailures, runLocalPass } from '../localPass';
import { CLASSIFY_TOOL, MAX_TOKENS, systemPrompt } from './prompt';
import { coerceTriageVerdict, type TriageVerdict } from './verdict';

/** Only `id` and `text` are sent. */
export interface TriageChunk {
  id: string;
  text: string;
  segmentKind: string;
  headerPath: string;
}

export interface TriageProgress extends LaneProgress {
  /** A verdict to store now, so that a reading which ends early doesn't have to ask for it again. */
  onVerdict?: (verdict: TriageVerdict) => void;
}

/** Labels passages with their kind, their worth and their relevance to the book. */
export interface ChunkClassifier {
  /** In no fixed order. A passage without a usable answer is absent. */
  classify(chunks: readonly TriageChunk[], book: BookContext, progress?: TriageProgress): Promise<TriageVerdict[]>;
}

export type SystemFor = (book: BookContext) => string;

const triageModel = (provider: AiProvider, tiers = modelTiers(provider)): string => tiers.triage;

const askAbout = (system: string, user: string) => ({ system, user, tool: CLASSIFY_TOOL, maxTokens: MAX_TOKENS });

const asksFor = (chunks: readonly TriageChunk[], system: string): KeyedAsk[] =>
  chunks.map(({ id, text }) => ({ key: id, ...askAbout(system, text) }));

async function classifyInBatch(
  batch: Pick<LaneBatch, 'model' | 'asks'> & { progress?: TriageProgress },
  send: (batch: LaneBatch) => Promise<BatchAnswer[]>,
): Promise<TriageVerdict[]> {
  batch.progress?.onModel?.(batch.model);
  const { onAnswer, readAll } = answerReader(
    ({ key, answer }) => coerceTriageVerdict(key, answer),
    batch.progress?.onVerdict,
  );
  const answers = await send({
    ...batch,
    onAnswer,
    label: 'triage',
    narration: { subject: 'triage batch', noun: 'chunk', submitted: 'triage-submitted', polling: 'triage-polling' },
  });
  return readAll(answers);
}

export class HaikuBatchClassifier implements ChunkClassifier {
  readonly model: string;

  constructor(
    private readonly client: Anthropic = claudeClient(),
    runTiers?: ModelTiers,
    private readonly systemFor: SystemFor = systemPrompt,
  ) {
    this.model = triageModel('anthropic', runTiers);
  }

  async classify(
    chunks: readonly TriageChunk[],
    book: BookContext,
    progress?: TriageProgress,
  ): Promise<TriageVerdict[]> {
    if (chunks.length === 0) return [];
    const asks = asksFor(chunks, this.systemFor(book));
    return classifyInBatch({ model: this.model, asks, progress }, (batch) => askClaudeBatch(this.client, batch));
  }
}

export class GeminiBatchClassifier implements ChunkClassifier {
  constructor(
    private readonly apiKey = resolveApiKey('google'),
    private readonly runTiers?: ModelTiers,
    private readonly systemFor: SystemFor = systemPrompt,
  ) {}

  async classify(
    chunks: readonly TriageChunk[],
    book: BookContext,
    progress?: TriageProgress,
  ): Promise<TriageVerdict[]> {
    if (chunks.length === 0) return [];
    const apiKey = requireGeminiKey(this.apiKey);
    const model = triageModel('google', this.runTiers);
    const asks = asksFor(chunks, this.systemFor(book));
    return classifyInBatch({ model, asks, progress }, (batch) => askGeminiBatch(apiKey, `triage ${book.title}`, batch));
  }
}

export class OllamaBatchClassifier implements ChunkClassifier {
  constructor(
    private readonly opts: LocalEngineOptions & { systemFor?: SystemFor } = {},
    private readonly runTiers?: ModelTiers,
  ) {}

  /** Of this lane alone, far below extraction's: the server's memory grows with the window. */
  demand(system: string): ContextDemand {
    return { ...demandOf(askAbout(system, '')), inputChars: FULL_CHUNK_CHARS };
  }

  async classify(
    chunks: readonly TriageChunk[],
    book: BookContext,
    progress?: TriageProgress,
  ): Promise<TriageVerdict[]> {
    if (chunks.length === 0) return [];
    const { systemFor = systemPrompt, ...server } = this.opts;
    const model = triageModel('ollama', this.runTiers);
    progress?.onModel?.(model);
    throwIfCancelled(progress?.signal, 'triage cancelled before the first request');
    const system = systemFor(book);
    const demand = this.demand(system);
    const report = (line: string) => progress?.onProgress?.('triage-local', line);

    const pass = await runLocalPass({
      ...server,
      model,
      stage: 'triage-local',
      label: 'triage',
      asks: asksFor(chunks, system),
      progress,
      demand: () => demand,
      onWindow: ({ numCtx, floor }) =>
        report(
          `triage on ${model} — ${counted(chunks.length, 'chunk')}, ${n(numCtx)}-token window (needs ${n(floor)})`,
        ),
      read: (answer, { key }) => coerceTriageVerdict(key, answer),
      rejection: 'the answer did not survive enum validation',
      onResult: progress?.onVerdict,
    });
    const { results, failures } = pass;

    if (failures.length > 0) {
      console.warn(
        `[triage-local] ${failures.length}/${chunks.length} chunk(s) produced no verdict: ${listFailures(failures)}`,
      );
      report(`⚠️ ${failures.length} of ${chunks.length} chunk(s) produced NO verdict — ${summariseFailures(failures)}`);
    }
    logCharsPerToken('triage-local', model, pass, CHARS_PER_TOKEN);
    reportUsage(progress, model, pass.usage);
    return results;
  }
}
