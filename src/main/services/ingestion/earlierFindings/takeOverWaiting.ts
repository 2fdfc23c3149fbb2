import { finishAtOnce, type Steps } from '../../../../shared/common/steps';
import { sumOf } from '../../../../shared/common/sums';
import { locateQuote } from '../../../../shared/facts/quotes/quoteLocator';
import type { CodePointSpan } from '../../../../shared/types/facts/citation';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import { isInBook } from '../../../../shared/types/sections/section';
import { inTransaction } from '../../../db/database';
import { getDocument, listEarlierDrafts } from '../../../db/queries/facts/documents';
import {
  deleteCandidates,
  getCandidate,
  insertCandidate,
  listCandidatesByDocument,
  listIdsWaitingIn,
  updateCandidateStatusBulk,
  withoutQuotes,
} from '../../../db/queries/ingestion/candidates';
import { getChunk, listChunkSpans } from '../../../db/queries/ingestion/ingestionChunks';
import { listTextsBeside } from '../../../db/queries/sections/chapterSpans';
import { listSpans } from '../chapters/chapterSpine/readChapters';
import { identitiesOf, isCorrected, underHers } from '../findings/corrections';
import { chunksOf } from './joinWaiting';
import { findPassages, findQuoted } from './samePassages';

interface EarlierPassage {
  /** The one of the later text that says the same, or at least this. */
  next(quote?: string): string | undefined;
  /** Whether the book still shows this from there, the later text being a part of it. */
  isShown(quote?: string): boolean;
  /** Whether her novel has this no longer. What stands in no chapter, as a foreword, goes only with its text. */
  isCut(quote?: string): boolean;
}

/**
 * Tells what stands in these chapters of a text. Goes by quotation, not by passage like `isStillShown`: a passage may reach from
 * a revised chapter into others.
 */
export function openChapters(text: string, isMeant: (number: number) => boolean = isInBook) {
  const chapters = listSpans(text).filter(({ number }) => isMeant(number));
  const countWithin = ({ charStart: from, charEnd: to }: CodePointSpan): number =>
    sumOf(chapters, ({ charStart, charEnd }) =>
      Math.max(0, Math.min(to, charEnd ?? 0) - Math.max(from, charStart ?? 0)),
    );
  return (passage: CodePointSpan, quote = ''): boolean => {
    const within = countWithin(passage);
    if (within === 0 || within === passage.charEnd - passage.charStart) return within > 0;
    const found = locateQuote(text, getDocument(text)?.content ?? '', quote, passage) ?? passage;
    return countWithin({ charStart: found.charStart, charEnd: found.charStart + 1 }) > 0;
  };
}

/** What waits for a part of a novel may be quoted from others as well, so each passage is looked up in its own text. */
function openPassages(documentId: string) {
  const passages = new Map<string, EarlierPassage>();
  return {
    get: (id?: string | null): EarlierPassage | undefined => passages.get(id ?? ''),
    /** To be done for a candidate before anything of it is looked up. */
    *read({ sourceChunkId, fieldProvenance }: IngestionCandidate): Steps<void> {
      for (const id of chunksOf(sourceChunkId, fieldProvenance)) {
        const text = !passages.has(id) && getChunk(id)?.documentId;
        if (!text) continue;
        const next = yield* findPassages(documentId, text);
        const isShown = openChapters(text);
        const isOut = openChapters(text, (number) => !isInBook(number));
        const isReplaced = getDocument(text)?.replacedBy !== null;
        for (const span of listChunkSpans(text))
          passages.set(span.id, {
            next: (quote) => next.get(span.id) ?? findQuoted(documentId, quote),
            isShown: (quote) => isShown(span, quote),
            isCut: (quote) => isOut(span, quote) || (isReplaced && !isShown(span, quote)),
          });
      }
    },
  };
}
type Passages = ReturnType<typeof openPassages>;

type Entry = Partial<FieldProvenanceEntry>;

/** Tells what was quoted from where neither her novel nor the text has it. */
const openCut =
  (passages: Passages) =>
  ({ sourceChunkId, quote }: Entry): boolean => {
    const passage = passages.get(sourceChunkId);
    return !!passage?.isCut(quote) && !passage.next(quote);
  };

/** Whether only that told of it. */
function isCut({ sourceChunkId, fieldProvenance }: IngestionCandidate, passages: Passages): boolean {
  const own = { sourceChunkId: sourceChunkId ?? undefined };
  const quoted: Entry[] = fieldProvenance.length > 0 ? fieldProvenance : [{}];
  return quoted.map((entry) => ({ ...own, ...entry })).every(openCut(passages));
}

