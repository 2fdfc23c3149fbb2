import { notInArray } from 'drizzle-orm';
import { LOCATION_TYPES } from '../../../../shared/types/records/records';
import { getDatabase, inTransaction, schema } from '../../database';

const { locationProfiles } = schema;

/** The records that the graph mirrors. */
const TABLES = {
  characters: schema.characterProfiles,
  drafts: schema.drafts,
  seriesBible: schema.seriesBible,
  roles: schema.roles,
  references: schema.referenceNotes,
  storyArcs: schema.storyArcs,
  locations: locationProfiles,
  setupPayoffs: schema.setupPayoffs,
  chapterStates: schema.chapterStates,
  props: schema.propProfiles,
  secrets: schema.secretProfiles,
};
export type MirroredRecords = keyof typeof TABLES;

/** Leaves all records of a kind as their writers would, in one step that no save can fall into. */
export function refreshRows(kind: MirroredRecords): void {
  const series = getDatabase();
  inTransaction(() => {
    series.update(TABLES[kind]).set({ updatedAt: new Date().toISOString() }).run();
    if (kind !== 'locations') return;
    const isUnknown = notInArray(locationProfiles.locationType, [...LOCATION_TYPES]);
    series.update(locationProfiles).set({ locationType: 'primary' }).where(isUnknown).run();
  });
}
