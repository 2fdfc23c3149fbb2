import type { AiProvider, ModelTiers } from '../../../../shared/ai/constants';
import { groupBy } from '../../../../shared/common/groupBy';
import type { BookContext } from '../../../../shared/types/ai/ai';
import type {
  BiblePrior,
  ChunkExtraction,
  ExtractionChunkInput,
  KnownEntity,
} from '../../../../shared/types/ingestion/extraction';
import { escalationWillRun } from '../../ai/apiKey';
import type { KeyedAsk } from '../../ai/batchRun';
import { EXTRACT_TOOL, MAX_TOKENS, renderSystemBlocks, userContent, withRewritten } from '../../ai/extractionPrompt';
import type { LaneProgress } from '../../ai/laneProgress';
import { emptyExtraction, failedExtraction } from './answer';

/** One model over some passages. */
export interface ExtractionPass {
  model: string;
  /** One for each passage, under its id. */
  asks: readonly KeyedAsk[];
  book: BookContext;
  progress: LaneProgress;
}

/** A passage that got no answer wants asking again, not a stronger model. */
export const shouldEscalate = (result: ChunkExtraction | undefined): boolean =>
  result?.confidence === 'low' && !result.failed;

/** Reads every passage with the extraction model, then those that it was unsure of with the escalation model. */
export abstract class ChunkExtractor {
  protected abstract readonly provider: AiProvider;
  protected abstract tiers(): ModelTiers;
  protected abstract runPass(pass: ExtractionPass): Promise<ChunkExtraction[]>;
  protected abstract reportSkippedEscalation(model: string, progress: LaneProgress): void;

  /** One extraction for each passage, in their order. */
  async extract(
    chunks: readonly ExtractionChunkInput[],
    book: BookContext,
    entities: readonly KnownEntity[],
    prior?: BiblePrior,
    progress: LaneProgress = {},
  ): Promise<ChunkExtraction[]> {
    if (chunks.length === 0) return [];
    const tiers = this.tiers();
    const asks = [...groupBy(chunks, ({ id }) => prior?.scenes?.get(id))].flatMap(([scenes, group]) => {
      const common = { tool: EXTRACT_TOOL, maxTokens: MAX_TOKENS };
      const system = renderSystemBlocks(book, entities, prior, scenes);
      return group.map((chunk) => {
        const rewritten = prior?.hints?.rewritten.get(chunk.id);
        const ownSystem = rewritten ? withRewritten(system, [rewritten]) : system;
        return { ...common, system: ownSystem, key: chunk.id, user: userContent(chunk) };
      });
    });
    const escalates = escalationWillRun(this.provider, tiers);
    const byId = new Map(chunks.flatMap(({ id, unsureAnswer }) => (unsureAnswer ? [[id, unsureAnswer]] : [])));

    const ask = async (model: string, asks: KeyedAsk[], toPutAside: (answer: ChunkExtraction) => ChunkExtraction) => {
      if (asks.length === 0) return [];
      const onChunkExtracted = (answer: ChunkExtraction) => progress.onChunkExtracted?.(toPutAside(answer));
      return this.runPass({ model, asks, book, progress: { ...progress, onChunkExtracted } });
    };
    const markUnsure = (first: ChunkExtraction): ChunkExtraction =>
      escalates && shouldEscalate(first) ? { ...first, awaitsSecondLook: true } : first;
    const better = (second: ChunkExtraction) => betterOf(second, byId.get(second.id));

    const unread = asks.filter(({ key }) => !byId.has(key));
    for (const first of await ask(tiers.extraction, unread, markUnsure)) byId.set(first.id, first);

    const hard = asks.filter(({ key }) => shouldEscalate(byId.get(key)));
    if (escalates) {
      for (const second of await ask(tiers.escalation, hard, better)) byId.set(second.id, better(second));
    } else if (hard.length > 0) {
      this.reportSkippedEscalation(tiers.escalation, progress);
    }
    return chunks.map(({ id }) => {
      const answer = byId.get(id) ?? emptyExtraction(id);
      return answer.declined ? failedExtraction(id, answer.failure) : answer;
    });
  }
}

/**
 * What the first pass found has been paid for: a second look that brought nothing readable, or broke off sooner, doesn't wipe
 * it out. Where the stronger model can't be had at all, even an unsure "nothing here" stands, or it would be asked for at
 * every reading.
 */
export function betterOf(second: ChunkExtraction, first: ChunkExtraction | undefined): ChunkExtraction {
  if (!first) return second;
  if (second.brokeOff && second.items.length < first.items.length) return first;
  if (second.items.length > 0 || second.confidence !== 'low') return second;
  const isAnswer = !first.unreadable && !first.declined;
  return first.items.length > 0 || (second.failed && isAnswer) ? first : second;
}
