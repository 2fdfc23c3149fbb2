/*
 * Plants the book, chapters, screenplay scenes and character appearances that timeline runs start
 * from. The book comes first, then its chapters, then the scenes in them, because each step needs
 * the id that the one before it answers.
 */
import { getDatabase, schema } from '../../db/database';
import { createLegacyCharacter } from '../../db/queries/records/characters/legacyCharacters';
import { createBook } from '../../db/queries/sections/books';
import { createChapter } from '../../db/queries/sections/chapters';
import { createLegacyScene } from '../../db/queries/sections/scenes';

/**
 * The chapters are numbered 1 and 2, so `first` comes before `second` in the story as well as in
 * creation.
 */
export function plantTwoChapters(): { bookId: string; first: string; second: string } {
  const bookId = createBook({ number: 1, title: 'Book One' }).id;
  const chapter = (number: number, title: string) => createChapter({ bookId, number, title }).id;
  return { bookId, first: chapter(1, 'Chapter One'), second: chapter(2, 'Chapter Two') };
}

/** A scene of a screenplay. Answers its id. */
export const plantThinScene = (chapterId: string, sceneNumber: number, sortOrder: number): string =>
  createLegacyScene({
    chapterId,
    sceneNumber,
    sortOrder,
    slugLine: `Scene ${sceneNumber}`,
    locationType: 'INT',
    primaryLocation: 'Room',
    timeOfDay: 'DAY',
  }).id;

/**
 * The scene must exist already. The character is created here, since the appearance row joins the
 * two by id.
 */
export function plantAppearance(bookId: string, sceneId: string, name: string): void {
  const characterId = createLegacyCharacter({ bookId, name }).id;
  getDatabase().insert(schema.characterAppearances).values({ sceneId, characterId }).run();
}
