import { wordTokens } from './wordAlignment';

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
  const claimed = wordTokens(claim);
  const words = wordTokens(passage);
  // How many more of each claimed word there are in the claim than in the frame, which moves over the passage.
  const missing = new Map<string, number>();
  for (const { lowerCased } of claimed) missing.set(lowerCased, (missing.get(lowerCased) ?? 0) + 1);

  let overlap = 0;
  let best = { first: 0, last: 0, width: 0, overlap: 0, tied: false };
  for (const [last, { lowerCased }] of words.entries()) {
    const passed = words[last - claimed.length]?.lowerCased ?? '';
    const lacked = missing.get(passed);
    if (lacked !== undefined) {
      missing.set(passed, lacked + 1);
      if (lacked >= 0) overlap -= 1;
    }
    const lacking = missing.get(lowerCased);
    if (lacking === undefined) continue;
    missing.set(lowerCased, lacking - 1);
    if (lacking > 0) overlap += 1;

    let first = Math.max(0, last - claimed.length + 1);
    while (!missing.has(words[first]?.lowerCased ?? '')) first += 1;
    const width = last - first;
    if (overlap > best.overlap || (overlap === best.overlap && width < best.width)) {
      best = { first, last, width, overlap, tied: false };
    } else if (overlap === best.overlap && width === best.width) {
      // Stretches that share words are one place; two places are as good as none.
      if (first <= best.last) best.last = last;
      else best.tied = true;
    }
  }
  const [first, last] = [words[best.first], words[best.last]];
  if (!first || !last || best.tied || best.overlap === 0 || best.overlap < claimed.length * LEAST_SHARE) return null;
  return { start: first.at, end: last.at + last.word.length, overlap: best.overlap };
}
