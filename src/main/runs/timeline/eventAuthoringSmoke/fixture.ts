/*
 * Plants the smallest book that the event authoring checks need and predicts the id of the event
 * its scene will turn into. Nothing is derived here; the first check does that.
 */
import { randomUUID } from 'node:crypto';
import { DERIVED_EVENT_PREFIX, type StoryEvent } from '../../../../shared/types/timeline/timeline';
import { getDatabase, schema } from '../../../db/database';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { createLegacyCharacter } from '../../../db/queries/records/characters/legacyCharacters';
import { upsertLocationProfile } from '../../../db/queries/records/locationProfiles';
import { upsertPropProfile } from '../../../db/queries/records/propProfiles';
import { createBook } from '../../../db/queries/sections/books';
import { createChapter } from '../../../db/queries/sections/chapters';
import { createLegacyScene } from '../../../db/queries/sections/scenes';
import { requireEvent } from '../../../services/timeline/eventAuthoring/guards';

/** One chapter with one scene, and a few names in the bible. `verdictId` is the event that the scene will become. */
export function plantBook(): { chapterId: string; verdictId: string } {
  const { id: bookId } = createBook({ number: 1, title: 'Book One' });
  const { id: chapterId } = createChapter({ bookId, number: 1, title: 'Chapter One' });
  const { id: sceneId } = createLegacyScene({
    chapterId,
    sceneNumber: 1,
    slugLine: 'The verdict',
    sortOrder: 10,
    locationType: 'INT',
    primaryLocation: 'Court',
    timeOfDay: 'DAY',
  });
  // Bertram gets a profile but no appearance, so he is a valid name to choose without being in the
  // scene's cast.
  for (const name of ['Alice', 'Bertram']) upsertCharacterProfile({ name });
  upsertLocationProfile({ name: 'The Old Bailey' });
  upsertPropProfile({ name: 'The revolver' });
  // The appearance row needs a character id beside the profile; it is what puts Alice in the cast
  // of the derived event.
  const { id: characterId } = createLegacyCharacter({ bookId, name: 'Alice' });
  getDatabase().insert(schema.characterAppearances).values({ id: randomUUID(), sceneId, characterId }).run();
  return { chapterId, verdictId: `${DERIVED_EVENT_PREFIX}scene:${sceneId}` };
}

/**
 * Returns a non-null event, so checks can compare its fields directly; those that expect a missing
 * event use getEvent.
 */
export const read = (eventId: string): StoryEvent => requireEvent(eventId, 'read an event');
