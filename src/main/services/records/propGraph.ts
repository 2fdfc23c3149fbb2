/*
 * Keeps props in rows and mirrors each as one graph node whose properties carry the record's own
 * field names, so no mapping is needed. Changes from the editor pass through `saveEdits` and count
 * as the author's word; `updatePropRows` and `updateProp` leave it to their caller to name the
 * actor.
 */
import { fieldNames, PROP_FIELDS } from '../../../shared/facts/bibleFields';
import type { SaveSource } from '../../../shared/types/facts/history';
import type { PropProfile } from '../../../shared/types/records/records';
import {
  deletePropProfile,
  getPropProfile,
  updatePropProfile,
  upsertPropProfile,
} from '../../db/queries/records/propProfiles';
import type { Given } from '../../db/queries/records/recordStore';
import type { GraphClient } from '../graph/GraphClient';
import type { ImageSave } from '../pictures/recordPictures';
import { saveEdits } from './editorSave';
import { recordOperations } from './mirroredRecords';
import { recordNodes } from './recordNodes';
import { variantOperations } from './variants/variantOperations';

/** The fields of a prop that can be set. */
export const PROP_SET_COLS = fieldNames(PROP_FIELDS);

/** The nodes alone, for whoever writes many at once. */
export const propNodes = recordNodes<PropProfile>('Prop');

/**
 * `createPropRows` first sets aside what a deleted prop of the same name left behind, whereas
 * `recreatePropRows` skips that because the returning prop owns those facts. Deletion is exported
 * only as a step, for a caller that has an act around it.
 */
export const {
  createRows: createPropRows,
  recreateRows: recreatePropRows,
  updateRows: updatePropRows,
  removeRows: deletePropRows,
  create: createProp,
  update: updateProp,
  list: getProps,
} = recordOperations({
  kind: 'prop',
  rows: { get: getPropProfile, upsert: upsertPropProfile, update: updatePropProfile, remove: deletePropProfile },
  nodes: propNodes,
});

/** The prop editor's Save. */
export const savePropEdits = (
  graph: GraphClient,
  name: string,
  changes: Given<PropProfile>,
  images?: ImageSave,
  source?: SaveSource,
): Promise<void> => saveEdits('prop', name, () => updatePropRows(graph, name, changes, 'human'), { images, source });

export const {
  createCore: createPropVariantCore,
  createRows: createPropVariantRows,
  list: listPropVariants,
  unlink: unlinkPropVariants,
} = variantOperations('prop', { get: getPropProfile, nodes: propNodes });
