import { normalizeName } from '../../../../shared/identity/names';

const wordsOf = (folded: string): string[] => [...new Set(folded.split(' ').filter(Boolean))];

/** How many letters have to be put in, taken out or exchanged to make one text of the other. */
function levenshtein(a: string, b: string): number {
  let distances = Array.from({ length: b.length + 1 }, (_, taken) => taken);
  for (let place = 1; place <= a.length; place += 1) {
    const next = [place];
    for (let at = 1; at <= b.length; at += 1) {
      const exchange = (distances[at - 1] as number) + (a[place - 1] === b[at - 1] ? 0 : 1);
      next.push(Math.min((distances[at] as number) + 1, (next[at - 1] as number) + 1, exchange));
    }
    distances = next;
  }
  return distances[b.length] as number;
}

const MOST_ALIKE = 0.75;
/** Of two longer ones, each letter would be held against each: a model may run away and repeat itself. */
const LONGEST_NAME = 200;
const SHORTEST_CUT = 3;

/** "Wil" is cut from "Wilbold", but an initial is anybody's. */
const isCutFrom = (a: string, b: string): boolean =>
  Math.min(a.length, b.length) >= SHORTEST_CUT && (a.startsWith(b) || b.startsWith(a));

/** Whether two names are forms of one: with words left out, with words cut short, or spelled a little differently. */
export function isSameName(a: string, b: string): boolean {
  const [foldedA, foldedB] = [normalizeName(a), normalizeName(b)];
  if (Math.max(foldedA.length, foldedB.length) > LONGEST_NAME) return foldedA === foldedB;
  const [wordsA, wordsB] = [wordsOf(foldedA), wordsOf(foldedB)];
  // A name without a letter has no words, and nothing is alike to everything.
  if (wordsA.length === 0 || wordsB.length === 0) return a.trim().toLowerCase() === b.trim().toLowerCase();
  const [fewer, more] = wordsB.length < wordsA.length ? [wordsB, wordsA] : [wordsA, wordsB];
  if (fewer.every((word) => more.includes(word))) return true;
  if (fewer.every((word) => more.some((other) => isCutFrom(word, other)))) return true;
  return 1 - levenshtein(foldedA, foldedB) / Math.max(foldedA.length, foldedB.length) >= MOST_ALIKE;
}
