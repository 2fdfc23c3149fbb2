import { getRawDatabase } from '../../../../db/database';
import { seedCandidate } from '../../kit';

export const DOCUMENT = 'doc-prov-1';
const SUBJECT = 'Ines';

/** The ids sort as the runs are opened, so their numbers hold when two start within one millisecond. */
export const RUN_A = 'run-aaaa-1111';
export const RUN_UNANSWERED = 'run-asked-30-31';
export const RUN_B = 'run-bbbb-2222';
export const RUN_C = 'run-cccc-3333';

export function storeDocument(): void {
  const content = `${SUBJECT} keeps the lighthouse.`;
  getRawDatabase()
    .prepare(
      `INSERT INTO documents (id, title, kind, content, content_hash, byte_size, codepoint_length)
       VALUES (?, 'notes', 'file', ?, 'hash-prov', ?, ?)`,
    )
    .run(DOCUMENT, content, content.length, content.length);
}

/** Without a run it is a candidate from before they were stamped. */
export const candidateOf = (runId?: string): string =>
  seedCandidate('character', SUBJECT, { name: SUBJECT }, { documentId: DOCUMENT, runId });

/** A fact with one citation for each entry: the candidate that brought it, or none. */
export function storeFact(id: string, field: string, candidateIds: (string | null)[]): void {
  getRawDatabase()
    .prepare(
      `INSERT INTO bible_facts (id, subject_kind, subject_ref, field, asserted_value, origin)
       VALUES (?, 'character', ?, ?, 'x', 'revealed')`,
    )
    .run(id, SUBJECT, field);
  const cite = getRawDatabase().prepare(
    `INSERT INTO bible_fact_evidence (id, fact_id, document_id, candidate_id, quote, locator)
     VALUES (?, ?, ?, ?, 'q', 'exact')`,
  );
  for (const [index, candidateId] of candidateIds.entries()) cite.run(`e-${id}-${index}`, id, DOCUMENT, candidateId);
}
