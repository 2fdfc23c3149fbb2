import { MODEL_TIER_ROLES, type ModelTiers } from '../../../shared/ai/constants';
import { modelsWithin, readerOf } from '../../../shared/ai/modelNames';
import type { BookContext } from '../../../shared/types/ai/ai';
import type { StoredChunk } from '../../../shared/types/ingestion/chunk';
import { sha256 } from '../../files/sha256';

/**
 * Fingerprints of what a model's work depended on, so that a new reading can skip what an earlier one paid for. They are
 * stored with the chunks: a change to a recipe has every book read, and billed, again.
 */

export type ReuseDecision =
  | { reuse: true; reason: 'reused' | 'reused-legacy-book-key' | 'reused-unknown-model' }
  | {
      reuse: false;
      reason:
        | 'forced'
        | 'never-labelled'
        | 'never-extracted'
        | 'text-changed'
        | 'book-changed'
        | 'prior-changed'
        | 'another-model';
    };

const REUSED: ReuseDecision = { reuse: true, reason: 'reused' };
/** For a label that was graded before book keys were recorded. */
const REUSED_LEGACY: ReuseDecision = { reuse: true, reason: 'reused-legacy-book-key' };

const shortHash = (text: string): string => sha256(text).slice(0, 16);

export const bookKey = ({ title, logline }: BookContext): string => shortHash(`${title}\0${logline}`);

/** Takes the texts of `renderSystemBlocks`, never their inputs: the key can't drift from what the model saw. */
export const priorKeyFromBlocks = (texts: readonly string[]): string => shortHash(texts.join('\n\n'));

/**
 * The key under which an answer is stored: the prompt that it was given to, and the models that read. Empty without a prior key, and an
 * empty key matches nothing.
 */
export function bankKeyFor(priorKey: string, readerModels: readonly string[] = []): string {
  const models = [...readerOf(readerModels)].sort();
  return priorKey !== '' && models.length > 0 ? `${priorKey}|${models.join(',')}` : priorKey;
}

/** The prior key that a bank key was made of. */
export const priorKeyWithin = (bankKey: string): string => bankKey.split('|', 1)[0] ?? '';

export const readerModelsOf = (tiers?: Partial<ModelTiers> | null): string[] =>
  [...new Set(MODEL_TIER_ROLES.map(({ role }) => tiers?.[role] ?? ''))].filter((model) => model.trim() !== '');

type ChunkText = Pick<StoredChunk, 'text' | 'chunkHash'>;

const refused = (reason: Extract<ReuseDecision, { reuse: false }>['reason']): ReuseDecision => ({
  reuse: false,
  reason,
});
const hasChanged = ({ text, chunkHash }: ChunkText): boolean => sha256(text) !== chunkHash;

/**
 * Whether a passage keeps the label that a model has given it. One without a book key is reused: it is cheap, and can be asked for again
 * later.
 */
export function canReuseTriageLabel(
  chunk: ChunkText & Pick<StoredChunk, 'triageStage' | 'triagedBookKey'>,
  run: { bookKey: string; force?: boolean },
): ReuseDecision {
  if (run.force) return refused('forced');
  if (chunk.triageStage !== 'llm') return refused('never-labelled');
  if (hasChanged(chunk)) return refused('text-changed');
  if (chunk.triagedBookKey === '') return REUSED_LEGACY;
  return chunk.triagedBookKey === run.bookKey ? REUSED : refused('book-changed');
}

/**
 * Whether what was found in a passage counts, so that no model is asked again. Not without a prior key: wrongly skipped, it would leave a
 * hole in the bible.
 */
export function canReuseExtraction(
  chunk: ChunkText & Pick<StoredChunk, 'extractedPriorKey'>,
  run: {
    priorKey: string;
    hasCandidates: boolean;
    force?: boolean;
    readerModels?: readonly string[];
    /** The models of each run that left candidates in the chunk; null where they are unknown. */
    producers?: readonly (readonly string[] | null)[];
  },
): ReuseDecision {
  const { priorKey, hasCandidates, force, readerModels = [], producers } = run;
  if (force) return refused('forced');
  if (!hasCandidates) return refused('never-extracted');
  if (hasChanged(chunk)) return refused('text-changed');
  if (priorKey === '' || chunk.extractedPriorKey !== priorKey) return refused('prior-changed');
  const reader = readerOf(readerModels);
  if (reader.size === 0 || !producers || producers.some((models) => modelsWithin(models ?? [], reader))) return REUSED;
  if (producers.some((models) => !models?.length)) return { reuse: true, reason: 'reused-unknown-model' };
  return refused('another-model');
}

/** Whether a stored answer that has yet to be used may take the place of a new one. */
export function canReplayExtraction(
  chunk: ChunkText,
  run: { priorKey: string; hasBankedAnswer: boolean; force?: boolean },
): ReuseDecision {
  if (run.force) return refused('forced');
  if (!run.hasBankedAnswer) return refused('never-extracted');
  if (hasChanged(chunk)) return refused('text-changed');
  return run.priorKey === '' ? refused('prior-changed') : REUSED;
}
