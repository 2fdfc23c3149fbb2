import type { BibleActor } from '../../../shared/types/bible';
import type { SaveSource } from '../../../shared/types/history';
import type { KnowledgeLocation, SubLocation } from '../../../shared/types/records';
import type { VariantCreation, VariantOptions } from '../../../shared/types/variants';
import {
  deleteLocationProfile,
  getLocationProfile,
  updateLocationProfile,
  upsertLocationProfile,
} from '../../db/queries/locationProfiles';
import type { Given } from '../../db/queries/recordStore';
import type { GraphClient } from '../GraphClient';
import type { ImageSave } from '../recordPictures';
import { saveEdits } from './editorSave';
import { createRecord, deleteRecord, mirror, updateRecord } from './mirroredRecords';
import { recordNodesWithParts } from './recordParts';
import { createEntityVariantCore, listEntityVariants, unlinkEntityVariantPair } from './variantRecords';

/** Locations with their rooms: the nodes alone, for whoever writes many at once. */
export const locationNodes = recordNodesWithParts<KnowledgeLocation, SubLocation>('Location', {
  field: 'subLocations',
  table: 'SubLocation',
  edge: 'HAS_SUBLOCATION',
  toNode: (room, location) => ({ ...room, key: `${location}/${room.name}` }),
  fromNode: ({ name, description }) => ({ name, description }) as SubLocation,
  sortedBy: 'name',
});

const locations = {
  kind: 'location' as const,
  rows: {
    get: getLocationProfile,
    upsert: upsertLocationProfile,
    update: updateLocationProfile,
    remove: deleteLocationProfile,
  },
  nodes: locationNodes,
};

export const createLocation = (
  graph: GraphClient,
  location: Given<KnowledgeLocation> & { name: string },
): Promise<void> => createRecord(locations, graph, location.name, location);

/** Changes the given fields. A list of rooms takes the place of the old one; without one they stay. */
export const updateLocation = (
  graph: GraphClient,
  name: string,
  changes: Given<KnowledgeLocation>,
  actor: BibleActor,
): Promise<void> => updateRecord(locations, graph, name, changes, actor);

export const deleteLocation = (graph: GraphClient, name: string): Promise<void> => deleteRecord(locations, graph, name);

export const getLocations = (graph: GraphClient): Promise<KnowledgeLocation[]> => locationNodes.list(graph);
export const getLocation = (graph: GraphClient, name: string): Promise<KnowledgeLocation | null> =>
  locationNodes.get(graph, name);

/** The location editor's Save. */
export const saveLocationEdits = (
  graph: GraphClient,
  name: string,
  changes: Given<KnowledgeLocation>,
  images?: ImageSave,
  source?: SaveSource,
): Promise<void> =>
  saveEdits('location', name, () => updateLocation(graph, name, changes, 'human'), { images, source });

export const createLocationVariantCore = (
  sourceName: string,
  label: string,
  options: VariantOptions,
  actor: BibleActor,
): VariantCreation => createEntityVariantCore('location', sourceName, label, options, actor);

export async function createLocationVariant(
  graph: GraphClient,
  sourceName: string,
  label: string,
  options: VariantOptions,
  actor: BibleActor,
): Promise<VariantCreation> {
  const creation = createLocationVariantCore(sourceName, label, options, actor);
  const made = getLocationProfile(creation.key) as KnowledgeLocation;
  await mirror(() => locationNodes.put(graph, [made]));
  return creation;
}

export const listLocationVariants = (name: string): string[] => listEntityVariants('location', name);
export const unlinkLocationVariants = (nameA: string, nameB: string): void =>
  unlinkEntityVariantPair('location', nameA, nameB);
