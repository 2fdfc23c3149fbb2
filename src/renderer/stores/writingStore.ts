import { create } from 'zustand';

/** "connected", "disconnected", "connecting" or "error". It belongs to the program, not to the open series. */
export const useWritingStore = create<{ neo4jState: string; setNeo4jState(state: string): void }>((set) => ({
  neo4jState: 'disconnected',
  setNeo4jState: (neo4jState) => set({ neo4jState }),
}));
