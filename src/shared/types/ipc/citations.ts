import type { RescanOutcome, RescanPreview } from '../ai/lanes';
import type {
  CitationReviewFilter,
  CitationReviewListing,
  CitationReviewOutline,
  CodePointSpan,
  DispositionOutcome,
  EvidenceContext,
  SpanAcceptance,
} from '../facts/citation';
import type { FactIngestProvenance, IngestionRun } from '../ingestion/ingestionRun';
import { channel } from './channel';

export const CITATION_CHANNELS = {
  'citations:list': channel<(filter?: CitationReviewFilter) => CitationReviewListing[]>()({
    page: 'bible.citations.list',
  }),
  'citations:outline': channel<(filter: CitationReviewFilter) => CitationReviewOutline>()({
    page: 'bible.citations.outline',
  }),
  'citations:openIds': channel<(filter: CitationReviewFilter) => string[]>()({ page: 'bible.citations.openIds' }),
  'citations:count': channel<() => number>()({ page: 'bible.citations.count' }),
  'citations:acceptSpan': channel<(choice: CodePointSpan & { rowId: string }) => SpanAcceptance>()({
    page: 'bible.citations.acceptSpan',
  }),
  'citations:acceptSpans': channel<(choice: { rowId: string; spans: CodePointSpan[] }) => SpanAcceptance>()({
    page: 'bible.citations.acceptSpans',
  }),
  'citations:markReviewed': channel<(claims?: { ids?: string[] }) => number>()({ page: null }),
  'citations:disposition': channel<(ruling: { ids: string[]; verdict: string }) => DispositionOutcome>()({
    page: 'bible.citations.disposition',
  }),
  'citations:rescan': channel<() => RescanOutcome>()({ page: 'bible.citations.rescan' }),
  'citations:rescanPreview': channel<() => RescanPreview>()({ page: 'bible.citations.rescanPreview' }),

  'bible:evidenceContext': channel<(evidenceId: string) => EvidenceContext>()(),
  'bible:factIngestProvenance':
    channel<(factIds?: string[]) => { runs: IngestionRun[]; byFactId: Record<string, FactIngestProvenance> }>()(),
};

/** What the citation review can do: choose among passages that exist, judge, and have another model read again. */
export const CITATION_REVIEW_CHANNELS = Object.keys(CITATION_CHANNELS).filter((name) => name.startsWith('citations:'));
