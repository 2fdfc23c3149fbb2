import { asText, isEmptyValue } from '../../../../shared/common/unknownValues';
import { BIBLE_FIELDS, type CataloguedKind, factFields, fieldNames } from '../../../../shared/facts/bibleFields';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { DeclinedCandidate, ProposedConflict, VariantRouting } from '../../../../shared/types/ingestion/promotion';
import { SUBJECT_ROWS, type SubjectRow } from '../../../db/queries/facts/subjectRows';
import type { GraphClient } from '../../graph/GraphClient';

export type Payload = IngestionCandidate['payload'];

export interface PromotedSubject {
  subjectKind: CataloguedKind;
  subjectRef: string;
  /** What facts may be recorded for. It holds the values that were withheld from the record too, so that they are seen. */
  values: Record<string, string>;
  /** The record as it read, where there was one. */
  before?: SubjectRow;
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

export const storedRowOf = (kind: CataloguedKind, ref: string): SubjectRow | undefined => SUBJECT_ROWS[kind]?.(ref);

export const presentFields = (payload: Payload, cols: readonly string[]): Payload =>
  Object.fromEntries(cols.flatMap((field) => (isEmptyValue(payload[field]) ? [] : [[field, payload[field]]])));

const columnsByKind = (of: (catalogue: (typeof BIBLE_FIELDS)[CataloguedKind]) => string[]) =>
  Object.fromEntries(Object.entries(BIBLE_FIELDS).map(([kind, catalogue]) => [kind, of(catalogue)])) as Record<
    CataloguedKind,
    string[]
  >;

/** What may be written, and what may carry a fact. A list never does: a fact is compared with a column of text. */
export const SET_COLS = columnsByKind((catalogue) => fieldNames(catalogue));
export const FACT_COLS = columnsByKind(factFields);

/** What an edge's own quotation proves. */
export const EDGE_FIELDS = { containment: 'status', relationship: 'relation', skill: 'level' } as const;

/** What makes an edge the one that it is. A model may file its quotation here, where no fact is kept. */
export const EDGE_KEYS: Record<keyof typeof EDGE_FIELDS, string[]> = {
  containment: ['child', 'parent'],
  relationship: ['from', 'to', 'type'],
  skill: ['character', 'skill'],
};

/** The field that a quotation filed under this one belongs to. */
export function quotedField(kind: CataloguedKind, field: string): string {
  const edge = kind as keyof typeof EDGE_FIELDS;
  return EDGE_KEYS[edge]?.includes(field) ? EDGE_FIELDS[edge] : field;
}

/** The values of a record's data that may carry facts. A blank one is written nowhere, and so replaces no fact. */
export const persistedStrings = (data: Payload, kind: CataloguedKind): Record<string, string> =>
  Object.fromEntries(
    FACT_COLS[kind].flatMap((field) => (asText(data[field]).trim() ? [[field, asText(data[field])]] : [])),
  );

export function requireCandidateName({ candidateType, payload, title }: IngestionCandidate, word = 'name'): string {
  const name = asText(payload.name) || title;
  if (!name) throw new Error(`${candidateType} candidate has no ${word} (payload.name and title both empty)`);
  return name;
}
