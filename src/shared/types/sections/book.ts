export interface BookRecord {
  id: string;
  number: number;
  title: string;
  status: string;
  titleBeforeDetect: string | null;
  createdAt: string;
  updatedAt: string;
}

/** A chapter as it is stored; the author works on it as a section. */
export interface ChapterRecord {
  id: string;
  bookId: string;
  number: number;
  title: string;
  synopsis: string;
  status: string;
  writingStatus: string;
  screenplayPath: string | null;
  durationEstimateSec: number | null;
  documentId: string | null;
  charStart: number | null;
  charEnd: number | null;
  detectionSource: string;
  bodyText: string;
  parentId: string | null;
  branchReason: string;
  branchText: string;
  createdAt: string;
  updatedAt: string;
}

export type NewBook = Pick<BookRecord, 'number' | 'title'> & Partial<Pick<BookRecord, 'status'>>;
export type BookChanges = Partial<Omit<BookRecord, 'id' | 'createdAt' | 'updatedAt'>>;
export type NewChapter = Pick<ChapterRecord, 'bookId' | 'number' | 'title'> &
  Partial<Omit<ChapterRecord, 'id' | 'bookId' | 'number' | 'title' | 'createdAt' | 'updatedAt'>>;
export type ChapterChanges = Partial<Omit<ChapterRecord, 'id' | 'bookId' | 'createdAt' | 'updatedAt'>>;

/** What the author gives of a chapter that is to stand last; without a book it goes into the series' first one. */
export interface NextChapter {
  bookId?: string;
  number?: number;
  title: string;
  synopsis?: string;
}
