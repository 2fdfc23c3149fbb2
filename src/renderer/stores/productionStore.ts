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

const readChapters = (bookId: string) =>
  Promise.all([taleweft.chapter.list(bookId), taleweft.roster.list(bookId, null)]);

/** The newest reading of chapters, as long as it is under way. */
let reading: { bookId: string; revision: number; answer: ReturnType<typeof readChapters> } | null = null;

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

  // After a change the rail and the page on view both ask, and share one reading. Only the newest is kept: an older
  // answer would make its book the active one again.
  async loadChapters(bookId) {
    const { sectionsRevision: revision } = get();
    if (reading?.bookId !== bookId || reading.revision !== revision) {
      reading = { bookId, revision, answer: readChapters(bookId) };
    }
    const shared = reading;
    try {
      const [chapters, roster] = await shared.answer;
      if (reading === shared) set({ chapters, roster, activeBookId: bookId });
    } finally {
      if (reading === shared) reading = null;
    }
  },
}));

registerSeriesScopedStore('productionStore', () => {
  reading = null;
  useProductionStore.setState(emptySeries());
});
