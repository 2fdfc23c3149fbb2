import { create } from 'zustand';
import type { SearchEntityType } from '../../shared/knowledge/searchLabels';
import type { SearchHit } from '../../shared/types/knowledge/search';
import { registerSeriesScopedStore } from './seriesScope';

interface SearchState {
  query: string;
  /** Null stands for every kind. */
  entityType: SearchEntityType | null;
  hits: SearchHit[];
  status: 'idle' | 'searching' | 'done' | 'error';
  error: string | null;
  /** Which search `hits` answers; empty for none. */
  resultsSig: string;
}

export const NO_SEARCH = { hits: [], status: 'idle', error: null, resultsSig: '' } satisfies Partial<SearchState>;

/** It outlives the search page: who opens a hit and comes back finds the same answer. */
export const useSearchStore = create<SearchState & { set(changes: Partial<SearchState>): void }>((set) => ({
  query: '',
  entityType: null,
  ...NO_SEARCH,
  set,
}));

// The hits of another series would open the wrong records. The query stays, and is asked again of this one.
registerSeriesScopedStore('searchStore', () => useSearchStore.setState(NO_SEARCH));
