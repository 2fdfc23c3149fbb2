import type { CharacterRecord } from '../../../../../shared/types/records/character';
import { getDatabase, schema } from '../../../database';

export type CharacterIdentity = Pick<CharacterRecord, 'name' | 'gender' | 'occupation'>;

/** The whole cast without its long fields, which take ten times as long to read. */
export const listCharacterIdentities = (): CharacterIdentity[] => {
  const { name, gender, occupation } = schema.characterProfiles;
  return getDatabase().select({ name, gender, occupation }).from(schema.characterProfiles).all();
};
