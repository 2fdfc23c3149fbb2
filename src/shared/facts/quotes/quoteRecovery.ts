import { sliceByCodepoint } from '../../common/codePoints';
import type { CodePointSpan, QuoteSpan } from '../../types/facts/citation';
import { findPlaces, type IndexedDocument, indexFor, placesOf, quoteAt } from './documentIndex';
import { skeletonText, skeletonWords } from './wordSkeleton';

/**
 * Finds the book's text behind a claim whose words are right and whose punctuation, emphasis or cuts are not. It never
 * looks outside the window that it is given, and refuses whenever the words could mean two places.
 */

/** A span as rows keep it, where either end may be missing. */
export type PossibleSpan = { [End in keyof CodePointSpan]: number | null } | null | undefined;

export const isSpan = (window: PossibleSpan): window is CodePointSpan =>
  Number.isFinite(window?.charStart) && Number.isFinite(window?.charEnd);

export interface RecoveryOutcome {
  outcome: 'recovered' | 'ambiguous' | 'no-match';
  hit: QuoteSpan | null;
  matchCount: number;
  /** The places that an ambiguous claim could mean, for a person to choose from. */
  candidates: QuoteSpan[];
}

const MAX_COUNTED_HITS = 25;
const MIN_UNORDERED_WORDS = 2;
/** The longest speech tag that a quote of dialogue may leave out. */
const MAX_TAG_WORDS = 4;

/** What a model puts where it leaves something out. */
const ELISION = /\[\s*(?:\.{2,}|…)\s*\]|\.{2,}|…|-{2,}/g;

const SPEECH_VERB =
  /^(?:said|says|say|cried|asked|answered|replied|returned|remarked|exclaimed|shouted|shrieked|whispered|murmured|continued|added|observed|resumed|repeated|declared|went|began|muttered|growled|demanded|interrupted|responded|called)$/;

function findSkeleton(document: IndexedDocument, sought: string, window: CodePointSpan, atMost: number): QuoteSpan[] {
  const { skeleton } = document;
  const [from, to] = placesOf(document, skeleton, window);
  // The blanks around the words may lie outside the window, the words may not.
  return findPlaces(document, skeleton, sought, [from - 1, to + 1], atMost).map((place) =>
    quoteAt(document, skeleton, place + 1, place + sought.length - 2),
  );
}

export function recoverQuoteOutcome(
  documentId: string,
  content: string,
  claimed: string,
  window: PossibleSpan,
): RecoveryOutcome {
  const sought = skeletonText(claimed);
  const spans = isSpan(window) ? findSkeleton(indexFor(documentId, content), sought, window, MAX_COUNTED_HITS) : [];
  if (spans.length > 1) return { outcome: 'ambiguous', hit: null, matchCount: spans.length, candidates: spans };
  const [hit] = spans;
  return hit && skeletonText(hit.quote) === sought
    ? { outcome: 'recovered', hit, matchCount: 1, candidates: [] }
    : { outcome: 'no-match', hit: null, matchCount: spans.length, candidates: [] };
}

export const recoverQuote = (
  documentId: string,
  content: string,
  claimed: string,
  window: PossibleSpan,
): QuoteSpan | null => recoverQuoteOutcome(documentId, content, claimed, window).hit;

/** The one place in the window that holds a skeleton; null also when there are two. */
function uniqueSegment(document: IndexedDocument, sought: string, window: CodePointSpan): QuoteSpan | null {
  const [hit, another] = findSkeleton(document, sought, window, 2);
  return hit && !another && skeletonText(hit.quote) === sought ? hit : null;
}

/** The pieces of a claim between its elision marks, those without words left out. */
export const piecesOf = (claimed: string): string[] =>
  claimed.split(ELISION).filter((piece) => skeletonWords(piece).length > 0);

/** An elided claim whose pieces follow one another in the book as they do in the claim. */
export function splitElidedQuote(
  documentId: string,
  content: string,
  claimed: string,
  window: PossibleSpan,
): QuoteSpan[] | null {
  const pieces = piecesOf(claimed);
  if (!isSpan(window) || pieces.length < 2) return null;
  const document = indexFor(documentId, content);
  const spans: QuoteSpan[] = [];
  let charStart = window.charStart;
  for (const piece of pieces) {
    const span = uniqueSegment(document, skeletonText(piece), { charStart, charEnd: window.charEnd });
    if (!span) return null;
    spans.push(span);
    charStart = span.charEnd;
  }
  return spans;
}

/** An elided claim whose pieces stand in the book in another order. A dash marks a cut in one sentence, never this. */
export function splitUnorderedElision(
  documentId: string,
  content: string,
  claimed: string,
  window: PossibleSpan,
): QuoteSpan[] | null {
  const marks = claimed.match(ELISION) ?? [];
  const pieces = piecesOf(claimed);
  if (!isSpan(window) || pieces.length < 2 || marks.some((mark) => mark.includes('-'))) return null;
  if (pieces.some((piece) => skeletonWords(piece).length < MIN_UNORDERED_WORDS)) return null;
  const document = indexFor(documentId, content);
  const spans: QuoteSpan[] = [];
  for (const piece of pieces) {
    const span = uniqueSegment(document, skeletonText(piece), window);
    if (!span) return null;
    spans.push(span);
  }
  spans.sort((a, b) => a.charStart - b.charStart);
  const overlaps = spans.some((span, index) => span.charStart < (spans[index - 1]?.charEnd ?? 0));
  return overlaps ? null : spans;
}

/** A line of dialogue quoted without the speech tag in its middle: the halves around the tag, if only one cut works. */
export function splitSpeechTagQuote(
  documentId: string,
  content: string,
  claimed: string,
  window: PossibleSpan,
): [QuoteSpan, QuoteSpan] | null {
  const words = skeletonWords(claimed);
  if (!isSpan(window) || words.length < 4) return null;
  const document = indexFor(documentId, content);
  let halves: [QuoteSpan, QuoteSpan] | null = null;
  for (let cut = 2; cut <= words.length - 2; cut += 1) {
    const beginning = ` ${words.slice(0, cut).join(' ')} `;
    // A longer one isn't there either.
    if (findSkeleton(document, beginning, window, 1).length === 0) break;
    const head = uniqueSegment(document, beginning, window);
    const tail = head && uniqueSegment(document, ` ${words.slice(cut).join(' ')} `, window);
    if (!head || !tail || tail.charStart < head.charEnd) continue;
    if (!isSpeechTag(skeletonWords(sliceByCodepoint(document.content, head.charEnd, tail.charStart)))) continue;
    if (halves) return null;
    halves = [head, tail];
  }
  return halves;
}

/** Whether lower-cased words that a quote leaves out can be a speech tag, such as "he shouted". */
export const isSpeechTag = (words: string[]): boolean =>
  words.length <= MAX_TAG_WORDS && words.some((word) => SPEECH_VERB.test(word));
