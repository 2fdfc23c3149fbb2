import type { DraftFinding } from '../../types/audits/audit';

/** Which material a finding comes from. What can't be traced is unknown, and never taken for older material. */

export interface ScopeIndex {
  documentId: string | null;
  /** By `subjectKey`. "Traced" is to any document, the draft included. */
  subjectFromDraft: ReadonlySet<string>;
  subjectTraced: ReadonlySet<string>;
  eventFromDraft: ReadonlySet<string>;
  eventTraced: ReadonlySet<string>;
}

export type Scoped = Pick<DraftFinding, 'scope' | 'scopeReason'>;

export const subjectKey = (kind: string, ref: string): string => `${kind}::${ref.toLowerCase()}`;

const fromDraft = (scopeReason: string): Scoped => ({ scope: 'from-this-draft', scopeReason });
const preExisting = (scopeReason: string): Scoped => ({ scope: 'pre-existing', scopeReason });
export const untraced = (scopeReason: string): Scoped => ({ scope: 'unknown', scopeReason });

export function scopeForSubject(index: ScopeIndex, kind: string, ref: string): Scoped {
  const key = subjectKey(kind, ref);
  if (index.subjectFromDraft.has(key)) return fromDraft('This run’s document is cited as a source for this subject.');
  if (index.subjectTraced.has(key)) return preExisting('Every citation for this subject points at other sources.');
  return untraced('No citation traces this subject to any document, so we cannot say which material produced it.');
}

export function scopeForEvent(index: ScopeIndex, eventId: string | undefined): Scoped {
  if (!eventId) return untraced('This finding names no scene to trace.');
  if (index.eventFromDraft.has(eventId)) return fromDraft('The scene comes from a passage of this run’s document.');
  if (index.eventTraced.has(eventId)) return preExisting('The scene comes from a passage of another document.');
  return untraced(
    'The scene traces to no document — it was authored by hand, or the passage it came from has no source recorded.',
  );
}
