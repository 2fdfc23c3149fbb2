/** "A", "A and B", "A, B and C". */
export const listWords = (words: readonly string[]): string =>
  words.length < 2 ? words.join('') : `${words.slice(0, -1).join(', ')} and ${words.at(-1)}`;

const MOST_NAMED = 5;

/** “Harbour”, “Ford” and 12 more. */
export function listTitles(titles: readonly string[]): string {
  const restCount = titles.length - MOST_NAMED;
  const quotedTitles = titles.slice(0, MOST_NAMED).map((title) => `“${title}”`);
  return listWords(restCount > 0 ? [...quotedTitles, `${restCount} more`] : quotedTitles);
}
