import { notInArray } from 'drizzle-orm';
import { byName } from '../../../../shared/common/collator';
import { decodeList } from '../../../../shared/common/storedValues';
import { LOCATION_FIELDS } from '../../../../shared/facts/bibleFields';
import {
  type KnowledgeLocation,
  LOCATION_TYPES,
  type LocationType,
  type SubLocation,
} from '../../../../shared/types/records/records';
import { getDatabase, schema } from '../../database';
import {
  cataloguedFields,
  coerceList,
  type Field,
  type Given,
  hasSameEntries,
  LENIENT,
  recordStore,
  type UpdateOptions,
} from './recordStore';

const subLocationOf = (entry: unknown): SubLocation => {
  // A model may list bare names.
  const { name, description } = (typeof entry === 'string' ? { name: entry } : Object(entry)) as Partial<SubLocation>;
  return { name: LENIENT.text(name), description: LENIENT.text(description) };
};

const subLocations: Field = {
  write: (given) => coerceList(Array.isArray(given) ? given.map(subLocationOf) : given),
  read: (stored) => decodeList(stored).map(subLocationOf),
};

const locationType: Field = {
  write: (given) => LENIENT.text(given) || 'primary',
  // A word of somebody else's stays stored.
  read: (stored) => (LOCATION_TYPES.includes(stored as LocationType) ? stored : 'primary'),
};

const store = recordStore<KnowledgeLocation>()({
  table: schema.locationProfiles,
  fields: { ...cataloguedFields(LOCATION_FIELDS, LENIENT), locationType, subLocations },
});

export const {
  get: getLocationProfile,
  list: listLocationProfiles,
  upsert: upsertLocationProfile,
  remove: deleteLocationProfile,
} = store;

/** Stores every type that isn't known as it is read. */
export function storeKnownLocationTypes(): void {
  const { locationProfiles } = schema;
  getDatabase()
    .update(locationProfiles)
    .set({ locationType: 'primary', updatedAt: new Date().toISOString() })
    .where(notInArray(locationProfiles.locationType, [...LOCATION_TYPES]))
    .run();
}

/** A location as it is shown: its rooms in the order of their names. */
export const withRoomsInOrder = (location: KnowledgeLocation): KnowledgeLocation => ({
  ...location,
  subLocations: location.subLocations.toSorted(byName),
});

/**
 * What an edit makes of the rooms; nothing when they are the stored ones. Of two with one name the later counts, unless
 * the location has several of that name already.
 */
function editedRooms(name: string, entries: unknown[]): SubLocation[] | undefined {
  const [rooms, storedRooms] = [entries.map(subLocationOf), store.get(name)?.subLocations ?? []];
  if (hasSameEntries(rooms, storedRooms)) return undefined;
  const namesakesIn = (list: SubLocation[], room: SubLocation) => list.filter((other) => other.name === room.name);
  return rooms
    .filter((room) => namesakesIn(storedRooms, room).length > 1 || namesakesIn(rooms, room).at(-1) === room)
    .sort(byName);
}

export function updateLocationProfile(name: string, changes: Given<KnowledgeLocation>, options: UpdateOptions = {}) {
  const rooms = Array.isArray(changes.subLocations) ? changes.subLocations : undefined;
  return store.update(name, {
    ...changes,
    subLocations: !rooms || options.listsAsGiven ? rooms : editedRooms(name, rooms),
  });
}
