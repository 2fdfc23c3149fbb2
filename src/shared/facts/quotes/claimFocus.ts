import { alignWords, wordTokens } from './wordAlignment';

/** A stretch of a passage in string positions, and how many words it shares with the claim. */
export interface ClaimFocus {
  start: number;
  end: number;
  overlap: number;
}

/** A stretch that shares less than this part of the claim's words points at nothing. */
const LEAST_SHARE = 0.5;

/** The stretch of a passage that is closest to a claim; null when two are equally close, or none is close at all. */
export function focusWithinSpan(claim: string, passage: string): ClaimFocus | null {
  const words = wordTokens(passage);
  const { edits, ops } = alignWords(claim, passage);
  const shared = ops.flatMap((step) => (step.op === 'same' ? (words[step.position] ?? []) : []));
  const [first, last] = [shared[0], shared.at(-1)];
  if (!first || !last || shared.length < wordTokens(claim).length * LEAST_SHARE) return null;
  const end = last.at + last.word.length;
  // Of equally close stretches the alignment takes the first, so another can only follow.
  if (alignWords(claim, passage.slice(end)).edits <= edits) return null;
  return { start: first.at, end, overlap: shared.length };
}
