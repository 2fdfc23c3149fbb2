import { useEffect } from 'react';
import { useSearchParams } from 'react-router';
import { unwrapIpcMessage } from '../../../shared/ai/runOutcome';
import type { SearchEntityType } from '../../../shared/knowledge/searchLabels';
import { NO_SEARCH, useSearchStore } from '../../stores/searchStore';
import { noteSeries } from '../../stores/seriesScope';

const DEBOUNCE_MS = 200;
export const LIMIT = 100;

/** The number of the newest search; the answer to any other is dropped. */
let reqCounter = 0;

const sigOf = (entityType: SearchEntityType | null, query: string): string => `${entityType ?? ''}\0${query}`;

/** Starts a search after a pause in the typing, and answers how to call it off while it is still waiting. */
function startSearch(entityType: SearchEntityType | null, query: string): (() => void) | undefined {
  const { set, resultsSig, status } = useSearchStore.getState();
  const signature = sigOf(entityType, query);
  if (query !== '' && resultsSig === signature && status === 'done') return;
  reqCounter += 1;
  if (query === '') return void set(NO_SEARCH);

  const [number, sameSeries] = [reqCounter, noteSeries()];
  const isNewest = (): boolean => number === reqCounter && sameSeries();
  async function send(): Promise<void> {
    try {
      // One more than is shown tells whether there are others.
      const hits = await taleweft.search.query(query, { ...(entityType && { entityType }), limit: LIMIT + 1 });
      if (isNewest()) set({ hits, status: 'done', error: null, resultsSig: signature });
    } catch (failure) {
      if (isNewest()) set({ ...NO_SEARCH, status: 'error', error: unwrapIpcMessage(failure) || 'Search failed' });
    }
  }
  set({ status: 'searching' });
  const timer = setTimeout(() => void send(), DEBOUNCE_MS);
  return () => clearTimeout(timer);
}

export function useSearch() {
  const { query, entityType, hits, status, error, set } = useSearchStore();
  // A link brings its own words, and the kind that was last searched for could hide all its hits.
  const linked = useSearchParams()[0].get('q');
  useEffect(() => {
    if (linked !== null) set({ query: linked, entityType: null });
  }, [linked, set]);
  useEffect(() => startSearch(entityType, query.trim()), [entityType, query]);
  return {
    query,
    entityType,
    hits,
    status,
    error,
    setQuery: (query: string) => set({ query }),
    setEntityType: (entityType: SearchEntityType | null) => set({ entityType }),
  };
}
