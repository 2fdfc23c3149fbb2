/*
 * Keeps secrets in rows and mirrors them as graph nodes. Creating and updating are offered as
 * steps for a larger act, and only `saveSecretEdits` is a complete save, refused when the secret
 * no longer exists. The actor separates the two ways to change one: "tool" for `updateSecretRows`,
 * "human" for the editor.
 */
import type { SaveSource } from '../../../shared/types/facts/history';
import type { SecretProfile } from '../../../shared/types/records/records';
import type { Given } from '../../db/queries/records/recordStore';
import { getSecretProfile, updateSecretProfile, upsertSecretProfile } from '../../db/queries/records/secretProfiles';
import type { GraphClient } from '../graph/GraphClient';
import { saveEdits } from './editorSave';
import { putRecordRows, updateRecordRows } from './mirroredRecords';
import { recordNodes } from './recordNodes';

/** The nodes alone, for whoever writes many at once. */
export const secretNodes = recordNodes<SecretProfile>('Secret');

const secrets = {
  kind: 'secret' as const,
  rows: { get: getSecretProfile, upsert: upsertSecretProfile, update: updateSecretProfile },
  nodes: secretNodes,
};

/**
 * Replaces a secret that already has the name, emptying the fields not given; to change some
 * fields only, use `updateSecretRows`.
 */
export const createSecretRows = (graph: GraphClient, secret: Given<SecretProfile> & { name: string }): void =>
  putRecordRows(secrets, graph, secret.name, secret);

/** Changes the given fields for a tool; the author's word comes through `saveSecretEdits`. */
export const updateSecretRows = (graph: GraphClient, name: string, changes: Given<SecretProfile>): void =>
  updateRecordRows(secrets, graph, name, changes, 'tool');

/**
 * Read from the graph, in the order of the nodes' keys.
 */
export const getSecrets = (graph: GraphClient): Promise<SecretProfile[]> => secretNodes.list(graph);

/** The secret editor's Save. */
export const saveSecretEdits = (
  graph: GraphClient,
  name: string,
  changes: Given<SecretProfile>,
  source?: SaveSource,
): Promise<void> =>
  saveEdits('secret', name, () => updateRecordRows(secrets, graph, name, changes, 'human'), { source });
