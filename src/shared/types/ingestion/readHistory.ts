import type { AiProvider } from '../../ai/constants';

/** Who has read a text before. A text is known by its content hash, whatever its title and series. */

/** "key": a cloud model, reached with the author's key. "pasted": an answer that the author brought by hand. */
export type ReadRoute = 'key' | 'local' | 'pasted';

export interface ReadHistoryLine {
  series: string;
  thisSeries: boolean;
  route: ReadRoute;
  model: string;
  reads: number;
  lastAt: string;
  /** The most that one run sent; null when none recorded it. */
  passages: number | null;
}

export interface UnreadSeries {
  series: string;
  reason: string;
}

export interface ReadHistory {
  /** The open series first, then the newest first. */
  lines: ReadHistoryLine[];
  /** The lines of the chosen models. */
  repeats: ReadHistoryLine[];
  unread: UnreadSeries[];
  /** With it the page can ask the shelves. */
  contentHash: string;
  chosen: string[];
  shelvesFollowed: number;
}

export interface ShelfHistoryLine {
  /** The shelf's address. */
  shelf: string;
  collection: string;
  models: string[];
  license: string;
}

export interface ShelfHistory {
  lines: ShelfHistoryLine[];
  repeats: ShelfHistoryLine[];
  unread: { shelf: string; reason: string }[];
  /** How many shelves were asked. */
  checked: number;
}

/** All readings of one text by one model. */
export interface CrossSeriesRead {
  contentHash: string;
  title: string;
  series: string[];
  provider: AiProvider;
  model: string;
  firstReadAt: string;
  lastReadAt: string;
}

/** What became of a model since it read a text. */
export interface ModelNews extends Pick<ReadHistoryLine, 'route' | 'model'> {
  newer: string | null;
  retiredSince: string | null;
}

export interface StoredText {
  documentId: string;
  title: string;
  kind: string;
  words: number;
  addedAt: string;
  isEarlierDraft: boolean;
  history: ReadHistory;
  /** One for each route and model of the history. */
  news: ModelNews[];
}
