import { byName } from '../../../../shared/common/collator';
import { decodeList } from '../../../../shared/common/storedValues';
import { LOCATION_FIELDS } from '../../../../shared/facts/bibleFields';
import {
  type KnowledgeLocation,
  LOCATION_TYPES,
  type LocationType,
  type SubLocation,
} from '../../../../shared/types/records';
import { schema } from '../../database';
import { cataloguedFields, coerceList, type Field, type Given, LENIENT, recordStore } from './recordStore';

const subLocationOf = (entry: unknown): SubLocation => {
  const { name, description } = Object(entry) as Partial<SubLocation>;
  return { name: LENIENT.text(name), description: LENIENT.text(description) };
};

const subLocations: Field = { write: coerceList, read: (stored) => decodeList(stored).map(subLocationOf) };

const locationType: Field = {
  write: (given) => LENIENT.text(given) || 'primary',
  // A word of somebody else's stays stored.
  read: (stored) => (LOCATION_TYPES.includes(stored as LocationType) ? stored : 'primary'),
};

const store = recordStore<KnowledgeLocation>({
  table: schema.locationProfiles,
  fields: { ...cataloguedFields(LOCATION_FIELDS, LENIENT), locationType, subLocations },
});

export const {
  get: getLocationProfile,
  list: listLocationProfiles,
  upsert: upsertLocationProfile,
  remove: deleteLocationProfile,
} = store;

/** A location has each of its rooms once; an edit leaves them in the order of their names. */
function arranged(rooms: unknown[]): SubLocation[] {
  const distinct = new Map(rooms.map(subLocationOf).map((room) => [room.name, room]));
  return [...distinct.values()].sort(byName);
}

export const updateLocationProfile = (name: string, given: Given<KnowledgeLocation>) =>
  store.update(name, {
    ...given,
    subLocations: Array.isArray(given.subLocations) ? arranged(given.subLocations) : undefined,
  });
