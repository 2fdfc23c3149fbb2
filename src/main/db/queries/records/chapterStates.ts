import { eq } from 'drizzle-orm';
import {
  decodeStrings,
  parseCharacterStates,
  toSafeInteger,
  toStringArray,
} from '../../../../shared/common/storedValues';
import type { ChapterState } from '../../../../shared/types/records/records';
import { getDatabase, schema } from '../../database';

const { chapterStates } = schema;

const toKnowledge = (row: typeof chapterStates.$inferSelect): ChapterState => ({
  episodeNumber: row.chapterNumber,
  characterStates: parseCharacterStates(row.characterStates),
  openQuestions: decodeStrings(row.openQuestions),
  immediateConsequences: decodeStrings(row.immediateConsequences),
});

export function getStoredChapterState(chapterNumber: number): ChapterState | null {
  const row = getDatabase().select().from(chapterStates).where(eq(chapterStates.chapterNumber, chapterNumber)).get();
  return row ? toKnowledge(row) : null;
}

export const listChapterStates = (): ChapterState[] =>
  getDatabase().select().from(chapterStates).all().map(toKnowledge);

export function storeChapterState(state: ChapterState): void {
  const values = {
    characterStates: JSON.stringify(state.characterStates ?? {}),
    openQuestions: JSON.stringify(toStringArray(state.openQuestions)),
    immediateConsequences: JSON.stringify(toStringArray(state.immediateConsequences)),
    updatedAt: new Date().toISOString(),
  };
  getDatabase()
    .insert(chapterStates)
    .values({ chapterNumber: toSafeInteger(state.episodeNumber), ...values })
    .onConflictDoUpdate({ target: chapterStates.chapterNumber, set: values })
    .run();
}
