/** Told of each occurrence, overlapping ones too, in the order of their ends. */
type OnHit = (needleIndex: number, end: number) => void;

/** A state has a way on for each of these. Letters that share one can make a false hit, which the text itself refutes. */
const COLUMNS = 32;

const columnOf = (text: string, at: number): number => text.charCodeAt(at) % COLUMNS;

/** Finds thousands of needles in one pass over a text (Aho-Corasick); one search each would take minutes on a series. */
export function createMultiSearch(needles: readonly string[]): (text: string, onHit: OnHit) => void {
  const letters = needles.reduce((sum, { length }) => sum + length, 0);
  // One table of numbers: a text of a million letters takes a fifth of the time that it does with a Map for each state.
  const ways = new Int32Array((letters + 1) * COLUMNS);
  /** By state, the needles that end there. The search begins in state 0. */
  const endings: number[][] = [[]];

  needles.forEach((needle, index) => {
    let state = 0;
    for (let at = 0; at < needle.length; at += 1) {
      const way = state * COLUMNS + columnOf(needle, at);
      ways[way] ||= endings.push([]) - 1;
      state = ways[way] ?? 0;
    }
    if (state > 0) endings[state]?.push(index);
  });

  // Where a letter fits nothing, the search goes on from the longest end of its path that begins another needle.
  const fallbacks = new Int32Array(endings.length);
  const shortestFirst = [0];
  for (const state of shortestFirst) {
    for (let column = 0; column < COLUMNS; column += 1) {
      const way = state * COLUMNS + column;
      const child = ways[way];
      const otherwise = state === 0 ? 0 : (ways[(fallbacks[state] ?? 0) * COLUMNS + column] ?? 0);
      if (child) {
        fallbacks[child] = otherwise;
        endings[child]?.push(...(endings[otherwise] ?? []));
        shortestFirst.push(child);
      } else {
        ways[way] = otherwise;
      }
    }
  }

  return (text, onHit) => {
    let state = 0;
    for (let at = 0; at < text.length; at += 1) {
      state = ways[state * COLUMNS + columnOf(text, at)] ?? 0;
      for (const index of endings[state] ?? []) {
        const needle = needles[index] ?? '';
        if (text.startsWith(needle, at + 1 - needle.length)) onHit(index, at + 1);
      }
    }
  };
}
