import { typeInWords } from '../records/kinship';

/** More of them make no name, and there would be millions of ways to read a long row. */
const MOST_BARS = 50;

/** Every way to read a joined reference as so many names: a name may hold the bar itself. */
export function readingsOf(ref: string, names: number): string[][] {
  if (names === 1) return [[ref]];
  const bars = [...ref.matchAll(/\|/g)];
  if (bars.length > MOST_BARS) return [];
  return bars.flatMap(({ index }) =>
    readingsOf(ref.slice(index + 1), names - 1).map((rest) => [ref.slice(0, index), ...rest]),
  );
}

const JOINED_WORDS: Record<string, { names: number; inWords(names: string[]): string }> = {
  relationship: { names: 3, inWords: ([from, to, type = '']) => `${from} → ${to} (${typeInWords(type)})` },
  skill: { names: 2, inWords: ([character, skill]) => `${character} · ${skill}` },
  containment: { names: 2, inWords: ([child, parent]) => `${child} in ${parent}` },
};

/** What a fact is about, as the author reads it. A reference that can be read in two ways stays as it is stored. */
export function subjectInWords(kind: string, ref: string): string {
  const joined = Object.hasOwn(JOINED_WORDS, kind) ? JOINED_WORDS[kind] : undefined;
  const [names, another] = joined ? readingsOf(ref, joined.names) : [];
  return joined && names && !another ? joined.inWords(names) : ref;
}
