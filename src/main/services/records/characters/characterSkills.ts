import type { BibleActor } from '../../../../shared/types/facts/bible';
import type { CharacterSkill } from '../../../../shared/types/records/character';
import { characterRefExists } from '../../../db/queries/records/characters/characterRefs';
import {
  deleteCharacterSkill,
  listSkillsFor,
  upsertCharacterSkill,
} from '../../../db/queries/records/characters/characterSkills';
import { recordAuthoredSkill } from '../../facts/authoredWrites';
import type { GraphClient } from '../../graph/GraphClient';
import { mirror } from '../../graph/mirror';
import { asAct } from '../mirroredRecords';
import { requireRecordName } from '../recordInput';

/** Writes the edges of skills from nodes that were just made and have none. */
export async function createSkillEdges(graph: GraphClient, skills: CharacterSkill[]): Promise<void> {
  const rows = skills.map((skill) => ({ ...skill }));
  await Promise.all([
    graph.writeRows('MATCH (:Character {name: row.charRef}) MERGE (:Skill {name: row.skillName})', rows),
    graph.writeRows(
      'MATCH (c:Character {name: row.charRef}) MATCH (s:Skill {name: row.skillName}) CREATE (c)-[:HAS_SKILL {level: row.level}]->(s)',
      rows,
    ),
  ]);
}

const DELETE = 'MATCH (:Character {name: $charRef})-[has:HAS_SKILL]->(:Skill {name: $skillName}) DELETE has';

export async function writeSkillEdge(
  graph: GraphClient,
  charRef: string,
  skillName: string,
  level = '',
): Promise<void> {
  await Promise.all([
    graph.writeTransaction(DELETE, { charRef, skillName }),
    createSkillEdges(graph, [{ charRef, skillName, level }]),
  ]);
}

/** Skills are shared between characters, and one that nobody has any more is gone. */
export const cleanupOrphanSkills = (graph: GraphClient): Promise<void> =>
  graph.writeTransaction('MATCH (s:Skill) WHERE NOT EXISTS { MATCH (:Character)-[:HAS_SKILL]->(s) } DELETE s');

export async function getCharacterSkills(graph: GraphClient, name: string): Promise<{ name: string; level: string }[]> {
  const skills = await graph.query(
    'MATCH (:Character {name: $name})-[has:HAS_SKILL]->(s:Skill) RETURN s.name AS name, has.level AS level ORDER BY s.name',
    { name },
  );
  return skills as { name: string; level: string }[];
}

export function skillRefusal(charName: string): string | null {
  if (characterRefExists(charName)) return null;
  return `Cannot add skill: no character named "${charName}". Create the character first.`;
}

/** Without a level, a skill that the character has keeps its own. */
export function addCharacterSkillRows(
  graph: GraphClient,
  charName: string,
  skillName: string,
  level: string | undefined,
  actor: BibleActor,
): void {
  const refusal = skillRefusal(charName);
  if (refusal) throw new Error(refusal);
  upsertCharacterSkill(charName, requireRecordName('skill', skillName), level);
  if (actor === 'human') recordAuthoredSkill(charName, skillName, level ?? '');
  const storedSkill = listSkillsFor(charName).find((skill) => skill.skillName === skillName);
  mirror(graph, () => writeSkillEdge(graph, charName, skillName, storedSkill?.level));
}

export const addCharacterSkill = asAct(addCharacterSkillRows, (graph, charName, skillName, level) =>
  writeSkillEdge(graph, charName, skillName, level),
);

async function removeSkillEdge(graph: GraphClient, charRef: string, skillName: string): Promise<void> {
  await Promise.all([graph.writeTransaction(DELETE, { charRef, skillName }), cleanupOrphanSkills(graph)]);
}

export function removeCharacterSkillRows(graph: GraphClient, charName: string, skillName: string): void {
  deleteCharacterSkill(charName, skillName);
  mirror(graph, () => removeSkillEdge(graph, charName, skillName));
}

export const removeCharacterSkill = asAct(removeCharacterSkillRows, removeSkillEdge);
