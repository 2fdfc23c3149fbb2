import { and, eq } from 'drizzle-orm';
import { serializeFieldValue } from '../../../../../shared/facts/fieldValues';
import type { CharacterSkill } from '../../../../../shared/types/records/character';
import { getDatabase, schema } from '../../../database';
import { countRows } from '../../common/countRows';

const { characterSkills } = schema;
const { charRef, skillName, level } = characterSkills;

/** Without a level, a skill that the character has keeps its own. */
export function upsertCharacterSkill(character: string, skill: string, givenLevel?: unknown): void {
  const values = {
    ...(givenLevel === undefined ? {} : { level: serializeFieldValue(givenLevel) }),
    updatedAt: new Date().toISOString(),
  };
  getDatabase()
    .insert(characterSkills)
    .values({ charRef: character, skillName: skill, ...values })
    .onConflictDoUpdate({ target: [charRef, skillName], set: values })
    .run();
}

export function deleteCharacterSkill(character: string, skill: string): void {
  getDatabase()
    .delete(characterSkills)
    .where(and(eq(charRef, character), eq(skillName, skill)))
    .run();
}

const select = () => getDatabase().select({ charRef, skillName, level }).from(characterSkills);

export const listCharacterSkills = (): CharacterSkill[] => select().orderBy(charRef, skillName).all();

export const listSkillsFor = (name: string): CharacterSkill[] => select().where(eq(charRef, name)).all();

export const countCharacterSkills = (): number => countRows(characterSkills);
