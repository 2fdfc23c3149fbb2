import { asText } from '../../../../shared/common/unknownValues';
import type { CataloguedKind } from '../../../../shared/facts/bibleFields';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { DeclinedCandidate, ProposedConflict, VariantRouting } from '../../../../shared/types/ingestion/promotion';
import type { SubjectRow } from '../../../db/queries/facts/subjectRows';
import type { GraphClient } from '../../graph/GraphClient';

export interface PromotedSubject {
  subjectKind: CataloguedKind;
  subjectRef: string;
  /** What facts may be recorded for. It holds the values that were withheld from the record too, so that they are seen. */
  values: Record<string, string>;
  /** The record as it read, where there was one. */
  rowBefore?: SubjectRow;
  routed?: VariantRouting;
  proposed?: ProposedConflict[];
}

export interface PromotionDecline extends Omit<DeclinedCandidate, 'id' | 'candidateType'> {
  declined: true;
}

/**
 * Writes the record of one candidate, as a step of that candidate's act. Answers nothing for a record that carries no
 * facts, and throws for a candidate that it can't work with.
 */
export type Adapter = (
  graph: GraphClient,
  candidate: IngestionCandidate,
) => PromotedSubject | PromotionDecline | undefined;

/** What an adapter answers when it has written nothing, and why. */
export const decline = (
  subjectKind: CataloguedKind,
  label: string,
  reason: string,
  detail?: string,
): PromotionDecline => ({
  declined: true,
  subjectKind,
  label,
  reason,
  detail,
});

export function requireCandidateName({ candidateType, payload, title }: IngestionCandidate, word = 'name'): string {
  const name = asText(payload.name) || title;
  if (!name) throw new Error(`${candidateType} candidate has no ${word} (payload.name and title both empty)`);
  return name;
}
