import type { BibleSubjectKind } from '../../../../shared/types/facts/bible';
import type { CandidateType, FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import { listFactsForSubject } from '../../../db/queries/facts/bibleFacts';
import { setDocumentNonCanonical } from '../../../db/queries/facts/documents';
import { openRun } from '../../../db/queries/ingestion/ingestionRuns';
import { dispositionForHand } from '../../../services/ingestion/ingestDisposition';
import { chunkHolding, seedCandidate, seedDocument } from '../kit';

/** Short texts that have been read, for the checks that begin at the approved candidate. */

export interface Source {
  documentId: string;
  /** Adds an approved candidate of the text's first chunk, and answers its id. */
  propose(type: CandidateType, name: string, values?: object, ...fields: FieldProvenanceEntry[]): string;
}

/** With a hand it was read by a run of that hand; without, the document's flag alone says what it is worth. */
export function seedSource(
  title: string,
  text: string,
  { hand, nonCanonical }: { hand?: string; nonCanonical?: boolean } = {},
): Source {
  const documentId = seedDocument(title, text);
  const sourceChunkId = chunkHolding(documentId, '');
  if (nonCanonical) setDocumentNonCanonical(documentId, true);
  const runId =
    hand &&
    openRun({
      id: `run of ${title}`,
      kind: 'ingest',
      hand,
      disposition: dispositionForHand(hand),
      provider: 'anthropic',
    });
  return {
    documentId,
    propose: (type, name, values, ...fieldProvenance) =>
      seedCandidate(type, name, { name, ...values }, { documentId, sourceChunkId, runId, fieldProvenance }),
  };
}

export const factOf = (kind: BibleSubjectKind, ref: string, field: string) =>
  listFactsForSubject(kind, ref).find((fact) => fact.field === field);
