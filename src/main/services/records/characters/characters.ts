import { CHARACTER_FIELDS, fieldNames } from '../../../../shared/facts/bibleFields';
import { vocabToken } from '../../../../shared/records/kinship';
import type { CharacterRecord } from '../../../../shared/types/records/character';
import {
  deleteCharacterProfile,
  getCharacterProfile,
  updateCharacterProfile,
  upsertCharacterProfile,
} from '../../../db/queries/records/characters/characterProfiles';
import { listRelationshipsFor } from '../../../db/queries/records/characters/characterRelationships';
import { listSkillsFor } from '../../../db/queries/records/characters/characterSkills';
import { LENIENT } from '../../../db/queries/records/recordStore';
import type { GraphClient } from '../../graph/GraphClient';
import { recordOperations } from '../mirroredRecords';
import { nodeOf, recordNodes } from '../recordNodes';
import { cleanupOrphanSkills, createSkillEdges } from './characterSkills';
import { createTieEdges } from './characterTies';

/** The fields of a character that can be set, texts before lists. */
const CHARACTER_SET_COLS = [...fieldNames(CHARACTER_FIELDS, 'scalar'), ...fieldNames(CHARACTER_FIELDS, 'array')];

/** The nodes alone, for whoever writes all ties and skills after them. */
export const characterNodes = recordNodes<CharacterRecord>('Character');

const SET_ALL = CHARACTER_SET_COLS.map((field) => `c.${field} = $${field}`).join(', ');

/** A character's ties and skills hang on its node, so a new node gets them back from their rows. */
export async function putCharacter(graph: GraphClient, record: CharacterRecord): Promise<void> {
  await Promise.all([
    characterNodes.put(graph, [record]),
    createTieEdges(graph, listRelationshipsFor(record.name)),
    createSkillEdges(graph, listSkillsFor(record.name)),
  ]);
}

/** Without rows to get them back from, the node has to keep its ties and skills. */
async function mergeCharacterNode(graph: GraphClient, record: CharacterRecord): Promise<void> {
  const token = (given: unknown): string => vocabToken(LENIENT.text(given));
  const node = nodeOf('Character', { ...record, gender: token(record.gender), pronouns: token(record.pronouns) });
  await graph.writeTransaction(`MERGE (c:Character {name: $name}) SET ${SET_ALL}`, node);
}

/** A deleted character's ties and skills stay where they are stored: they return if it does. */
export const {
  createRows: createCharacterRows,
  recreateRows: recreateCharacterRows,
  updateRows: updateCharacterRows,
  removeRows: deleteCharacterRows,
  create: createCharacter,
  update: updateCharacter,
  remove: deleteCharacter,
  list: getCharacters,
  get: getCharacter,
} = recordOperations({
  kind: 'character',
  rows: {
    get: getCharacterProfile,
    upsert: upsertCharacterProfile,
    update: updateCharacterProfile,
    remove: deleteCharacterProfile,
  },
  nodes: {
    ...characterNodes,
    async put(graph: GraphClient, records: CharacterRecord[]): Promise<void> {
      await Promise.all(records.map((record) => putCharacter(graph, record)));
    },
    async remove(graph: GraphClient, name: string): Promise<void> {
      await Promise.all([characterNodes.remove(graph, name), cleanupOrphanSkills(graph)]);
    },
  },
  graphOnly: mergeCharacterNode,
});
