import { randomUUID } from 'node:crypto';
import { and, desc, eq } from 'drizzle-orm';
import type {
  AuditFindingKind,
  DismissalRequest,
  FindingDismissal,
} from '../../../../shared/types/audits/findingDismissal';
import { getDatabase, schema } from '../../database';
import { countRows } from '../common/countRows';

const { findingDismissals: dismissals } = schema;
const isOf = (kind: AuditFindingKind) => eq(dismissals.findingKind, kind);

/** Dismissing a finding again changes only the reason. */
export function dismissFinding(ruling: DismissalRequest & { dismissedBy: string }): void {
  const { findingKind, findingId, subjectKind, subjectRef, reason = '', dismissedBy } = ruling;
  getDatabase()
    .insert(dismissals)
    .values({ id: `fdism:${randomUUID()}`, findingKind, findingId, subjectKind, subjectRef, reason, dismissedBy })
    .onConflictDoUpdate({ target: [dismissals.findingKind, dismissals.findingId], set: { reason } })
    .run();
}

export const restoreFinding = (kind: AuditFindingKind, findingId: string): { removed: number } => ({
  removed: getDatabase()
    .delete(dismissals)
    .where(and(isOf(kind), eq(dismissals.findingId, findingId)))
    .run().changes,
});

/** Newest first. */
export const listDismissedFindings = (findingKind: AuditFindingKind): FindingDismissal[] =>
  getDatabase()
    .select()
    .from(dismissals)
    .where(isOf(findingKind))
    .orderBy(desc(dismissals.createdAt), dismissals.findingId)
    .all()
    .map(({ findingId, reason, dismissedBy, createdAt }) => ({
      id: `${findingKind}|${findingId}`,
      findingKind,
      findingId,
      reason,
      dismissedBy,
      createdAt,
    }));

export const dismissedFindingSet = (kind: AuditFindingKind): Set<string> =>
  new Set(listDismissedFindings(kind).map(({ findingId }) => findingId));

export const countDismissedFindings = (kind: AuditFindingKind): number => countRows(dismissals, isOf(kind));
export const countAllDismissedFindings = (): number => countRows(dismissals);
