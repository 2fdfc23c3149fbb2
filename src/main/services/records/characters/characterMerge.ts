/*
 * Merges one character into another: ties and skills pass to the one who stays, then the other is
 * deleted. With rows, each tie or skill is taken away with its facts and written again under the
 * new name, and what the author had said is recorded as authored once more. With the graph alone,
 * the edges are written anew and nothing is counted. In both, the deletion comes last, after
 * everything has been read by the old name.
 */
import type { Provenance } from '../../../../shared/types/facts/bible';
import { listFactsForSubject } from '../../../db/queries/facts/bibleFacts';
import { getCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import {
  deleteCharacterRelationship,
  listRelationshipsFor,
  RELATIONSHIP_PROP_COLS,
  upsertCharacterRelationship,
} from '../../../db/queries/records/characters/characterRelationships';
import {
  deleteCharacterSkill,
  listSkillsFor,
  upsertCharacterSkill,
} from '../../../db/queries/records/characters/characterSkills';
import {
  clearRelationshipFacts,
  clearSkillFacts,
  recordAuthoredRelationship,
  recordAuthoredSkill,
  relationshipSubjectRef,
  skillSubjectRef,
} from '../../facts/authoredWrites';
import type { GraphClient } from '../../graph/GraphClient';
import { mirror } from '../../graph/mirror';
import { asAct } from '../mirroredRecords';
import { getCharacterSkills, writeSkillEdge } from './characterSkills';
import { deleteCharacter, deleteCharacterRows, putCharacter } from './characters';
import { getCharacterRelationships, writeRelationshipEdge } from './characterTies';

/**
 * Counted from the rows; a merge in the graph alone answers zero for both.
 */
export interface CharacterMergeResult {
  /** Ties that now belong to the character who stays. */
  rehomed: number;
  /** Ties between the two, which are gone. */
  collapsed: number;
}

const MERGE_BY: Provenance = { who: 'tool', whoName: null, method: 'merge' };

/**
 * The fields of which the author has said something. Ask before the facts are cleared, or the set
 * comes back empty.
 */
const authoredFields = (kind: string, ref: string): Set<string> =>
  new Set(listFactsForSubject(kind, ref).flatMap(({ origin, field }) => (origin === 'authored' ? [field] : [])));

/**
 * With Bob merged into Robert, `Bob` becomes `Robert` and any other name stays.
 */
const rename = (from: string, to: string) => (name: string) => (name === from ? to : name);

/** Gives the ties of one character to the other. What the author said of a tie is said of it again, readings are not. */
function rehomeTies(keepName: string, removeName: string): CharacterMergeResult {
  const result = { rehomed: 0, collapsed: 0 };
  const renamed = rename(removeName, keepName);
  for (const { fromRef, toRef, relType, ...details } of listRelationshipsFor(removeName)) {
    // Read under the old names, before the clearing below takes these facts away.
    const authored = authoredFields('relationship', relationshipSubjectRef(fromRef, toRef, relType));
    deleteCharacterRelationship(fromRef, toRef, relType);
    clearRelationshipFacts(fromRef, toRef, relType, MERGE_BY);
    const [from, to] = [renamed(fromRef), renamed(toRef)];
    // Bob to Robert would become Robert to Robert, a tie of a character to itself, so it is
    // dropped after its old row and facts are gone.
    if (from === to) {
      result.collapsed += 1;
      continue;
    }
    // Empty details are left out, so they aren't handed on as values.
    const props = RELATIONSHIP_PROP_COLS.flatMap((detail) =>
      details[detail] ? [[detail, details[detail]] as const] : [],
    );
    upsertCharacterRelationship(from, to, relType, Object.fromEntries(props));
    // Called even when no detail was authored, then with an empty object.
    recordAuthoredRelationship(from, to, relType, Object.fromEntries(props.filter(([detail]) => authored.has(detail))));
    result.rehomed += 1;
  }
  return result;
}

function rehomeSkills(keepName: string, removeName: string): void {
  for (const { skillName, level } of listSkillsFor(removeName)) {
    // The level is all that a skill has to say, so one field decides whether it is recorded as
    // authored.
    const authored = authoredFields('skill', skillSubjectRef(removeName, skillName)).has('level');
    deleteCharacterSkill(removeName, skillName);
    clearSkillFacts(removeName, skillName, MERGE_BY);
    upsertCharacterSkill(keepName, skillName, level);
    if (authored) recordAuthoredSkill(keepName, skillName, level);
  }
}

/** Gives one character's ties and skills to another and deletes it, with all else that was said of it. */
function mergeCharactersRows(graph: GraphClient, keepName: string, removeName: string): CharacterMergeResult {
  const result = rehomeTies(keepName, removeName);
  rehomeSkills(keepName, removeName);
  // Read after the ties and skills have moved. Without a profile there is no node to put.
  const profile = getCharacterProfile(keepName);
  if (profile) mirror(graph, () => putCharacter(graph, profile));
  deleteCharacterRows(graph, removeName);
  return result;
}

async function mergeNodes(graph: GraphClient, keepName: string, removeName: string): Promise<CharacterMergeResult> {
  const renamed = rename(removeName, keepName);
  for (const { from, to, type, ...details } of await getCharacterRelationships(graph, removeName)) {
    // A tie between the two is skipped here, as it would join the character to itself.
    if (renamed(from) !== renamed(to)) await writeRelationshipEdge(graph, renamed(from), renamed(to), type, details);
  }
  for (const { name, level } of await getCharacterSkills(graph, removeName)) {
    await writeSkillEdge(graph, keepName, name, level);
  }
  // Must wait for both loops, which look up ties and skills by this name.
  await deleteCharacter(graph, removeName);
  return { rehomed: 0, collapsed: 0 };
}

export const mergeCharacters = asAct(mergeCharactersRows, mergeNodes);
