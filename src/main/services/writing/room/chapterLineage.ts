import { getChapter } from '../../../db/queries/sections/chapters';
import { getWritingConversation } from '../../../db/queries/writing/writingConversations';

/**
 * A chapter that takes another one's place in the book is a version of it, and a chapter of its own. What was planned and
 * said about the one before holds for it too.
 */

/** The chapter and the versions that it was made from, from the newest to the first. */
export function lineageOf(chapterId: string): string[] {
  const line: string[] = [];
  for (let id: string | null = chapterId; id && !line.includes(id); id = getChapter(id)?.parentId ?? null)
    line.push(id);
  return line;
}

/** A new version goes on with the conversation about the one before it, until it has its own. */
export const conversationAbout = (chapterId: string): ReturnType<typeof getWritingConversation> =>
  lineageOf(chapterId)
    .map(getWritingConversation)
    .find((conversation) => conversation !== null) ?? null;
