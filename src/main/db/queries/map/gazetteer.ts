/*
 * Fills and searches the registry's list of real place names, each entry belonging to one source.
 * Names are normalised when stored and again when looked up, and only equal normalised forms
 * match, so both sides must use the same function. Adding entries also refreshes the count kept on
 * the source record.
 */
import { count, desc, eq, type SQL, sql } from 'drizzle-orm';
import { normaliseGazetteerClass, normaliseGazetteerName } from '../../../../shared/map/places/gazetteer';
import type { GazetteerEntryInput, GazetteerLookup } from '../../../../shared/types/map/gazetteer';
import { getRegistry, getTypedRegistry, inRegistryTransaction } from '../../registry';
import { gazetteerEntries as entries, attributedSources as sources } from '../../tables/registry';
import { rowToAttributedSource } from './attributedSources';

/** Real place names, which suggest where a name of the story might be. Nothing here reaches the author's map. */

const countWhere = (where?: SQL): number =>
  getTypedRegistry().select({ rows: count() }).from(entries).where(where).get()?.rows ?? 0;

export const countGazetteerEntries = (sourceId: string): number => countWhere(eq(entries.sourceId, sourceId));
export const countAllGazetteerEntries = (): number => countWhere();

/** Plain SQL: a list has thousands of entries. */
const ADD_ENTRY = `INSERT INTO gazetteer_entries
  (source_id, ext_id, name, name_norm, class_raw, class_norm, country, region, lat, lon, pop_max)
  VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`;

/**
 * The count is taken again from the table inside the same transaction, not raised by the number
 * added, so it is also right after a replacement has deleted the old rows.
 */
export function addGazetteerEntries(sourceId: string, newEntries: readonly GazetteerEntryInput[]): void {
  const insert = getRegistry().prepare(ADD_ENTRY);
  inRegistryTransaction(() => {
    for (const { extId, name, classRaw = '', country = '', region = '', lat, lon, popMax = null } of newEntries) {
      const [nameNorm, classNorm] = [normaliseGazetteerName(name), normaliseGazetteerClass(classRaw)];
      insert.run(sourceId, extId, name, nameNorm, classRaw, classNorm, country, region, lat, lon, popMax);
    }
    getTypedRegistry()
      .update(sources)
      .set({ entryCount: countGazetteerEntries(sourceId), updatedAt: sql`datetime('now')` })
      .where(eq(sources.id, sourceId))
      .run();
  });
}

/**
 * Deleting and adding share one outer transaction, so that a failed insert does not leave the
 * source without its old entries. An empty list clears the source and sets its count to 0.
 */
export const replaceGazetteerEntries = (sourceId: string, newEntries: readonly GazetteerEntryInput[]) =>
  inRegistryTransaction(() => {
    const removed = getTypedRegistry().delete(entries).where(eq(entries.sourceId, sourceId)).run().changes;
    addGazetteerEntries(sourceId, newEntries);
    return { sourceId, written: newEntries.length, removed };
  });

/**
 * Larger places come first. An unknown population counts as -1, so it sorts after a recorded 0;
 * name and then extId settle ties.
 */
const listHits = (nameNorm: string): GazetteerLookup['hits'] =>
  getTypedRegistry()
    .select({ entry: entries, source: sources })
    .from(entries)
    .innerJoin(sources, eq(sources.id, entries.sourceId))
    .where(eq(entries.nameNorm, nameNorm))
    .orderBy(desc(sql`coalesce(${entries.popMax}, -1)`), entries.name, entries.extId)
    .all()
    .map(({ entry, source }) => ({ entry, source: rowToAttributedSource(source) }));

/**
 * A query that normalises to nothing gets no hits, without asking the database. The verdict is
 * picked by the number of hits: 0 gives 'none', 1 gives 'one', and from 2 on the index falls
 * outside the pair, giving 'ambiguous'.
 */
export function lookupGazetteerName(query: string): GazetteerLookup {
  const queryNorm = normaliseGazetteerName(query);
  const hits = queryNorm === '' ? [] : listHits(queryNorm);
  return { query, queryNorm, verdict: (['none', 'one'] as const)[hits.length] ?? 'ambiguous', hits };
}
