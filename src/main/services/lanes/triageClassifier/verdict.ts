import { asRecord, isOneOf } from '../../../../shared/common/unknownValues';
import {
  BOOK_RELEVANCES,
  type BookRelevance,
  TRIAGE_TYPES,
  TRIAGE_WORTHS,
  type TriageType,
  type TriageWorth,
} from '../../../../shared/types/ingestion/ingestion';

export interface TriageVerdict {
  id: string;
  type: TriageType;
  worth: TriageWorth;
  bookRelevance: BookRelevance | 'unknown';
}

/**
 * Type and worth decide what is read and paid for, and have no honest fallback: without them there is no verdict.
 * Relevance has one.
 */
export function coerceTriageVerdict(id: string, raw: unknown): TriageVerdict | null {
  const { type, worth, book_relevance: relevance } = asRecord(raw);
  if (!type || !worth || !relevance) return null;
  // String() throws on an object that has a member named toString.
  const textOf = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value));
  const warn = (field: string, value: unknown, outcome: string) =>
    console.warn(`[triage] chunk ${id}: off-enum ${field} "${textOf(value)}" — ${outcome}`);
  const drop = (field: string, value: unknown) => {
    warn(field, value, 'verdict dropped, heuristic label kept');
    return null;
  };
  if (!isOneOf(TRIAGE_TYPES, type)) return drop('type', type);
  if (!isOneOf(TRIAGE_WORTHS, worth)) return drop('worth', worth);
  if (isOneOf(BOOK_RELEVANCES, relevance)) return { id, type, worth, bookRelevance: relevance };
  warn('book_relevance', relevance, "recorded as 'unknown'");
  return { id, type, worth, bookRelevance: 'unknown' };
}
