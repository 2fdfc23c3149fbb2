import { finishAtOnce, type Steps } from '../../../../shared/common/steps';
import { locateQuote } from '../../../../shared/facts/quotes/quoteLocator';
import { inTransaction } from '../../../db/database';
import { listDocumentHeads, listEarlierDrafts } from '../../../db/queries/facts/documents';
import {
  deleteCandidates,
  getCandidate,
  insertCandidate,
  listCandidatesByDocument,
  listIdsWaitingIn,
  updateCandidateStatusBulk,
  withoutQuotes,
} from '../../../db/queries/ingestion/candidates';
import { getChunk } from '../../../db/queries/ingestion/ingestionChunks';
import { getChapterShowing, listTextsBeside, resolveChapterAt } from '../../../db/queries/sections/chapterSpans';
import { identitiesOf, isCorrected, underHers } from '../findings/corrections';
import { contentOf } from '../findings/quotedEvidence';
import { chunksOf } from './joinWaiting';
import { findPassages, findQuoted } from './samePassages';

/**
 * In which passage something stands now: still its own, or one of the text that says the same, or at least what is quoted. Null for
 * what neither the text nor her novel has any longer. Goes by quotation, not by passage like `isStillShown`: a passage may reach from
 * a revised chapter into others.
 */
function* openPlaces(documentId: string, texts: ReturnType<typeof listDocumentHeads>) {
  const next = new Map<string, string>();
  for (const text of texts) for (const [id, now] of yield* findPassages(documentId, text.id)) next.set(id, now);
  // A card may also quote a text that is no draft of this one.
  const replaced = new Set(listDocumentHeads().flatMap((one) => (one.replacedBy ? one.id : [])));
  return (id: string, quote?: string): string | null => {
    const passage = getChunk(id);
    if (!passage || passage.documentId === documentId) return id;
    const text = passage.documentId;
    const { charStart } = locateQuote(text, contentOf(text), quote ?? '', passage) ?? passage;
    if (getChapterShowing(text, charStart)) return id;
    // What stands in no chapter, as a foreword, goes only with its text.
    const hasLeft = replaced.has(text) || resolveChapterAt(text, charStart) !== null;
    return next.get(id) ?? findQuoted(documentId, quote) ?? (hasLeft ? null : id);
  };
}

interface Opened {
  /** The text was read before it was known for a draft: what it was found to say is waiting, or ruled on, already. */
  isRead: boolean;
  placeOf(id: string, quote?: string): string | null;
  /** What the text was found to say itself, by what it tells of: two ties of the same people may have one title. */
  own: Map<string, string>;
}

function takeOver(id: string, documentId: string, { placeOf, own, isRead }: Opened): void {
  const waiting = getCandidate(id);
  if (waiting?.status !== 'pending') return;
  const { sourceChunkId = null, fieldProvenance: entries } = waiting;
  const places = new Map(entries.map((one) => [one, placeOf(one.sourceChunkId ?? sourceChunkId ?? '', one.quote)]));
  const all = entries.length > 0 ? [...places.values()] : [placeOf(sourceChunkId ?? '')];
  const left = all.filter((place) => place !== null);
  if (left.length === 0) {
    // What she has typed about it stays in her view.
    if (!isCorrected(waiting)) updateCandidateStatusBulk([id], 'superseded');
    return;
  }
  const before = chunksOf([waiting]);
  const moved = left.find((place) => !before.has(place));
  if (!moved && left.length === all.length) return;

  // What a cut chapter told stays behind, or the finding would wait a second time for it.
  const told = withoutQuotes(waiting, (entry) => places.get(entry) === null);
  const fieldProvenance = told.fieldProvenance.map((entry) => ({
    ...entry,
    sourceChunkId: entry.sourceChunkId && (places.get(entry) ?? undefined),
  }));
  const card = { ...waiting, ...told, fieldProvenance, sourceChunkId: moved ?? left[0] };
  deleteCandidates([id]);
  if (!moved) {
    insertCandidate(card, id);
    return;
  }
  // It shows that the old passages were read.
  insertCandidate({ ...waiting, status: 'superseded' });
  const same = identitiesOf(waiting).flatMap((identity) => getCandidate(own.get(identity) ?? '') ?? []);
  const isRuledOn = isRead && same.some(({ status }) => status !== 'superseded');
  const found = same.find(({ status }) => status === 'pending');
  if (found ? !isCorrected(waiting) : isRuledOn) return;
  if (found) deleteCandidates([found.id]);
  // Under the same id, or what she is typing about it at this moment would be lost.
  insertCandidate(found ? underHers(found, waiting) : { ...card, documentId }, id);
  for (const identity of identitiesOf(waiting)) own.set(identity, id);
}

/**
 * What waits for the author from the drafts that a text has replaced goes over to the text's own passages, where a new
 * answer withdraws it like that of an earlier reading.
 */
export function* takeOverInSteps(documentId: string, { isRead = false } = {}): Steps<void> {
  const others = [...listEarlierDrafts(documentId), ...listTextsBeside(documentId)];
  // The oldest first, or it would be left to chance which of two models' findings stays.
  const texts = listDocumentHeads().filter((text) => others.includes(text.id));
  const ids = texts.reverse().flatMap((text) => listIdsWaitingIn(text.id));
  if (ids.length === 0) return;
  const placeOf = yield* openPlaces(documentId, texts);
  const ruledFirst = listCandidatesByDocument(documentId).sort(
    (one, other) => Number(one.status === 'pending') - Number(other.status === 'pending'),
  );
  const own = new Map(ruledFirst.flatMap((one) => identitiesOf(one).map((identity) => [identity, one.id])));
  for (const id of ids) {
    inTransaction(() => takeOver(id, documentId, { isRead, placeOf, own }));
    yield;
  }
}

/** For what has come to wait in an earlier draft since the book followed the text. */
export const takeOverWaiting = (documentId: string): void => finishAtOnce(takeOverInSteps(documentId));
