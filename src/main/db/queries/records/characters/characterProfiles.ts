import { CHARACTER_FIELDS } from '../../../../../shared/facts/bibleFields';
import { vocabToken } from '../../../../../shared/records/kinship';
import type { CharacterProfile } from '../../../../../shared/types/records/character';
import { getDatabase, schema } from '../../../database';
import { cataloguedFields, type Field, LENIENT, recordStore } from '../recordStore';

const token: Field = { write: (given) => vocabToken(LENIENT.text(given)) };

export const {
  get: getCharacterProfile,
  list: listCharacterProfiles,
  upsert: upsertCharacterProfile,
  update: updateCharacterProfile,
  remove: deleteCharacterProfile,
} = recordStore<CharacterProfile>({
  table: schema.characterProfiles,
  fields: { ...cataloguedFields(CHARACTER_FIELDS, LENIENT), gender: token, pronouns: token },
  shown: ['inCanon', 'canonSetAt', 'canonSetBy', 'createdAt', 'updatedAt'],
});

export const listCharacterNames = (): string[] =>
  getDatabase()
    .select({ name: schema.characterProfiles.name })
    .from(schema.characterProfiles)
    .all()
    .map(({ name }) => name);
