/** Times and sizes, as the measures report them. */

/** Answers a function that tells the milliseconds since. */
export function startClock(decimals = 0): () => number {
  const start = performance.now();
  return () => Number((performance.now() - start).toFixed(decimals));
}

export const megabytes = (bytes: number): string => `${(bytes / 2 ** 20).toFixed(2)} MB`;
