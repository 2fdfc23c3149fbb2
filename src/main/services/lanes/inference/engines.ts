import type Anthropic from '@anthropic-ai/sdk';
import type { BookContext } from '../../../../shared/types/ai/ai';
import type { InferenceDossier, InferenceProposal } from '../../../../shared/types/ingestion/inference';
import { resolveApiKey } from '../../ai/apiKey';
import { logCharsPerToken, type OnResult } from '../../ai/ollama/localLane';
import { claudeClient } from '../../ai/providerClients';
import {
  answerReader,
  askClaudeBatch,
  askGeminiBatch,
  type BatchAnswer,
  type LaneBatch,
  requireSomeAnswer,
} from '../batchRequest';
import { extractionModel, requireGeminiKey } from '../laneRequest';
import { type LocalEngineOptions, listFailures, runLocalPass } from '../localPass';
import { inferenceAsk } from './prompt';
import { discardProposal, emptyProposal, toInferenceProposal, unansweredProposal } from './proposal';

/** Concludes, for each character, the fields that no single scene settles. */
export interface InferenceEngine {
  /**
   * At most one proposal for a dossier, in any order. A dossier without one counts as `unanswered`. Each also goes to
   * `onResult` as it arrives.
   */
  infer(
    dossiers: readonly InferenceDossier[],
    book: BookContext,
    onResult?: OnResult<InferenceProposal>,
  ): Promise<InferenceProposal[]>;
}

const label = 'inference';

/** A name would not do as the key of a request: it may hold blanks, or any letter. */
export const batchCustomId = (index: number): string => `subject-${index}`;

export const readBatchProposal = (
  { answer, cut }: BatchAnswer,
  dossier: InferenceDossier,
  limitName?: string,
): InferenceProposal =>
  cut ? discardProposal(dossier.subjectRef, label, limitName) : toInferenceProposal(answer, dossier);

async function inferInBatch(
  dossiers: readonly InferenceDossier[],
  book: BookContext,
  onResult: OnResult<InferenceProposal> | undefined,
  send: (batch: Omit<LaneBatch, 'model'>) => Promise<BatchAnswer[]>,
  limitName?: string,
): Promise<InferenceProposal[]> {
  if (dossiers.length === 0) return [];
  const byKey = new Map(dossiers.map((dossier, index) => [batchCustomId(index), dossier]));
  const { onAnswer, readAll } = answerReader((answer) => {
    const dossier = byKey.get(answer.key);
    return dossier ? readBatchProposal(answer, dossier, limitName) : null;
  }, onResult);
  const asks = [...byKey].map(([key, dossier]) => ({ key, ...inferenceAsk(dossier, book) }));
  return readAll(requireSomeAnswer(label, await send({ label, asks, onAnswer })));
}

export class ClaudeInferenceEngine implements InferenceEngine {
  readonly model = extractionModel('anthropic');

  constructor(private readonly client: Anthropic = claudeClient()) {}

  infer(
    dossiers: readonly InferenceDossier[],
    book: BookContext,
    onResult?: OnResult<InferenceProposal>,
  ): Promise<InferenceProposal[]> {
    const { client, model } = this;
    return inferInBatch(dossiers, book, onResult, (batch) => askClaudeBatch(client, { ...batch, model }), 'max_tokens');
  }
}

export class GeminiInferenceEngine implements InferenceEngine {
  constructor(private readonly apiKey = resolveApiKey('google')) {}

  infer(
    dossiers: readonly InferenceDossier[],
    book: BookContext,
    onResult?: OnResult<InferenceProposal>,
  ): Promise<InferenceProposal[]> {
    return inferInBatch(dossiers, book, onResult, (batch) =>
      askGeminiBatch(requireGeminiKey(this.apiKey), `infer ${book.title}`, {
        ...batch,
        model: extractionModel('google'),
      }),
    );
  }
}

export class OllamaInferenceEngine implements InferenceEngine {
  constructor(private readonly opts: LocalEngineOptions = {}) {}

  async infer(
    dossiers: readonly InferenceDossier[],
    book: BookContext,
    onResult?: OnResult<InferenceProposal>,
  ): Promise<InferenceProposal[]> {
    if (dossiers.length === 0) return [];
    const model = extractionModel('ollama');
    const stage = 'infer-local';
    const pass = await runLocalPass({
      ...this.opts,
      model,
      stage,
      label,
      asks: dossiers.map((dossier) => ({ key: dossier.subjectRef, dossier, ...inferenceAsk(dossier, book) })),
      skipTooWide: true,
      onResult,
      read: (answer, { key, dossier }, cut) =>
        cut ? discardProposal(key, stage) : toInferenceProposal(answer, dossier),
    });
    const { results, failures } = pass;
    if (failures.length > 0) {
      console.warn(
        `[${stage}] ${failures.length}/${dossiers.length} subject(s) produced no proposal: ${listFailures(failures)}`,
      );
    }
    logCharsPerToken(stage, model, pass);
    return [...results, ...failures.map(({ id }) => unansweredProposal(id))];
  }
}

/** Answers from a script, for runs that must not call a model. */
export class StubInferenceEngine implements InferenceEngine {
  readonly asked: string[] = [];

  constructor(private readonly scripts: readonly InferenceProposal[]) {}

  async infer(dossiers: readonly InferenceDossier[]): Promise<InferenceProposal[]> {
    const names = dossiers.map(({ subjectRef }) => subjectRef);
    this.asked.push(...names);
    return names.map((name) => this.scripts.find(({ subjectRef }) => subjectRef === name) ?? emptyProposal(name));
  }
}
