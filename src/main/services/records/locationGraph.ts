/*
 * Keeps locations and their rooms in rows and mirrors them as a location node with child nodes for
 * the rooms. `recordOperations` supplies the steps for use inside a larger act and the acts that
 * stand alone. The editor's Save goes through `saveEdits`, which checks that the location still
 * exists and applies the pictures before the row changes; a restored save also asks for its lists
 * to be taken as given.
 */
import type { SaveSource } from '../../../shared/types/facts/history';
import type { KnowledgeLocation, SubLocation } from '../../../shared/types/records/records';
import {
  deleteLocationProfile,
  getLocationProfile,
  updateLocationProfile,
  upsertLocationProfile,
} from '../../db/queries/records/locationProfiles';
import type { Given } from '../../db/queries/records/recordStore';
import type { GraphClient } from '../graph/GraphClient';
import type { ImageSave } from '../pictures/recordPictures';
import { recordNodesWithChildren } from './childNodes';
import { saveEdits } from './editorSave';
import { recordOperations } from './mirroredRecords';
import { variantOperations } from './variants/variantOperations';

/** Locations with their rooms: the nodes alone, for whoever writes many at once. */
export const locationNodes = recordNodesWithChildren<KnowledgeLocation, SubLocation>('Location', {
  field: 'subLocations',
  table: 'SubLocation',
  edge: 'HAS_SUBLOCATION',
  // The location is part of the key so that equal room names don't clash: "Kitchen" in "Inn"
  // becomes "Inn/Kitchen", and in "Mill" it becomes "Mill/Kitchen". Within one location, room
  // names have to differ for the keys to differ.
  toNode: (room, location) => ({ ...room, key: `${location}/${room.name}` }),
  // Drops the key, which exists only in the graph.
  fromNode: ({ name, description }) => ({ name, description }) as SubLocation,
  sortedBy: 'name',
});

/** An update that gives a list of rooms puts it in the place of the old one; without one they stay. */
export const {
  createRows: createLocationRows,
  recreateRows: recreateLocationRows,
  updateRows: updateLocationRows,
  removeRows: deleteLocationRows,
  create: createLocation,
  update: updateLocation,
  remove: deleteLocation,
  list: getLocations,
  get: getLocation,
} = recordOperations({
  kind: 'location',
  rows: {
    get: getLocationProfile,
    upsert: upsertLocationProfile,
    update: updateLocationProfile,
    remove: deleteLocationProfile,
  },
  nodes: locationNodes,
});

/** The location editor's Save. */
export const saveLocationEdits = (
  graph: GraphClient,
  name: string,
  changes: Given<KnowledgeLocation>,
  images?: ImageSave,
  source?: SaveSource,
): Promise<void> =>
  saveEdits(
    'location',
    name,
    () => updateLocationRows(graph, name, changes, 'human', { listsAsGiven: source === 'restored' }),
    { images, source },
  );

/**
 * Variants read the base location from its row and share `locationNodes`, so they use the same
 * room mapping.
 */
export const {
  createCore: createLocationVariantCore,
  createRows: createLocationVariantRows,
  list: listLocationVariants,
  unlink: unlinkLocationVariants,
} = variantOperations('location', { get: getLocationProfile, nodes: locationNodes });
