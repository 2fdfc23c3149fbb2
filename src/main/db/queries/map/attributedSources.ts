/*
 * Stores the credit and licence records of map data sources in the registry database. Each read
 * turns stored text and 0/1 numbers into typed values through one mapper, which the gazetteer
 * lookup also uses. A write sends the flag back as 0 or 1 and replaces a record that has the same
 * id.
 */
import { eq, sql } from 'drizzle-orm';
import type { AttributedSource, AttributedSourceInput, SourceRole } from '../../../../shared/types/map/gazetteer';
import { getTypedRegistry } from '../../registry';
import { attributedSources as sources } from '../../tables/registry';

/**
 * Stored text outside the known values does not fail: a role other than 'basemap' reads as
 * 'gazetteer', an origin other than 'imported' as 'bundled'.
 */
export const rowToAttributedSource = (row: typeof sources.$inferSelect): AttributedSource => ({
  ...row,
  role: row.role === 'basemap' ? 'basemap' : 'gazetteer',
  origin: row.origin === 'imported' ? 'imported' : 'bundled',
  attributionRequired: row.attributionRequired === 1,
});

/** Those that ship first, then by the bytes of their titles. */
export const listAttributedSources = (role?: SourceRole): AttributedSource[] =>
  getTypedRegistry()
    .select()
    .from(sources)
    .orderBy(eq(sources.origin, 'imported'), sources.title)
    .all()
    .map(rowToAttributedSource)
    .filter((source) => role === undefined || source.role === role);

export function getAttributedSource(id: string): AttributedSource | null {
  const row = getTypedRegistry().select().from(sources).where(eq(sources.id, id)).get();
  return row ? rowToAttributedSource(row) : null;
}

/** Writes the whole record. Its entries and their count stay. */
export function upsertAttributedSource(source: AttributedSourceInput): void {
  // The defaults also apply when the record exists, so a caller must pass every field it wants
  // kept: leaving out url blanks the stored one.
  const { id, title, role = 'gazetteer', origin = 'bundled', url = '', credit = '' } = source;
  const { licence = '', licenceSpdx = '', licenceUrl = '' } = source;
  const fields = {
    title,
    role,
    origin,
    url,
    credit,
    licence,
    licenceSpdx,
    licenceUrl,
    attributionRequired: source.attributionRequired ? 1 : 0,
    updatedAt: sql`datetime('now')`,
  };
  getTypedRegistry()
    .insert(sources)
    .values({ id, ...fields })
    .onConflictDoUpdate({ target: sources.id, set: fields })
    .run();
}

/** With its entries. */
export function deleteAttributedSource(id: string): void {
  getTypedRegistry().delete(sources).where(eq(sources.id, id)).run();
}
