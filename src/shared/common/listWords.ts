/** "A", "A and B", "A, B and C". */
export const listWords = (words: readonly string[]): string =>
  words.length < 2 ? words.join('') : `${words.slice(0, -1).join(', ')} and ${words.at(-1)}`;

const MOST_NAMED = 5;

/** “Harbour”, “Ford” and 12 more. */
export function listTitles(titles: readonly string[]): string {
  const rest = titles.length - MOST_NAMED;
  const shown = titles.slice(0, MOST_NAMED).map((title) => `“${title}”`);
  return listWords(rest > 0 ? [...shown, `${rest} more`] : shown);
}
