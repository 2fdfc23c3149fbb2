import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { setStatusUnstamped } from '../../../db/queries/ingestion/candidates';
import { runPromotion } from '../../../services/ingestion/promotion';
import { rebuildGraphFromSqlite } from '../../../services/series/GraphRebuilder';
import { withGraph } from '../../kit/graph';
import { when } from '../../kit/realSeries';

/** What the runs that promote in an author's series share. */

/** Promotes all that is approved, with a graph that holds the series. */
export const promoteQueue = (): Promise<PromotionSummary & { charactersInGraph: number }> =>
  withGraph(async (graph) => {
    const { characters } = await rebuildGraphFromSqlite(graph);
    return { ...(await runPromotion(graph)), charactersInGraph: characters };
  });

/** Leaves some approved candidates out. Only inside a transaction: a run that is killed must not cost their approval. */
export async function promoteAllBut(parked: { id: string }[]): Promise<PromotionSummary> {
  setStatusUnstamped(idsOf(parked), 'pending');
  const summary = await promoteQueue();
  setStatusUnstamped(idsOf(parked), 'approved');
  return summary;
}

export const idsOf = (candidates: { id: string }[]): string[] => candidates.map(({ id }) => id);

export const promotedText = ({ promoted, skipped, errors, factsWritten }: PromotionSummary): string =>
  `${promoted} (skipped ${skipped}, errors ${errors.length}, facts ${factsWritten})`;

export const errorLines = (label: string, { errors }: PromotionSummary, atMost: number): string[] =>
  when(errors.length, `${label}: ${JSON.stringify(errors.slice(0, atMost), null, 2)}`);
