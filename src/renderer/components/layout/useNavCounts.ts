import { useLocation } from 'react-router';
import { create } from 'zustand';
import type { NavBadge, NavCounts } from '../../../shared/types/app/navChrome';
import { useRequest } from '../../hooks/useRequest';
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

const useRecounts = create<NavCounts>(() => ({}));

/** For the page on which the work behind a badge is done: the badge then follows each ruling. */
export function recountBadge(badge: NavBadge): void {
  useRecounts.setState((recounts) => ({ [badge]: (recounts[badge] ?? 0) + 1 }));
}

/** Counted again on every page and in every series; a count that can't be had is 0, never an error on the page. */
function useBadge(badge: NavBadge, count: () => Promise<number>): number {
  const series = useSeriesStore(({ activeSeries }) => activeSeries);
  const hasSeries = useHasOpenSeries();
  const { pathname } = useLocation();
  const recounts = useRecounts((all) => all[badge]);
  const ask = async () => (hasSeries ? orZero(count()) : 0);
  return useRequest(ask, [series?.id, hasSeries], [series, pathname, recounts]).data ?? 0;
}

export const useNavCounts = (): NavCounts => ({
  pendingIdentity: useBadge('pendingIdentity', countPendingIdentity),
  citationCount: useBadge('citationCount', () => taleweft.bible.citations.count()),
  retconCount: useBadge('retconCount', async () => (await taleweft.bible.retconLedger({ limit: 0 })).total),
  unplacedCount: useBadge('unplacedCount', () => taleweft.movement.unplacedCount()),
});
