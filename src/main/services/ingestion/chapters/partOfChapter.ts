import type { Steps } from '../../../../shared/common/steps';
import { listEarlierDrafts } from '../../../db/queries/facts/documents';
import { getBookOfText } from '../../../db/queries/sections/chapterSpans';
import { isShownInBook } from './chapterSpine/readChapters';
import { findOtherDrafts, hasNoChapters, listToldIn } from './revisions';

/**
 * The drafts of a novel from which a part comes back that has no chapter of its own, such as a scene, or a chapter without a number; none for
 * any other text.
 */
export function* findDraftsOfWhole(documentId: string): Steps<string[]> {
  if (getBookOfText(documentId) || !hasNoChapters(documentId)) return [];
  const drafts = yield* findOtherDrafts(documentId);
  if (drafts.some(isShownInBook)) return drafts;
  // A whole novel without chapters takes the place of its last draft. A part only takes that of the same part.
  const earlierDrafts = listEarlierDrafts(documentId);
  for (const id of drafts.filter((draft) => !earlierDrafts.includes(draft))) {
    const isTold = (yield* listToldIn(id, [documentId])).length > 0;
    if (isTold && (yield* listToldIn(documentId, [id])).length === 0) return drafts;
  }
  return [];
}
