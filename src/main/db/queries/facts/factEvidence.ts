import { eq, inArray } from 'drizzle-orm';
import type { FactEvidence } from '../../../../shared/types/facts/facts';
import { getDatabase, schema } from '../../database';
import { idsIn } from '../common/idLists';

const { bibleFactEvidence, ingestionCandidates } = schema;

export const getFactEvidence = (id: string): FactEvidence | null =>
  getDatabase().select().from(bibleFactEvidence).where(eq(bibleFactEvidence.id, id)).get() ?? null;

/** Where a fact's passage came from; no run when no candidate brought it, or one from before runs were kept. */
export interface EvidenceSource {
  factId: string;
  documentId: string | null;
  runId: string | null;
}

export const listEvidenceSources = (factIds: readonly string[]): EvidenceSource[] =>
  getDatabase()
    .select({
      factId: bibleFactEvidence.factId,
      documentId: bibleFactEvidence.documentId,
      runId: ingestionCandidates.runId,
    })
    .from(bibleFactEvidence)
    .leftJoin(ingestionCandidates, eq(ingestionCandidates.id, bibleFactEvidence.candidateId))
    .where(inArray(bibleFactEvidence.factId, idsIn(factIds)))
    .all();
