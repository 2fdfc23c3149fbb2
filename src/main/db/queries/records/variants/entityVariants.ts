import { and, eq, or, sql } from 'drizzle-orm';
import { otherOf } from '../../../../../shared/records/variantGroups';
import type { VariantLink, VariantRuling } from '../../../../../shared/types/records/variants';
import { getDatabase, type SeriesDatabase, schema } from '../../../database';
import { perConnection } from '../../../perConnection';
import { countRows } from '../../common/countRows';

export { closeGroups as groupVariants } from '../../../../../shared/records/variantGroups';

/**
 * Which records are versions of one subject, and what the author ruled about pairs that might be. Every read and write
 * names its axis, since names of different axes may coincide, and every pair comes with the smaller name first.
 */
const { entityVariantRulings: rulings, entityVariants: links } = schema;

const isPair = (table: typeof links | typeof rulings, axis: string, refA: string, refB: string) =>
  and(eq(table.kind, axis), eq(table.refA, refA), eq(table.refB, refB));

export function upsertVariantLink(axis: string, refA: string, refB: string, linkedBy: string): void {
  const stamp = { updatedAt: new Date().toISOString() };
  getDatabase()
    .insert(links)
    .values({ kind: axis, refA, refB, linkedBy, ...stamp })
    .onConflictDoUpdate({ target: [links.kind, links.refA, links.refB], set: stamp })
    .run();
}

export function deleteVariantLink(axis: string, refA: string, refB: string): void {
  getDatabase()
    .delete(links)
    .where(isPair(links, axis, refA, refB))
    .run();
}

export const listVariantLinks = (axis: string): VariantLink[] =>
  getDatabase()
    .select({ refA: links.refA, refB: links.refB, linkedBy: links.linkedBy })
    .from(links)
    .where(eq(links.kind, axis))
    .orderBy(links.refA, links.refB)
    .all();

const linksOfName = perConnection((series: SeriesDatabase) => {
  const ref = sql.placeholder('ref');
  return series
    .select({ refA: links.refA, refB: links.refB })
    .from(links)
    .where(and(eq(links.kind, sql.placeholder('axis')), or(eq(links.refA, ref), eq(links.refB, ref))))
    .prepare();
});

/** The names linked to this one directly; those that are linked through them are not among them. */
export const listVariantLinksFor = (axis: string, ref: string): string[] =>
  linksOfName(getDatabase())
    .all({ axis, ref })
    .map((pair) => otherOf(pair, ref));

export const countVariantLinks = (axis: string): number => countRows(links, eq(links.kind, axis));

export function upsertVariantRuling(
  axis: string,
  refA: string,
  refB: string,
  ruling: string,
  reason: string,
  ruledBy: string,
): void {
  const values = { ruling, reason, ruledBy, updatedAt: new Date().toISOString() };
  getDatabase()
    .insert(rulings)
    .values({ kind: axis, refA, refB, ...values })
    .onConflictDoUpdate({ target: [rulings.kind, rulings.refA, rulings.refB], set: values })
    .run();
}

export function deleteVariantRuling(axis: string, refA: string, refB: string): void {
  getDatabase()
    .delete(rulings)
    .where(isPair(rulings, axis, refA, refB))
    .run();
}

export const listVariantRulings = (axis: string): VariantRuling[] => {
  const { refA, refB, ruling, reason, ruledBy, updatedAt } = rulings;
  return getDatabase()
    .select({ refA, refB, ruling, reason, ruledBy, updatedAt })
    .from(rulings)
    .where(eq(rulings.kind, axis))
    .orderBy(refA, refB)
    .all();
};

export const countVariantRulings = (axis: string): number => countRows(rulings, eq(rulings.kind, axis));
