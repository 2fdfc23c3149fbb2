import { counted } from '../../../../../shared/common/counted';
import {
  WRITING_UNIT,
  type WritingAttempt,
  type WritingRetryPlan,
  type WritingSizeKnowledge,
  type WritingUnit,
} from '../../../../../shared/types/writing/writingRun';

export const WRITING_UNIT_ORDER = Object.keys(WRITING_UNIT) as WritingUnit[];
const TOKENS_PER_WORD = 1.4;
const CAPPED_HEADROOM = 2;
/** Fewer words are no scene: nobody would ask for them, and a model that writes them has declined or asked back. */
const SCENE_MIN_WORDS = 300;

const wordsToTokens = (words: number): number => Math.ceil(Math.max(0, words) * TOKENS_PER_WORD);

/** Room for a standard piece in any case: after one short scene, all later ones would break off at its length. */
export const unitOutputTokens = (unit: WritingUnit, targetWords = 0): number =>
  wordsToTokens(Math.max(WRITING_UNIT[unit].words, targetWords));

export interface WritingTarget {
  targetWords: number;
  /** The number comes from what the model has written on this computer. */
  measured: boolean;
  /** What the author is told about the number. */
  sentence: string;
}

export function resolveTargetWords(known: WritingSizeKnowledge): WritingTarget {
  const fallback = WRITING_UNIT.scene.words;
  switch (known.kind) {
    case 'measured': {
      const hasWrittenScene = known.highWords >= SCENE_MIN_WORDS;
      return {
        targetWords: hasWrittenScene ? known.highWords : fallback,
        measured: hasWrittenScene,
        sentence: `On this machine this model has written ${known.lowWords}–${known.highWords} words at a time (${counted(known.runs, 'run')}, median ${known.medianWords}). That is a range, not a promise — the same request twice does not give the same length.`,
      };
    }
    case 'capped':
      return {
        targetWords: Math.max(fallback, known.atLeastWords * CAPPED_HEADROOM),
        measured: false,
        sentence: `This model has written at least ${known.atLeastWords} words here, but every one of its ${counted(known.samples, 'run')} was cut short by the budget rather than finishing, so where it would stop on its own is still unknown. Asking for more this time.`,
      };
    case 'measured-and-refused':
      return {
        targetWords: fallback,
        measured: false,
        sentence: `Every request to this model so far (${known.refusals}) was turned down before it ran, because the material would not fit its window. Nothing has been measured about how much it writes.`,
      };
    case 'never-run':
      return {
        targetWords: fallback,
        measured: false,
        sentence: `This model has never written here, so we do not know yet how much it manages at a time. Starting from an assumed ${fallback} words — that figure is a guess, not a measurement.`,
      };
  }
}

export type WritingFailureKind = 'transport' | 'no-answer' | 'output-truncated';

/** A second try always differs from the first, in the processor or in the words; where neither can, there is none. */
export function retryPlan(kind: WritingFailureKind, { targetWords, cpuOnly }: WritingAttempt): WritingRetryPlan | null {
  if (kind === 'transport') {
    const label = 'Run it again on the CPU — slower, but it does not need the graphics card';
    return cpuOnly ? null : { changes: 'processor', label, targetWords, cpuOnly: true };
  }
  const halved = Math.floor(targetWords / 2);
  if (halved < SCENE_MIN_WORDS) return null;
  const label = `Run it again asking for about ${halved.toLocaleString()} words instead of ${targetWords.toLocaleString()}`;
  return { changes: 'targetWords', label, targetWords: halved, cpuOnly };
}
