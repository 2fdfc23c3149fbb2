import { fieldNames, PROP_FIELDS } from '../../../shared/bibleFields';
import type { BibleActor } from '../../../shared/types/bible';
import type { SaveSource } from '../../../shared/types/history';
import type { PropProfile } from '../../../shared/types/records';
import type { VariantCreation, VariantOptions } from '../../../shared/types/variants';
import { deletePropProfile, getPropProfile, updatePropProfile, upsertPropProfile } from '../../db/queries/propProfiles';
import type { Given } from '../../db/queries/recordStore';
import type { GraphClient } from '../GraphClient';
import type { ImageSave } from '../recordPictures';
import { saveEdits } from './editorSave';
import { createRecord, deleteRecord, mirror, updateRecord } from './mirroredRecords';
import { recordNodes } from './recordNodes';
import { createEntityVariantCore, listEntityVariants, unlinkEntityVariantPair } from './variantRecords';

/** The fields of a prop that can be set. */
export const PROP_SET_COLS = fieldNames(PROP_FIELDS);

/** The nodes alone, for whoever writes many at once. */
export const propNodes = recordNodes<PropProfile>('Prop');

const props = {
  kind: 'prop' as const,
  rows: { get: getPropProfile, upsert: upsertPropProfile, update: updatePropProfile, remove: deletePropProfile },
  nodes: propNodes,
};

export const createProp = (graph: GraphClient, prop: Given<PropProfile> & { name: string }): Promise<void> =>
  createRecord(props, graph, prop.name, prop);

export const updateProp = (
  graph: GraphClient,
  name: string,
  changes: Given<PropProfile>,
  actor: BibleActor,
): Promise<void> => updateRecord(props, graph, name, changes, actor);

export const deleteProp = (graph: GraphClient, name: string): Promise<void> => deleteRecord(props, graph, name);

export const getProps = (graph: GraphClient): Promise<PropProfile[]> => propNodes.list(graph);
export const getProp = (graph: GraphClient, name: string): Promise<PropProfile | null> => propNodes.get(graph, name);

/** The prop editor's Save. */
export const savePropEdits = (
  graph: GraphClient,
  name: string,
  changes: Given<PropProfile>,
  images?: ImageSave,
  source?: SaveSource,
): Promise<void> => saveEdits('prop', name, () => updateProp(graph, name, changes, 'human'), { images, source });

export const createPropVariantCore = (
  sourceName: string,
  label: string,
  options: VariantOptions,
  actor: BibleActor,
): VariantCreation => createEntityVariantCore('prop', sourceName, label, options, actor);

export async function createPropVariant(
  graph: GraphClient,
  sourceName: string,
  label: string,
  options: VariantOptions,
  actor: BibleActor,
): Promise<VariantCreation> {
  const creation = createPropVariantCore(sourceName, label, options, actor);
  const made = getPropProfile(creation.key) as PropProfile;
  await mirror(() => propNodes.put(graph, [made]));
  return creation;
}

export const listPropVariants = (name: string): string[] => listEntityVariants('prop', name);
export const unlinkPropVariants = (nameA: string, nameB: string): void => unlinkEntityVariantPair('prop', nameA, nameB);
