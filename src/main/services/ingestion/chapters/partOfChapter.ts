import type { Steps } from '../../../../shared/common/steps';
import { getBookOfText } from '../../../db/queries/sections/chapterSpans';
import { isShownInBook } from './chapterSpine/readChapters';
import { findOtherDrafts, hasNoChapters } from './revisions';

/** The drafts of the book from which a mere part of a chapter comes back, such as a scene; none for any other text. */
export function* findDraftsOfWhole(documentId: string): Steps<string[]> {
  if (getBookOfText(documentId) || !hasNoChapters(documentId)) return [];
  const drafts = yield* findOtherDrafts(documentId);
  return drafts.some(isShownInBook) ? drafts : [];
}
