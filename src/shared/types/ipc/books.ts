import type { Arrangement } from '../sections/arrangement';
import type {
  BookChanges,
  BookRecord,
  ChapterChanges,
  ChapterRecord,
  NewBook,
  NewChapter,
  NextChapter,
} from '../sections/book';
import type { ManuscriptOptions, ManuscriptPreview, ManuscriptReport } from '../sections/manuscript';
import type { LineageRow, RosterEntry, SectionRow, TypedChapter } from '../sections/section';
import type { BriefOptions, BriefPreview, BriefReport } from '../writing/brief';
import { channel } from './channel';
import type { Cancelled } from './series';

export const BOOK_CHANNELS = {
  'book:list': channel<() => BookRecord[]>()(),
  'book:get': channel<(id: string) => BookRecord | null>()({ page: null }),
  'book:create': channel<(book: NewBook) => BookRecord>()(),
  'book:ensure': channel<() => BookRecord>()(),
  'book:update': channel<(id: string, changes: BookChanges) => BookRecord | null>()(),

  'chapter:list': channel<(bookId: string) => ChapterRecord[]>()(),
  'chapter:get': channel<(id: string) => ChapterRecord | null>()({ page: null }),
  'chapter:create': channel<(chapter: NewChapter) => ChapterRecord>()(),
  'chapter:update': channel<(id: string, changes: ChapterChanges) => ChapterRecord | null>()({ page: null }),
  'chapter:delete': channel<(id: string) => void>()(),
  /** Deletes a chapter in planning. Refused where the author has written in it. */
  'chapter:cancelPlanning': channel<(id: string) => void>()(),
  'chapter:createNext': channel<(chapter: NextChapter) => ChapterRecord>()(),

  'section:list': channel<(bookId: string) => SectionRow[]>()(),
  'section:get': channel<(id: string) => SectionRow | null>()(),
  'section:create': channel<(bookId: string, title: string) => SectionRow>()(),
  'section:setBody': channel<(id: string, text: string) => SectionRow | null>()(),
  'section:rename': channel<(id: string, title: string) => SectionRow | null>()(),
  'section:setIntent': channel<(id: string, intent: string) => SectionRow | null>()(),
  'section:reorder': channel<(bookId: string, orderedIds: string[]) => SectionRow[]>()(),
  'section:delete': channel<(id: string) => SectionRow[]>()(),
  'section:lineage': channel<(bookId: string) => LineageRow[]>()(),
  /** How many reveals, payoffs, points of arcs and drafts name the chapter by its number, and would keep it. */
  'section:countNaming': channel<(id: string) => number>()(),
  'section:spawnVariant': channel<(sourceId: string, reason: string, title?: string) => SectionRow>()(),
  'section:place': channel<(id: string) => SectionRow[]>()(),
  /** Puts its text behind that of the version in the book, and answers that version. */
  'section:append': channel<(id: string) => SectionRow>()(),
  /** What was typed into a chapter when the application ended without a save. */
  'section:getTyped': channel<(id: string) => TypedChapter | null>()(),
  /** The chapters that hold such typing, the last one first. */
  'section:listTyped': channel<() => Pick<SectionRow, 'id' | 'title'>[]>()(),
  /** Keeps what is being typed in case the application ends; null once it is saved or given up. */
  'section:keepTyped': channel<(id: string, typed: TypedChapter | null) => void>()(),

  'arrangement:list': channel<(bookId: string) => Arrangement[]>()(),
  'arrangement:ensureDefault': channel<(bookId: string) => Arrangement[]>()(),
  'arrangement:create': channel<(bookId: string, name: string) => Arrangement[]>()(),
  'arrangement:rename': channel<(id: string, name: string) => Arrangement[]>()(),
  'arrangement:setNotes': channel<(id: string, notes: string) => Arrangement[]>()(),
  'arrangement:setOrder': channel<(id: string, orderedChapterIds: string[]) => Arrangement[]>()(),
  'arrangement:makeWorking': channel<(id: string, options?: { placesVariants?: boolean }) => Arrangement[]>()(),
  'arrangement:delete': channel<(id: string) => Arrangement[]>()(),
  'roster:list': channel<(bookId: string, arrangementId?: string | null) => RosterEntry[]>()(),

  'manuscript:preview':
    channel<(bookId: string, arrangementId: string | null, options: ManuscriptOptions) => ManuscriptPreview>()(),
  'manuscript:export':
    channel<
      (
        bookId: string,
        arrangementId: string | null,
        options: ManuscriptOptions,
        destination?: string,
      ) => { destFile: string; bytes: number; report: ManuscriptReport } | Cancelled
    >()(),

  'brief:preview':
    channel<(chapterId: string, arrangementId: string | null, options: BriefOptions) => BriefPreview>()(),
  'brief:export':
    channel<
      (
        chapterId: string,
        arrangementId: string | null,
        options: BriefOptions,
        destination?: string,
        instruction?: string,
      ) => { destFile: string; bytes: number; report: BriefReport } | Cancelled
    >()(),
};
