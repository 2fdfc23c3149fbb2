import { eq } from 'drizzle-orm';
import type {
  LegacyCharacter,
  LegacyCharacterChanges,
  NewLegacyCharacter,
} from '../../../../../shared/types/records/legacyCharacter';
import { getDatabase, schema } from '../../../database';
import { insertedRow, updatedRow } from '../../common/returnedRows';
import { requireName, writtenFields } from '../../common/writtenFields';

const { characters } = schema;

const NEEDS_NAME = 'A character needs a name.';

export const listLegacyCharacters = (bookId: string): LegacyCharacter[] =>
  getDatabase().select().from(characters).where(eq(characters.bookId, bookId)).all();

export const getLegacyCharacter = (id: string): LegacyCharacter | null =>
  getDatabase().select().from(characters).where(eq(characters.id, id)).get() ?? null;

export function createLegacyCharacter(character: NewLegacyCharacter): LegacyCharacter {
  requireName(character.name, NEEDS_NAME);
  return insertedRow(getDatabase().insert(characters).values(writtenFields(characters, character)).returning());
}

export function updateLegacyCharacter(id: string, changes: LegacyCharacterChanges): LegacyCharacter | null {
  if (changes.name !== undefined) requireName(changes.name, NEEDS_NAME);
  const updated = { ...writtenFields(characters, changes), updatedAt: new Date().toISOString() };
  return updatedRow(getDatabase().update(characters).set(updated).where(eq(characters.id, id)).returning());
}
