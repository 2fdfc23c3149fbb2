import { getTableColumns } from 'drizzle-orm';
import { getDatabase, schema } from '../../database';

/** The places as the maps know them, by name; not every one of them is a location of the bible. */

const { mapPlaces, placeRelations } = schema;

export const listPlaces = () =>
  getDatabase()
    .select({ name: mapPlaces.name, placeKind: mapPlaces.placeKind })
    .from(mapPlaces)
    .orderBy(mapPlaces.name)
    .all();

const { createdAt, ...relation } = getTableColumns(placeRelations);

/** What the story says of one place as seen from another. */
export const listRelations = () => getDatabase().select(relation).from(placeRelations).all();