/** What a cut chapter told stays behind, or the finding would wait a second time for it. */
function withoutCut(waiting: IngestionCandidate, passages: Passages): IngestionCandidate {
  const isGone = openCut(passages);
  if (!waiting.fieldProvenance.some(isGone)) return waiting;
  const left = withoutQuotes(waiting, isGone);
  const sourceChunkId = left.fieldProvenance.find((entry) => entry.sourceChunkId)?.sourceChunkId;
  return { ...waiting, ...left, sourceChunkId: sourceChunkId ?? waiting.sourceChunkId };
}

/** Its quotations where the text has them now. Null where it has none. */
function quoteFrom({ sourceChunkId: own, fieldProvenance: entries }: IngestionCandidate, passages: Passages) {
  const ownQuote = entries.find(({ sourceChunkId = own }) => sourceChunkId === own)?.quote;
  const nextOf = (id?: string | null, quote?: string): string | undefined =>
    passages.get(id)?.isShown(quote) ? undefined : passages.get(id)?.next(quote);
  const moved = entries.map(({ sourceChunkId, quote }) => nextOf(sourceChunkId, quote));
  const sourceChunkId = [nextOf(own, ownQuote), ...moved].find(Boolean);
  const fieldProvenance = entries.map((entry, at) => ({ ...entry, sourceChunkId: moved[at] ?? entry.sourceChunkId }));
  return sourceChunkId ? { sourceChunkId, fieldProvenance } : null;
}

/** What the text was found to say itself, by what it tells of: two ties of the same people may have one title. */
function openOwnFindings(documentId: string) {
  const ids = new Map<string, Set<string>>();
  const idsOf = (identity: string): Set<string> => ids.get(identity) ?? new Set();
  function add(one: IngestionCandidate): void {
    for (const identity of identitiesOf(one)) ids.set(identity, idsOf(identity).add(one.id));
  }
  listCandidatesByDocument(documentId).forEach(add);
  return {
    add,
    listSame(waiting: IngestionCandidate): IngestionCandidate[] {
      const same = new Set(identitiesOf(waiting).flatMap((identity) => [...idsOf(identity)]));
      return [...same].flatMap((id) => getCandidate(id) ?? []);
    },
  };
}

interface Reading {
  /** The text was read before it was known for a draft: what it was found to say is waiting, or ruled on, already. */
  isRead?: boolean;
}

interface TakingOver extends Reading {
  passages: Passages;
  own: ReturnType<typeof openOwnFindings>;
}

function takeOver(id: string, documentId: string, { passages, own, isRead }: TakingOver): void {
  const waiting = getCandidate(id);
  if (waiting?.status !== 'pending') return;
  if (isCut(waiting, passages)) {
    // What she has typed about it stays in her view.
    if (!isCorrected(waiting)) updateCandidateStatusBulk([id], 'superseded');
    return;
  }
  const left = withoutCut(waiting, passages);
  const quoted = quoteFrom(left, passages);
  if (!quoted) {
    if (left === waiting) return;
    deleteCandidates([id]);
    insertCandidate(left, id);
    return;
  }
  const same = own.listSame(waiting);
  const isRuledOn = isRead && same.some(({ status }) => status !== 'superseded');
  const found = same.find(({ status }) => status === 'pending');
  if (found && isCorrected(waiting)) {
    deleteCandidates([found.id]);
    insertCandidate({ ...underHers(found, waiting), status: 'pending' }, found.id);
  } else if (!found && !isRuledOn) own.add({ ...waiting, id: insertCandidate({ ...left, ...quoted, documentId }) });
  updateCandidateStatusBulk([id], 'superseded');
}

/**
 * What waits for the author from the drafts that a text has replaced goes over to the text's own passages, where a new
 * answer withdraws it like that of an earlier reading. The old passages keep it as superseded: it shows that they were read.
 */
export function* takeOverInSteps(documentId: string, reading: Reading = {}): Steps<void> {
  const ids = [...listEarlierDrafts(documentId), ...listTextsBeside(documentId)].flatMap(listIdsWaitingIn);
  if (ids.length === 0) return;
  const passages = openPassages(documentId);
  const own = openOwnFindings(documentId);
  for (const id of ids) {
    const waiting = getCandidate(id);
    if (waiting) yield* passages.read(waiting);
    inTransaction(() => takeOver(id, documentId, { ...reading, passages, own }));
    yield;
  }
}

/** For what has come to wait in an earlier draft since the book followed the text. */
export const takeOverWaiting = (documentId: string): void => finishAtOnce(takeOverInSteps(documentId));
