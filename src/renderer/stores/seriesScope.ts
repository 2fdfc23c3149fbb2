/** The page stores that hold data of the open series: each registers itself, and a switch empties them all. */

const scoped = new Map<string, () => void>();
let switches = 0;

/** A name that is known keeps its place and gets the new reset. */
export function registerSeriesScopedStore(name: string, reset: () => void): void {
  scoped.set(name, reset);
}

export function resetAllSeriesScopedStores(): void {
  switches += 1;
  for (const [name, reset] of scoped) {
    try {
      reset();
    } catch (failure) {
      console.error(`[seriesScope] reset failed for ${name}`, failure);
    }
  }
}

/** Asked after a wait: whether the series is still the one in which the work began. */
export function noteSeries(): () => boolean {
  const switchesBefore = switches;
  return () => switchesBefore === switches;
}
