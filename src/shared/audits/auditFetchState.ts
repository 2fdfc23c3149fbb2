import type { AuditSection } from '../map/worklists/mapAudit';

/** A request for an audit. "No answer yet" and "it failed" are told apart, so that a failure never reads as a wait. */
export type AuditFetchState<Audit> =
  { status: 'loading' } | { status: 'ready'; audit: Audit } | { status: 'failed'; message: string };

export const AUDIT_LOADING: AuditFetchState<never> = { status: 'loading' };

/** What the traversal audit says in place of its findings; null once it has them. */
export function auditStateNote(state: AuditFetchState<unknown>): string | null {
  if (state.status === 'ready') return null;
  if (state.status === 'loading') return 'Checking who can walk where…';
  return `Could not check who can walk where — ${state.message.replace(/\.$/, '')}. Retry below.`;
}

/** The number on the audit tab. It is `incomplete` when a section could not be checked. */
export function auditBadge(sections: readonly Pick<AuditSection, 'findings' | 'state'>[]): {
  count: number;
  incomplete: boolean;
} {
  return {
    count: sections.reduce((sum, { findings, state }) => sum + (state === 'ready' ? (findings ?? 0) : 0), 0),
    incomplete: sections.some(({ state }) => state === 'failed'),
  };
}
