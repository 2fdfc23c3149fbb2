import { and, eq, inArray } from 'drizzle-orm';
import type { VariantReason } from '../../../../../shared/types/records/variants';
import { getDatabase, schema } from '../../../database';

const { entityVariantReasons: reasons } = schema;

/** Keeps the author's sentence as it was written. It belongs to the version, whatever it is linked to. */
export function setVariantReason(axis: string, ref: string, reason: string, recordedBy: string): void {
  const values = { reason, recordedBy, updatedAt: new Date().toISOString() };
  getDatabase()
    .insert(reasons)
    .values({ kind: axis, ref, ...values })
    .onConflictDoUpdate({ target: [reasons.kind, reasons.ref], set: values })
    .run();
}

export function getVariantReasons(axis: string, refs: readonly string[]): Map<string, VariantReason> {
  if (refs.length === 0) return new Map();
  const rows = getDatabase()
    .select()
    .from(reasons)
    .where(and(eq(reasons.kind, axis), inArray(reasons.ref, [...refs])))
    .all();
  return new Map(rows.map(({ ref, reason, recordedBy, updatedAt }) => [ref, { reason, recordedBy, updatedAt }]));
}

export const getVariantReason = (axis: string, ref: string): VariantReason | null =>
  getVariantReasons(axis, [ref]).get(ref) ?? null;

export function deleteVariantReason(axis: string, ref: string): void {
  getDatabase()
    .delete(reasons)
    .where(and(eq(reasons.kind, axis), eq(reasons.ref, ref)))
    .run();
}
