import { create } from 'zustand';
import { registerSeriesScopedStore } from './seriesScope';

interface RealityState {
  /** The chosen member, by the key of its group of variants. A group without an entry shows all its members. */
  selection: Readonly<Record<string, string>>;
  choose(groupKey: string, ref: string): void;
  clearGroup(groupKey: string): void;
  clearAll(): void;
}

/** Which variant of a figure, place or scene the author looks at: a choice in the graph holds in the timeline too. */
export const useRealityStore = create<RealityState>((set) => ({
  selection: {},
  choose: (groupKey, ref) => set(({ selection }) => ({ selection: { ...selection, [groupKey]: ref } })),
  clearGroup: (groupKey) => set(({ selection: { [groupKey]: _dropped, ...selection } }) => ({ selection })),
  clearAll: () => set({ selection: {} }),
}));

registerSeriesScopedStore('realityStore', () => useRealityStore.getState().clearAll());
