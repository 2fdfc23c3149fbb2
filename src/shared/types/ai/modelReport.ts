import type { AiProvider } from '../../ai/constants';
import type { CrossSeriesRead, UnreadSeries } from '../ingestion/readHistory';

/** In the order in which they deserve the author's attention. "not-checked": known from a reading, named by no list. */
export const MODEL_STATUSES = ['new', 'retired', 'listed', 'not-checked'] as const;
export type ModelStatus = (typeof MODEL_STATUSES)[number];

interface ModelReportBook extends Pick<CrossSeriesRead, 'title' | 'series' | 'lastReadAt'> {
  /** A newer model of the same family that is listed now. */
  newer: string | null;
  sentence: string;
}

export interface ModelReportRow {
  provider: AiProvider;
  model: string;
  firstSeen: string;
  lastListed: string | null;
  retiredSince: string | null;
  status: ModelStatus;
  books: ModelReportBook[];
}

export interface ModelReportGroup {
  provider: AiProvider;
  label: string;
  /** When its list was last taken. */
  checkedAt: string | null;
  counts: Record<ModelStatus, number>;
  note: string | null;
  rows: ModelReportRow[];
}

export interface ModelReport {
  /** What was first seen later than this is new. Null at the first look. */
  since: string | null;
  builtAt: string;
  groups: ModelReportGroup[];
  unread: UnreadSeries[];
}
