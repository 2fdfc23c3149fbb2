import { notInArray } from 'drizzle-orm';
import { LOCATION_TYPES } from '../../../shared/types/records';
import { getDatabase, schema } from '../database';

const { chapterStates, characterProfiles, drafts, locationProfiles, propProfiles, referenceNotes, roles } = schema;
const { secretProfiles, seriesBible, setupPayoffs, storyArcs } = schema;
const MIRRORED = [
  ...[characterProfiles, drafts, seriesBible, roles, referenceNotes, storyArcs, locationProfiles],
  ...[setupPayoffs, chapterStates, propProfiles, secretProfiles],
];

/** Leaves the records that the graph mirrors as their writers would, in one step that no save can fall into. */
export function refreshMirroredRows(): void {
  const updatedAt = new Date().toISOString();
  getDatabase().transaction((series) => {
    for (const table of MIRRORED) series.update(table).set({ updatedAt }).run();
    series
      .update(locationProfiles)
      .set({ locationType: 'primary' })
      .where(notInArray(locationProfiles.locationType, [...LOCATION_TYPES]))
      .run();
  });
}
