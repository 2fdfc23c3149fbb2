import type { Steps } from '../../../../shared/common/steps';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { listEarlierDrafts } from '../../../db/queries/facts/documents';
import { getBookOfText } from '../../../db/queries/sections/chapterSpans';
import { findOtherDrafts } from '../chapters/revisions';

type Found = Pick<IngestionCandidate, 'documentId'>;

/** Tells which of some findings are of the same story as a text; to be opened once for a reading. */
export function openOwnFindings(documentId: string | null) {
  const book = getBookOfText(documentId);
  const earlier = book ? listEarlierDrafts(documentId) : null;
  let drafts: (string | null)[] | undefined;

  /** In another book, somebody of whom the same is said may only share the name. */
  function* ofThisBook<One extends Found>(findings: readonly One[]): Steps<One[]> {
    if (findings.length === 0) return [];
    drafts ??= [documentId, ...(yield* findOtherDrafts(documentId ?? ''))];
    return findings.filter((one) => drafts?.includes(one.documentId));
  }

  const isOfDraft = (one: Found): boolean => earlier?.includes(one.documentId ?? '') ?? false;

  return {
    ofThisBook,
    /** Of a draft before this text, as far as that has a place in a book. */
    isOfDraft,
    /** Without a place in a book, as notes have none, a text is known for a draft by its words alone. */
    *ofItsDrafts<One extends Found>(findings: readonly One[]): Steps<One[]> {
      if (!earlier) return yield* ofThisBook(findings);
      return findings.filter((one) => one.documentId === documentId || isOfDraft(one));
    },
    /** Also of parts that share no chapter with this text. */
    *ofThisNovel<One extends Found>(findings: readonly One[]): Steps<One[]> {
      if (!book) return yield* ofThisBook(findings);
      return findings.filter((one) => getBookOfText(one.documentId) === book);
    },
  };
}
export type OwnFindings = ReturnType<typeof openOwnFindings>;
