import { getTableColumns, inArray, sql } from 'drizzle-orm';
import { getDatabase, type SeriesDatabase } from '../../database';
import { perConnection } from '../../perConnection';
import { placeSources } from '../../tables/untyped';
import { idsIn } from '../common/idLists';

/** The solver's account of each position, kept so that the search finds a place by the one it was solved from. */

const { updatedAt, ...columns } = getTableColumns(placeSources);

export type PlaceSource = Omit<typeof placeSources.$inferSelect, 'updatedAt'>;

export const listPlaceSources = (): PlaceSource[] => getDatabase().select(columns).from(placeSources).all();

const put = perConnection((series: SeriesDatabase) => {
  const parameter = (name: keyof PlaceSource) => sql`${sql.placeholder(name)}`;
  const set = {
    sentence: parameter('sentence'),
    anchorName: parameter('anchorName'),
    hops: parameter('hops'),
    kind: parameter('kind'),
  };
  return series
    .insert(placeSources)
    .values({ placeName: parameter('placeName'), ...set })
    .onConflictDoUpdate({ target: placeSources.placeName, set: { ...set, updatedAt: sql`datetime('now')` } })
    .prepare();
});

export const upsertPlaceSource = (source: PlaceSource): void => void put(getDatabase()).run(source);

export function deletePlaceSources(placeNames: readonly string[]): void {
  getDatabase()
    .delete(placeSources)
    .where(inArray(placeSources.placeName, idsIn(placeNames)))
    .run();
}
