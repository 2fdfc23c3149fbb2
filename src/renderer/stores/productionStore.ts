import { create } from 'zustand';
import type { BookRecord, ChapterRecord } from '../../shared/types/book';
import type { RosterEntry } from '../../shared/types/section';
import { noteSeries, registerSeriesScopedStore } from './seriesScope';

interface SeriesState {
  books: BookRecord[];
  /** Chapters and roster always belong to the same book and are read together. */
  chapters: ChapterRecord[];
  roster: RosterEntry[];
  activeBookId: string | null;
  /** Null stands for the whole book. */
  activeChapterId: string | null;
  /** Raised by whoever changes the sections of a book; every listing of them then reads again. */
  sectionsRevision: number;
}

interface ProductionState extends SeriesState {
  setActiveBookId(id: string | null): void;
  setActiveChapterId(id: string | null): void;
  bumpSections(): void;
  loadBooks(): Promise<void>;
  ensureActiveBook(): Promise<string>;
  loadChapters(bookId: string): Promise<void>;
}

const emptySeries = (): SeriesState => ({
  books: [],
  chapters: [],
  roster: [],
  activeBookId: null,
  activeChapterId: null,
  sectionsRevision: 0,
});

let chapterReads = 0;

export const useProductionStore = create<ProductionState>((set, get) => ({
  ...emptySeries(),

  setActiveBookId: (activeBookId) => set({ activeBookId }),
  setActiveChapterId: (activeChapterId) => set({ activeChapterId }),
  bumpSections: () => set(({ sectionsRevision }) => ({ sectionsRevision: sectionsRevision + 1 })),

  // The one reading that may run with no series open: a rail without books is no error.
  async loadBooks() {
    const sameSeries = noteSeries();
    const books = await taleweft.book.list().catch(() => []);
    if (sameSeries()) set({ books });
  },

  async ensureActiveBook() {
    const { activeBookId, loadChapters } = get();
    if (activeBookId !== null) return activeBookId;
    const sameSeries = noteSeries();
    const { id } = await taleweft.book.ensure();
    const books = await taleweft.book.list();
    if (sameSeries()) {
      set({ books, activeBookId: id });
      await loadChapters(id);
    }
    return id;
  },

  // Only the newest reading is kept: an older answer would make its book the active one again.
  async loadChapters(bookId) {
    chapterReads += 1;
    const read = chapterReads;
    const sameSeries = noteSeries();
    const [chapters, roster] = await Promise.all([taleweft.chapter.list(bookId), taleweft.roster.list(bookId, null)]);
    if (read === chapterReads && sameSeries()) set({ chapters, roster, activeBookId: bookId });
  },
}));

registerSeriesScopedStore('productionStore', () => useProductionStore.setState(emptySeries()));
