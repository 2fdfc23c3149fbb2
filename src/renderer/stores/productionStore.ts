import { create } from 'zustand';
import { unwrapIpcMessage } from '../../shared/ai/runOutcome';
import { inReadingOrder } from '../../shared/sections/sectionLineage';
import type { BookRecord, ChapterRecord } from '../../shared/types/sections/book';
import type { RosterEntry } from '../../shared/types/sections/section';
import { noteSeries, registerSeriesScopedStore } from './seriesScope';

interface SeriesState {
  books: BookRecord[];
  /** Why the books could not be read the last time; those known before then stay. */
  booksFailure: string | null;
  /** Chapters and roster always belong to the same book and are read together. */
  chapters: ChapterRecord[];
  roster: RosterEntry[];
  /** That book; null until a reading has worked, so that unread chapters aren't taken for none. */
  chaptersOf: string | null;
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
  booksFailure: null,
  chapters: [],
  roster: [],
  chaptersOf: null,
  activeBookId: null,
  activeChapterId: null,
  sectionsRevision: 0,
});

/**
 * In the order of the arrangement, by default the working one. A book without any has all its chapters outside it, so
 * it gets its default one before it is shown.
 */
export async function readRoster(bookId: string, arrangementId: string | null = null): Promise<RosterEntry[]> {
  const sameSeries = noteSeries();
  const roster = inReadingOrder(await taleweft.roster.list(bookId, arrangementId));
  if (arrangementId !== null) return roster;
  if (roster.length === 0 || roster.some(({ inArrangement }) => inArrangement) || !sameSeries()) return roster;
  await taleweft.arrangement.ensureDefault(bookId);
  return inReadingOrder(await taleweft.roster.list(bookId, null));
}

const readChapters = (bookId: string) => Promise.all([taleweft.chapter.list(bookId), readRoster(bookId)]);

/** The newest reading of chapters, as long as it is under way. */
let reading: { bookId: string; revision: number; answer: ReturnType<typeof readChapters> } | null = null;

export const useProductionStore = create<ProductionState>((set, get) => ({
  ...emptySeries(),

  setActiveBookId: (activeBookId) => set({ activeBookId }),
  setActiveChapterId: (activeChapterId) => set({ activeChapterId }),
  bumpSections: () => set(({ sectionsRevision }) => ({ sectionsRevision: sectionsRevision + 1 })),

  // It follows writes that have worked, which must not seem to have failed: so it keeps its failure, and throws none.
  async loadBooks() {
    const sameSeries = noteSeries();
    const outcome = await taleweft.book.list().then(
      (books) => ({ books, booksFailure: null }),
      (problem: unknown) => ({ booksFailure: unwrapIpcMessage(problem) }),
    );
    if (!sameSeries()) return;
    // Where two books turned out to be one, the chosen one may be gone.
    const isGone = 'books' in outcome && !outcome.books.some(({ id }) => id === get().activeBookId);
    set({ ...outcome, ...(isGone && { activeBookId: null }) });
  },

  async ensureActiveBook() {
    const { activeBookId, loadChapters } = get();
    if (activeBookId !== null) return activeBookId;
    const sameSeries = noteSeries();
    const { id } = await taleweft.book.ensure();
    const books = await taleweft.book.list();
    if (sameSeries()) {
      set({ books, booksFailure: null, activeBookId: id });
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
      if (reading === shared) set({ chapters, roster, chaptersOf: bookId, activeBookId: bookId });
    } finally {
      if (reading === shared) reading = null;
    }
  },
}));

registerSeriesScopedStore('productionStore', () => {
  reading = null;
  useProductionStore.setState(emptySeries());
});

/** What is read, pasted or detected writes chapters too. The chosen book may have gone into another, so the books come first. */
export async function reloadBooks(): Promise<void> {
  const { loadBooks, bumpSections } = useProductionStore.getState();
  await loadBooks();
  bumpSections();
}
