import { notInArray } from 'drizzle-orm';
import { decodeStrings } from '../../../../../shared/common/storedValues';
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
} = recordStore<CharacterProfile>()({
  table: schema.characterProfiles,
  fields: { ...cataloguedFields(CHARACTER_FIELDS, LENIENT), gender: token, pronouns: token },
  readOnly: ['inCanon', 'canonSetAt', 'canonSetBy', 'createdAt', 'updatedAt'],
});

const { name, aliases } = schema.characterProfiles;

export const listCharacterNames = (): string[] =>
  getDatabase()
    .select({ name })
    .from(schema.characterProfiles)
    .all()
    .map((row) => row.name);

/** Each character with its other names; one without any isn't among them. */
export const listAliasedCharacters = (): { name: string; aliases: string[] }[] =>
  getDatabase()
    .select({ name, aliases })
    .from(schema.characterProfiles)
    .where(notInArray(aliases, ['', '[]']))
    .all()
    .map((row) => ({ name: row.name, aliases: decodeStrings(row.aliases) }));
