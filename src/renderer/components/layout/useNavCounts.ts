import { useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import type { NavBadge, NavCounts } from '../../../shared/types/navChrome';
import { useHasOpenSeries, useSeriesStore } from '../../stores/seriesStore';

const orZero = (count: Promise<number>): Promise<number> => count.catch(() => 0);

/** The queue's groups and the names to triage wait on the same page; either read may fail without the other. */
async function countPendingIdentity(): Promise<number> {
  const [groups, names] = await Promise.all([
    orZero(taleweft.identity.assembleQueue().then(({ pending }) => pending.length)),
    orZero(taleweft.writing.countTriage().then(({ character, location }) => character + location)),
  ]);
  return groups + names;
}

/** How the work behind a badge is counted. */
const COUNTERS: Partial<Record<NavBadge, () => Promise<number>>> = {
  pendingIdentity: countPendingIdentity,
  citationCount: () => taleweft.bible.citations.count(),
  retconCount: async () => (await taleweft.bible.retconLedger({ limit: 0 })).total,
};

/** Counted again on every page and in every series; a count that can't be had is 0, never an error on the page. */
export function useNavCounts(): NavCounts {
  const series = useSeriesStore(({ activeSeries }) => activeSeries);
  const hasSeries = useHasOpenSeries();
  const { pathname } = useLocation();
  const [counts, setCounts] = useState<NavCounts>({});

  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of series or page is what asks again
  useEffect(() => {
    if (!hasSeries) return setCounts({});
    let newest = true;
    for (const [badge, count] of Object.entries(COUNTERS)) {
      void orZero(count()).then((waiting) => newest && setCounts((last) => ({ ...last, [badge]: waiting })));
    }
    return () => {
      newest = false;
    };
  }, [series, hasSeries, pathname]);

  return counts;
}
