import { CHARACTER_FIELDS } from '../../../shared/bibleFields';
import { vocabToken } from '../../../shared/kinship';
import type { CharacterProfile } from '../../../shared/types/character';
import { getDatabase, schema } from '../database';
import { cataloguedFields, type Field, GENEROUS, recordStore } from './recordStore';

const token: Field = { write: (given) => vocabToken(GENEROUS.text(given)) };

export const {
  get: getCharacterProfile,
  list: listCharacterProfiles,
  upsert: upsertCharacterProfile,
  update: updateCharacterProfile,
  remove: deleteCharacterProfile,
} = recordStore<CharacterProfile>({
  table: schema.characterProfiles,
  fields: { ...cataloguedFields(CHARACTER_FIELDS, GENEROUS), gender: token, pronouns: token },
  shown: ['inCanon', 'canonSetAt', 'canonSetBy', 'createdAt', 'updatedAt'],
});

export const listCharacterNames = (): string[] =>
  getDatabase()
    .select({ name: schema.characterProfiles.name })
    .from(schema.characterProfiles)
    .all()
    .map(({ name }) => name);
