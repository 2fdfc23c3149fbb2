import type { AiProvider } from '../../ai/constants';
import type { BookIdentity } from '../ai/ai';
import type { TimeExpectation } from '../upkeep/tuning';
import type { ChapterForecast } from './chapterSpine';
import type { IngestionRun } from './ingestionRun';
import type { ReadHistory } from './readHistory';

export interface MeasuredRun
  extends Pick<
    IngestionRun,
    'startedAt' | 'state' | 'chunks' | 'inputTokens' | 'outputTokens' | 'cacheReadTokens' | 'cacheWriteTokens'
  > {
  models: string[];
  sameDocument: boolean;
}

/** The price sheet: what a reading would do, in requests and measured tokens, never in money. */
export interface IngestPreflight {
  /** Null while nobody has chosen one. */
  provider: AiProvider | null;
  providerLabel: string | null;
  /** Why the choice can't be honoured. */
  providerOverride: string | null;
  providerChoices: { provider: AiProvider; label: string }[];
  book: { title: string } & Omit<BookIdentity, 'book'>;
  lastMeasuredRun: MeasuredRun | null;
  timeExpectation: TimeExpectation;
  readHistory: ReadHistory;
  sourceTitle: string;
  /** The series holds this text already. */
  known: boolean;
  chunks: number;
  /** Null for a text that makes no book of its own, or stands in one. */
  chapters: ChapterForecast | null;
  triageRequests: number;
  triageReused: number;
  /** Of the reused, those graded before book keys were recorded. */
  triageReusedLegacy: number;
  /** Sorted again because the book's title or logline changed. */
  triageBookChanged: number;
  /** Like `extractionModel`, empty while no models are chosen. */
  triageModel: string;
  /** Like `extractRequests`, null for a source that was never sorted. */
  worthyChunks: number | null;
  extractRequests: number | null;
  extractReused: number;
  /** Of the reused, those read while the bible held something else, which wait for the passages that got no answer. */
  extractKeptForNow: number;
  /** Answered in a run that didn't finish. */
  extractReplayed: number;
  /** Read before, but only by other models than this run's. */
  extractAnotherModel: number;
  /** Of the reused, those whose reader was never recorded. */
  extractUnknownModel: number;
  /** Read before, but while the bible held something else. */
  extractOutdated: number;
  readerModels: string[];
  priorKey: string;
  /** Every worthy chunk will be read afresh. */
  priorChanged: boolean;
  extractionModel: string;
  escalationSkipped: string | null;
  steers: string[];
  decidedCandidates: number;
  force: boolean;
  /** What the sheet refuses to guess, a sentence each. */
  unknowable: string[];
}
