import { byCodeUnits } from '../../common/collator';
import { orderedPair } from '../../records/variantGroups';
import type { PlaceDuplicateCandidate } from '../../types/map/places';

/** Places that may be one under two names. */

const SHORTEST_TELLING_PREFIX = 8;
const LEAST_OVERLAP = 0.6;

interface Named {
  name: string;
  key: string;
  words: Set<string>;
}

const ARTICLES = 'the a an le la les un une des du de'.split(' ');
const FIRST_ARTICLE = new RegExp(`^(?:${ARTICLES.join('|')}) `);
/** "On board the Carnatic" and "on board the China" share a word, not two. */
const isTelling = (word: string): boolean => word.length > 2 && !ARTICLES.includes(word);

function read(name: string): Named {
  const key = name
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
    .replace(FIRST_ARTICLE, '');
  return { name, key, words: new Set(key.split(' ').filter(isTelling)) };
}

/** `first` has the smaller key, so only it can begin the other. */
function likenessOf(first: Named, second: Named): { score: number; reason: string } | null {
  if (first.key === second.key)
    return { score: 1, reason: 'identical once case, punctuation and articles are set aside' };
  if (second.key.startsWith(first.key)) {
    if (first.key.length < SHORTEST_TELLING_PREFIX) return null;
    return { score: 0.9, reason: 'one name begins the other — the shape a truncated extraction leaves' };
  }
  const shared = [...first.words].filter((word) => second.words.has(word)).sort();
  const overlap = shared.length / Math.min(first.words.size, second.words.size);
  if (shared.length < 2 || overlap < LEAST_OVERLAP) return null;
  const score = Math.round((0.5 + 0.35 * overlap) * 100) / 100;
  return { score, reason: `shares ${shared.length} words: ${shared.slice(0, 4).join(', ')}` };
}

/** The pairs worth a look, the smaller key first: those that begin alike, and those that share two words. */
function* likelyPairs(sorted: readonly Named[]): Generator<[Named, Named]> {
  const earlierWith = new Map<string, Named[]>();
  let beginnings: Named[] = [];
  for (const place of sorted) {
    beginnings = beginnings.filter(({ key }) => place.key.startsWith(key));
    const partners = new Set(beginnings);
    const met = new Set<Named>();
    for (const word of place.words) {
      const bearers = earlierWith.get(word) ?? [];
      for (const bearer of bearers) (met.has(bearer) ? partners : met).add(bearer);
      bearers.push(place);
      earlierWith.set(word, bearers);
    }
    for (const partner of partners) yield [partner, place];
    beginnings.push(place);
  }
}

export function findDuplicateNames(
  names: readonly string[],
  areOnePlace: (aName: string, bName: string) => boolean,
): PlaceDuplicateCandidate[] {
  const sorted = names
    .map(read)
    .filter(({ key }) => key !== '')
    .sort((one, other) => byCodeUnits(one.key, other.key));
  const candidates: PlaceDuplicateCandidate[] = [];
  for (const [first, second] of likelyPairs(sorted)) {
    const likeness = likenessOf(first, second);
    const [aName, bName] = orderedPair(first.name, second.name);
    if (likeness && !areOnePlace(aName, bName)) candidates.push({ aName, bName, ...likeness });
  }
  return candidates.sort((a, b) => b.score - a.score || byCodeUnits(a.aName, b.aName) || byCodeUnits(a.bName, b.bName));
}
