/** Times, sizes and shares, as the measures report them. */

/** Answers a function that tells the milliseconds since. */
export function startClock(decimals = 0): () => number {
  const start = performance.now();
  return () => Number((performance.now() - start).toFixed(decimals));
}

export const percent = (share: number): string => `${(100 * share).toFixed(1)}%`;

export const percentOf = (part: number, whole: number, ofNothing = 'n/a'): string =>
  whole === 0 ? ofNothing : percent(part / whole);

export const megabytes = (bytes: number): string => `${(bytes / 2 ** 20).toFixed(2)} MB`;
