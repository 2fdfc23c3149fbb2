import { create } from 'zustand';
import type { KnowledgeSeriesBible } from '../../shared/types/records';
import { noteSeries, registerSeriesScopedStore } from './seriesScope';

interface SeriesState {
  seriesBible: KnowledgeSeriesBible | null;
}

interface WritingState extends SeriesState {
  /** "connected", "disconnected", "connecting" or "error". It belongs to the program and outlives a switch. */
  neo4jState: string;
  setNeo4jState(state: string): void;
  updateSeriesBible(data: Partial<KnowledgeSeriesBible>): Promise<void>;
}

const emptySeries = (): SeriesState => ({ seriesBible: null });

export const useWritingStore = create<WritingState>((set) => ({
  ...emptySeries(),
  neo4jState: 'disconnected',
  setNeo4jState: (neo4jState) => set({ neo4jState }),

  // What the page shows is always what was stored, never a guess made ahead of the answer.
  async updateSeriesBible(data) {
    const sameSeries = noteSeries();
    await taleweft.writing.updateSeriesBible(data);
    const seriesBible = await taleweft.writing.getSeriesBible();
    if (sameSeries()) set({ seriesBible });
  },
}));

registerSeriesScopedStore('writingStore', () => useWritingStore.setState(emptySeries()));
