import { randomUUID } from 'node:crypto';
import { and, desc, eq, getTableColumns } from 'drizzle-orm';
import { norm } from '../../../../shared/map/movement/presenceLadder';
import type { RefDismissal } from '../../../../shared/types/map/places';
import { getDatabase, schema } from '../../database';
import { countRows } from '../common/countRows';

/** Words that the author hid from the list of those that still want a place. */

const { refDismissals } = schema;
const { id, ...columns } = getTableColumns(refDismissals);

const isOf = (subjectKind: string) => eq(refDismissals.subjectKind, subjectKind);

export function dismissRef(subjectKind: string, ref: string, reason: string, dismissedBy: string): void {
  getDatabase()
    .insert(refDismissals)
    .values({ id: `dism:${randomUUID()}`, subjectKind, ref, reason, dismissedBy })
    .onConflictDoUpdate({ target: [refDismissals.subjectKind, refDismissals.ref], set: { reason } })
    .run();
}

export const restoreRef = (subjectKind: string, ref: string): { removed: number } => ({
  removed: getDatabase()
    .delete(refDismissals)
    .where(and(isOf(subjectKind), eq(refDismissals.ref, ref)))
    .run().changes,
});

export const listDismissedRefs = (subjectKind: string): RefDismissal[] =>
  getDatabase()
    .select(columns)
    .from(refDismissals)
    .where(isOf(subjectKind))
    .orderBy(desc(refDismissals.createdAt), refDismissals.ref)
    .all();

/** A dismissal hides its words in every case of spelling. */
export const dismissedRefSet = (subjectKind: string): Set<string> =>
  new Set(listDismissedRefs(subjectKind).map(({ ref }) => norm(ref)));

export const countDismissedRefs = (subjectKind: string): number => countRows(refDismissals, isOf(subjectKind));
