import type { CandidateType, ExtractedItem, FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';

/** What a scripted extractor claims to have found. */

type Entry = FieldProvenanceEntry;

export const item = (
  candidateType: CandidateType,
  title: string,
  payload: Record<string, unknown>,
  fields: Entry[] = [],
  more: Partial<ExtractedItem> = {},
): ExtractedItem => ({
  candidateType,
  title,
  payload,
  fields,
  qualityGrade: 'high',
  relevanceGrade: 'high',
  rationale: 'stub extraction',
  ...more,
});

/** How one field is known. */
export const fp = (
  field: string,
  origin: Entry['origin'],
  confidence: Entry['confidence'],
  extra: Pick<Entry, 'quote' | 'reasoning' | 'sourceChunkId'> = {},
): Entry => ({ field, origin, confidence, ...extra });

export const revealed = (field: string, quote: string, sourceChunkId?: string): Entry =>
  fp(field, 'revealed', 'high', { quote, ...(sourceChunkId && { sourceChunkId }) });

export const inferred = (field: string, reasoning = `The text supports ${field}.`): Entry =>
  fp(field, 'inferred', 'medium', { reasoning });

/** The explicit entries, then an inference for every other key but the name: lists and unknown keys too. */
export function inferAll(payload: Record<string, unknown>, explicit: Entry[] = []): Entry[] {
  const covered = new Set(['name', ...explicit.map(({ field }) => field)]);
  const others = Object.keys(payload).filter((key) => !covered.has(key));
  return [...explicit, ...others.map((key) => inferred(key))];
}
