import { and, eq, inArray, ne, sql } from 'drizzle-orm';
import type { EvidenceLocator } from '../../../../shared/types/facts/bible';
import type { BibleFact, FactEvidence } from '../../../../shared/types/facts/facts';
import { getDatabase, getRawDatabase, type RawDatabase, schema } from '../../database';
import { perConnection } from '../../perConnection';
import { idsIn } from '../common/idLists';

const { bibleFactEvidence, bibleFacts, ingestionCandidates, supersededRecordEvidence } = schema;

export const getFactEvidence = (id: string): FactEvidence | null =>
  getDatabase().select().from(bibleFactEvidence).where(eq(bibleFactEvidence.id, id)).get() ?? null;

/** The candidates that a fact quotes, or quoted until another text said otherwise. */
export const listCitedCandidates = (): Set<string | null> =>
  new Set(
    [bibleFactEvidence, supersededRecordEvidence].flatMap((table) =>
      getDatabase()
        .selectDistinct({ id: table.candidateId })
        .from(table)
        .all()
        .map(({ id }) => id),
    ),
  );

export type FactField = Pick<BibleFact, 'subjectKind' | 'subjectRef' | 'field'>;

const fieldsQuoting = perConnection((raw: RawDatabase) =>
  raw.prepare<[string], FactField & { candidateId: string }>(
    `WITH given AS (SELECT value FROM json_each(?))
     SELECT candidate_id AS candidateId, subject_kind AS subjectKind, subject_ref AS subjectRef, field
     FROM bible_fact_evidence JOIN bible_facts AS fact ON fact.id = fact_id WHERE candidate_id IN given
     UNION SELECT candidate_id, subject_kind, subject_ref, field
     FROM superseded_record_evidence JOIN superseded_records AS record ON record.id = record_id
     WHERE candidate_id IN given`,
  ),
);

/** The fields for which candidates are quoted, or were until another text said otherwise. */
export const listFieldsQuoting = (candidateIds: readonly string[]): (FactField & { candidateId: string })[] =>
  fieldsQuoting(getRawDatabase()).all(JSON.stringify(candidateIds));

/** Where a fact's passage came from; no run when no candidate brought it, or one from before runs were kept. */
export interface EvidenceSource {
  factId: string;
  documentId: string | null;
  runId: string | null;
  locator: EvidenceLocator;
}

/** What was merged from several findings has no run of its own, but theirs. */
const runOfEvidence = sql<string | null>`coalesce(${ingestionCandidates.runId}, (
  SELECT member.run_id
  FROM json_each(iif(json_valid(${ingestionCandidates.payload}), ${ingestionCandidates.payload}, '{}'), '$.consolidated_from')
  JOIN ingestion_candidates member ON member.id = value ->> '$.candidateId'
  WHERE member.document_id = ${bibleFactEvidence.documentId}
  LIMIT 1
))`;

/** What the author typed came from no reading, also where a merge has put passages behind it. */
export const listEvidenceSources = (factIds: readonly string[]): EvidenceSource[] =>
  getDatabase()
    .select({
      factId: bibleFactEvidence.factId,
      documentId: bibleFactEvidence.documentId,
      runId: runOfEvidence,
      locator: bibleFactEvidence.locator,
    })
    .from(bibleFactEvidence)
    .innerJoin(bibleFacts, and(eq(bibleFacts.id, bibleFactEvidence.factId), ne(bibleFacts.origin, 'authored')))
    .leftJoin(ingestionCandidates, eq(ingestionCandidates.id, bibleFactEvidence.candidateId))
    .where(inArray(bibleFactEvidence.factId, idsIn(factIds)))
    .all();
