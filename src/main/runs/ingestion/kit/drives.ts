import type { BookContext } from '../../../../shared/types/ai/ai';
import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { clearEvidenceCache } from '../../../services/ingestion/findings/quotedEvidence';
import { dispositionForHand, nonCanonicalForHand } from '../../../services/ingestion/ingestDisposition';
import { runPromotion } from '../../../services/ingestion/promotion';
import { type Extractor, runExtraction } from '../../../services/ingestion/reading/extraction';
import { recordedIngestRun } from '../../../services/ingestion/reading/funnel';
import { startTask } from '../../../services/tasks/taskRegistry';
import { withGraph } from '../../kit/graph';
import { withEmptySeries } from '../../kit/series';
import { worthyClassifier } from './engines';
import { approveAllPending } from './seeds';

/** The road from a text to the bible, driven as the application drives it. */

export const BOOK: BookContext = { title: 'The Salt Ledger', logline: 'A harbour town keeps its accounts.' };

/** Runs `job` on a new series in memory, with a graph that mirrors it. */
export const withSeriesAndGraph = <T>(job: (graph: GraphClient) => Promise<T>): Promise<T> =>
  withEmptySeries(() => {
    clearEvidenceCache();
    return withGraph(job);
  });

/** Extracts a seeded document, approves all that waits and promotes it. */
export async function readAndPromote(
  graph: GraphClient,
  documentId: string,
  extractor: Extractor,
): Promise<PromotionSummary> {
  await runExtraction(documentId, { extractor, book: BOOK });
  approveAllPending();
  return runPromotion(graph);
}

/** The same through the whole funnel, as a recorded run of a text by that hand. */
export async function runAs(
  graph: GraphClient,
  hand: 'author' | 'third_party' | 'ai' | 'variant',
  { title, text, extractor, force }: { title: string; text: string; extractor: Extractor; force?: boolean },
): Promise<PromotionSummary> {
  const { task, signal } = startTask({ kind: 'ingest', series: BOOK.title, title, cancellable: true });
  const materialKind = hand === 'ai' ? 'chapter_draft' : 'notes';
  await recordedIngestRun(
    { task, provider: 'ollama', hand, materialKind, disposition: dispositionForHand(hand) },
    { text, title, book: BOOK, materialKind, nonCanonical: nonCanonicalForHand(hand), force },
    { classifier: worthyClassifier(), extractor },
    { signal },
  );
  approveAllPending();
  return runPromotion(graph);
}
