import { isCitation } from '../../../shared/facts/evidence';
import type { FactIngestProvenance } from '../../../shared/types/ingestion/ingestionRun';
import { type EvidenceSource, listEvidenceSources } from '../../db/queries/facts/factEvidence';
import { listRuns } from '../../db/queries/ingestion/ingestionRuns';

/**
 * Traces each fact to the readings that made it, through the candidates that brought its passages. Where that leads
 * nowhere, the readings of its texts are offered instead, and marked as the weaker answer that they are.
 */
export function resolveFactIngestProvenanceBatch(factIds: readonly string[]): Map<string, FactIngestProvenance> {
  const runs = factIds.length > 0 ? listRuns() : [];
  // A later one may have found nothing left to read.
  const readings = runs.filter(({ chunksSubmitted }) => chunksSubmitted !== 0);
  const sources = new Map<string, EvidenceSource[]>(factIds.map((id) => [id, []]));
  for (const source of listEvidenceSources(factIds)) sources.get(source.factId)?.push(source);

  return new Map(
    [...sources].map(([factId, passages]) => {
      // Beside a citation, what states nothing may have come from another fact.
      const citations = passages.filter(({ locator }) => isCitation(locator));
      const evidence = citations.length > 0 ? citations : passages;
      const runIds = new Set(evidence.map((source) => source.runId));
      const tracedRuns = runs.filter((run) => runIds.has(run.id));
      const documentIds = new Set(evidence.map((source) => source.documentId));
      const ofDocuments =
        tracedRuns.length > 0 ? [] : readings.filter((run) => run.documentId && documentIds.has(run.documentId));
      return [
        factId,
        {
          factId,
          resolution: tracedRuns.length === 0 ? 'unknown' : tracedRuns.length === 1 ? 'run' : 'multiple',
          runs: tracedRuns.length > 0 ? tracedRuns : ofDocuments,
          documentLevelFallback: ofDocuments.length > 0,
          unresolvedEvidence: evidence.filter((source) => !source.runId).length,
          totalEvidence: evidence.length,
        },
      ];
    }),
  );
}

export const resolveFactIngestProvenance = (factId: string): FactIngestProvenance =>
  resolveFactIngestProvenanceBatch([factId]).get(factId) as FactIngestProvenance;
