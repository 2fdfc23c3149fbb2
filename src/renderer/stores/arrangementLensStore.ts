import { create } from 'zustand';
import { registerSeriesScopedStore } from './seriesScope';

interface ArrangementLensState {
  /** A book without an entry is read in the order in which it was written. */
  byBook: Readonly<Record<string, string>>;
  chosenFor(bookId: string | null): string | undefined;
  choose(bookId: string, arrangementId: string): void;
  clearBook(bookId: string): void;
  clearAll(): void;
}

/** The order in which each book is read by the views that show it as of a chapter: a choice in one holds in all. */
export const useArrangementLensStore = create<ArrangementLensState>((set, get) => ({
  byBook: {},
  chosenFor: (bookId) => (bookId === null ? undefined : get().byBook[bookId]),
  choose: (bookId, arrangementId) => set(({ byBook }) => ({ byBook: { ...byBook, [bookId]: arrangementId } })),
  clearBook: (bookId) => set(({ byBook: { [bookId]: _dropped, ...byBook } }) => ({ byBook })),
  clearAll: () => set({ byBook: {} }),
}));

registerSeriesScopedStore('arrangementLensStore', () => useArrangementLensStore.getState().clearAll());
