import type { RunProviderRequest } from '../ai/ai';
import type { DraftAudit } from '../audits/audit';
import type { PreparedImport, SourceWriter } from '../facts/authorship';
import type { CandidateFilter, CandidateListing, CandidatePatch, OpenCandidate } from '../ingestion/candidate';
import type { ChapterSpineSummary } from '../ingestion/chapterSpine';
import type { ConsolidationSummary } from '../ingestion/consolidation';
import type { InferenceResult } from '../ingestion/inference';
import type { CandidateStatus } from '../ingestion/ingestion';
import type { ListedRun } from '../ingestion/ingestionRun';
import type { IngestPreflight } from '../ingestion/preflight';
import type { PromotePreflight, PromotionSummary } from '../ingestion/promotion';
import type { StoredText } from '../ingestion/readHistory';
import type { FunnelSummary, ReadingOptions, RunDeclined } from '../ingestion/reading';
import { channel } from './channel';

export const INGESTION_CHANNELS = {
  /** Both answer null when the author picked nothing, or a file that is not to be read. */
  'ingestion:pickSource': channel<() => string | null>()(),
  'authorship:prepareImport': channel<(filePath?: string) => PreparedImport | null>()(),
  'documents:whoFor': channel<(source: { documentId?: string; filePath?: string }) => SourceWriter>()({
    page: 'authorship.whoFor',
  }),
  /** Newest first; none while no series is open. */
  'documents:stored': channel<() => StoredText[]>()({ page: 'ingestion.storedTexts' }),
  /** With a document's id, that text is priced in place of the file. */
  'ingestion:preflight':
    channel<
      (
        filePath: string,
        force?: boolean,
        run?: RunProviderRequest | null,
        documentId?: string | null,
        materialKind?: string,
      ) => IngestPreflight
    >()(),
  /** Asks for a file where it is given no source. Null: none was picked, or the task was cancelled. */
  'ingestion:runFunnel':
    channel<(filePath?: string | null, options?: ReadingOptions) => FunnelSummary | RunDeclined | null>()(),
  'ingestion:consolidate': channel<() => ConsolidationSummary | RunDeclined>()(),
  'ingestion:infer': channel<(asksEverybody?: boolean) => InferenceResult | RunDeclined>()(),
  'ingestion:detectChapters': channel<() => ChapterSpineSummary>()(),

  'ingestion:listCandidates': channel<(filter?: Partial<CandidateFilter>, page?: number) => CandidateListing>()(),
  /** Of all pages, in no order. */
  'ingestion:listCandidateIds': channel<(filter: CandidateFilter) => string[]>()(),
  'ingestion:getCandidate': channel<(id: string) => OpenCandidate | null>()(),
  'ingestion:updateCandidate': channel<(id: string, patch: CandidatePatch) => void>()(),
  'ingestion:updateStatus': channel<(id: string, status: CandidateStatus) => void>()(),
  /** These three answer how many candidates they changed, deleted or made. */
  'ingestion:updateStatusBulk': channel<(ids: string[], status: CandidateStatus) => number>()(),
  'ingestion:prune': channel<() => number>()(),
  'ingestion:seedDev': channel<() => number>()(),
  'ingestion:promotePreflight': channel<() => PromotePreflight>()(),
  'ingestion:promote': channel<() => PromotionSummary>()(),

  /** Newest start first. An awaited one has ended with the application, while a service goes on with its batch. */
  'ingestion:listRuns': channel<() => ListedRun[]>()(),
  'ingestion:draftAudit': channel<(runId: string) => DraftAudit>()(),
};
