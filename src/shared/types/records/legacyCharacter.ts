/** A character of one book as the older screenplay tables keep it. The story bible's own are `CharacterRecord`s. */
export interface LegacyCharacter {
  id: string;
  bookId: string;
  name: string;
  fullName: string | null;
  age: string | null;
  description: string | null;
  primaryLanguage: string;
  createdAt: string;
  updatedAt: string;
}

export type LegacyCharacterChanges = Partial<Omit<LegacyCharacter, 'id' | 'createdAt' | 'updatedAt'>>;
export type NewLegacyCharacter = LegacyCharacterChanges & Pick<LegacyCharacter, 'bookId' | 'name'>;
