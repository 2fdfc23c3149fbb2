import { countDistinct, eq, inArray } from 'drizzle-orm';
import { PLACEMENT_OCCURRED_KIND } from '../../../../shared/types/timeline/timeline';
import { getDatabase, schema } from '../../database';

const { books, chapters, sceneProfiles, storyEvents } = schema;

/** By the ids of the events whose scene lies in a chapter. */
export const readEventBookNumbers = (): Map<string, number> =>
  new Map(
    getDatabase()
      .select({ id: storyEvents.id, number: books.number })
      .from(storyEvents)
      .innerJoin(sceneProfiles, eq(sceneProfiles.name, storyEvents.occurredRef))
      .innerJoin(chapters, eq(chapters.id, sceneProfiles.chapterId))
      .innerJoin(books, eq(books.id, chapters.bookId))
      .where(inArray(storyEvents.occurredKind, ['scene', PLACEMENT_OCCURRED_KIND]))
      .all()
      .map(({ id, number }) => [id, number]),
  );

/** Those that have chapters. */
export const countBooks = (): number =>
  getDatabase()
    .select({ count: countDistinct(chapters.bookId) })
    .from(chapters)
    .get()?.count ?? 0;
