/*
 * Sets up locations and events through the database queries and reads places back by their exact
 * name. The readers list the places anew on each call, so a check sees the state of that moment. A
 * missing place makes placeNamed throw, and standingOf with it, while hasPlace answers false.
 */
import { blankLocation } from '../../../shared/records/blankRecords';
import type { MapPlace } from '../../../shared/types/map/map';
import type { KnowledgeLocation } from '../../../shared/types/records/records';
import { listPlaces } from '../../db/queries/map/mapPlaces';
import { upsertLocationProfile } from '../../db/queries/records/locationProfiles';
import { setParticipants, upsertEvent } from '../../db/queries/timeline/storyEvents';

/**
 * Given fields win over the blank record because they are spread last.
 */
export const addLocation = (name: string, fields: Partial<KnowledgeLocation> = {}): void =>
  upsertLocationProfile({ ...blankLocation(name), ...fields });

/** An event with the id `derived:e<seqIndex>`, at which Mara is present. */
export function addEventAt(seqIndex: number, setting: string): void {
  // The id comes from seqIndex alone, so a second call with the same number addresses the same
  // event instead of adding one.
  const id = `derived:e${seqIndex}`;
  upsertEvent({ id, seqIndex, title: `At ${setting}` });
  setParticipants(id, [
    { entityKind: 'character', entityRef: 'Mara', role: 'present' },
    { entityKind: 'location', entityRef: setting, role: 'setting' },
  ]);
}

export const hasPlace = (name: string): boolean => listPlaces().some((place) => place.name === name);

export function placeNamed(name: string): MapPlace {
  const place = listPlaces().find((one) => one.name === name);
  if (!place) throw new Error(`"${name}" is not on the map.`);
  return place;
}

/** Where a place stands and on whose word: "40,5 manual", with a question mark while that is provisional. */
export function standingOf(name: string): string {
  const { lat, lon, positionSource, uncertain } = placeNamed(name);
  return `${lat === null ? 'nowhere' : `${lat},${lon}`} ${positionSource}${uncertain ? '?' : ''}`;
}
