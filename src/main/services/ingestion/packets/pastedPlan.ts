import type { StoredChunk } from '../../../../shared/types/ingestion/chunk';
import { listPastedIds } from '../../../db/queries/ingestion/ingestionChunks';
import { type ExtractionPlan, planPassages } from '../reading/readingPlan';

/** What an AI of the author's own has still to be asked about a text. */

/** Stands in place of a prior key: what she pastes counts whatever the bible holds. */
export const PASTED = 'pasted';

/** What this model has answered about a text, and what anybody was answered about the same words in an earlier draft. */
export const planPasted = (passages: readonly StoredChunk[], model: string): ExtractionPlan =>
  planPassages(
    passages.map((passage) => ({
      ...passage,
      // All of a text is in its packets, also what no service would be asked about, or had no answer to.
      triageWorth: 'high' as const,
      extractedPriorKey: '',
    })),
    { priorKey: PASTED, readerModels: [model] },
  );

/** The passages about which nothing is left to ask this model. */
export function listAnswered(passages: readonly StoredChunk[], model: string): Set<string> {
  const openIds = new Set(planPasted(passages, model).toAsk.map(({ id }) => id));
  // Older versions kept no answer, and only noted who had given one.
  const pastedIds = listPastedIds(passages, model);
  return new Set(passages.flatMap(({ id }) => (pastedIds.has(id) || !openIds.has(id) ? id : [])));
}
