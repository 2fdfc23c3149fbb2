/** An arrangement is a named order of a book's chapters; the working one is the book's own order. */

export const DEFAULT_ARRANGEMENT_NAME = 'Default';
export const SPINE_ORDER_NAME = 'Chapter order';
export const NO_ARRANGEMENT_NAME = 'No arrangement';
export const NOT_IN_ARRANGEMENT_LABEL = 'not in this arrangement';

export interface ArrangementSlot {
  chapterId: string;
  position: number;
  title: string;
  branchReason: string;
  isVariant: boolean;
}

export interface Arrangement {
  id: string;
  bookId: string;
  name: string;
  notes: string;
  isWorking: boolean;
  slots: ArrangementSlot[];
}

export interface ReadingOrder {
  slots: ArrangementSlot[];
  /** An arrangement's order, the book's own, or none. */
  source: 'arrangement' | 'spine' | 'none';
  name: string;
}
