/*
 * Reads what is needed to place story events against the text: the events themselves, and the
 * chapter, document and character offset at which scenes start. Both functions read their whole
 * table and leave the matching of one to the other to the caller.
 */
import type { EventToPlace, SceneStart } from '../../../../shared/disclosure/timelinePositions';
import { getDatabase, schema } from '../../database';
import { DERIVED_FIRST } from '../timeline/storyEvents';

const { sceneProfiles, storyEvents } = schema;

/** All events in story order, without their participants, who are most of the reading. */
export function listEventsToPlace(): EventToPlace[] {
  const { id, title, seqIndex, occurredKind, occurredRef, revealChapter } = storyEvents;
  return getDatabase()
    .select({ id, title, seqIndex, occurredKind, occurredRef, revealChapter })
    .from(storyEvents)
    .orderBy(seqIndex, ...DERIVED_FIRST)
    .all();
}

/**
 * The query asks for no order, so a caller that needs one has to sort.
 */
export function listSceneStarts(): SceneStart[] {
  const { name, chapterId, documentId, charStart } = sceneProfiles;
  return getDatabase().select({ name, chapterId, documentId, charStart }).from(sceneProfiles).all();
}
