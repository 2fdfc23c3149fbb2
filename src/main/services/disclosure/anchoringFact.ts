import { byCodeUnits } from '../../../shared/common/collator';
import { listFactsForSubject } from '../../db/queries/facts/bibleFacts';

export interface AnchoringFact {
  id: string;
  /** Its first citation that names a document. */
  documentId: string | null;
  citationAt: number | null;
}

/** The one fact on which all disclosures of a secret hang: what it says, else always the same of its others. */
export function anchoringFact(secretName: string): AnchoringFact | null {
  const facts = listFactsForSubject('secret', secretName).sort((a, b) => byCodeUnits(a.id, b.id));
  const fact = facts.find(({ field }) => field === 'content') ?? facts[0];
  if (!fact) return null;
  const citation = fact.evidence.find(({ documentId }) => documentId);
  return { id: fact.id, documentId: citation?.documentId ?? null, citationAt: citation?.charStart ?? null };
}
