import {
  codePointAt,
  type IndexedText,
  indexCodePoints,
  sliceByCodepoint,
  stringPositionOf,
} from '../../common/codePoints';
import type { CodePointSpan, QuoteSpan } from '../../types/facts/citation';
import { foldTypography } from './quoteFolding';
import { firstPlaceFrom, originOf, type RewrittenText } from './rewrittenText';
import { isInsideWord } from './wordBoundary';
import { indexSkeleton } from './wordSkeleton';

/** A document made ready for many searches. What only some searches need is made when the first of them asks. */
export interface IndexedDocument {
  readonly content: IndexedText;
  readonly folded: RewrittenText;
  readonly skeleton: RewrittenText;
}

function indexDocument(text: string): IndexedDocument {
  let folded: RewrittenText | undefined;
  let skeleton: RewrittenText | undefined;
  return {
    content: indexCodePoints(text),
    get folded() {
      folded ??= foldTypography(text);
      return folded;
    },
    get skeleton() {
      skeleton ??= indexSkeleton(text);
      return skeleton;
    },
  };
}

/** A series of ten books stays indexed while its claims are settled; a novel takes some five megabytes. */
const KEPT_DOCUMENTS = 12;
const INDEX_CACHE = new Map<string, { text: string; document: IndexedDocument }>();

/** The index of a document. Whoever reads several series at once passes ids that tell their documents apart. */
export function indexFor(documentId: string, content: string): IndexedDocument {
  const entry = INDEX_CACHE.get(documentId);
  const document = entry?.text === content ? entry.document : indexDocument(content);
  // The string asked with is kept, not the equal one from before: comparing a novel with itself takes no time.
  INDEX_CACHE.delete(documentId);
  INDEX_CACHE.set(documentId, { text: content, document });
  for (const oldest of INDEX_CACHE.keys()) {
    if (INDEX_CACHE.size <= KEPT_DOCUMENTS) break;
    INDEX_CACHE.delete(oldest);
  }
  return document;
}

export const clearEvidenceCache = (): void => INDEX_CACHE.clear();

/** The places of a rewritten text that came from a span of the document, the end exclusive. */
export function placesOf(
  { content }: IndexedDocument,
  rewritten: RewrittenText,
  span: CodePointSpan,
): [number, number] {
  return [
    firstPlaceFrom(rewritten, stringPositionOf(content, span.charStart)),
    firstPlaceFrom(rewritten, stringPositionOf(content, span.charEnd)),
  ];
}

/**
 * Where a text occurs wholly between two places of a rewritten text, overlaps included, up to the given number of times.
 * What begins inside a word of the book is no occurrence: "happy with him" is not what "unhappy with him" says.
 */
export function findPlaces(
  { content }: IndexedDocument,
  rewritten: RewrittenText,
  sought: string,
  [from, to]: [number, number],
  atMost: number,
): number[] {
  // A slice shares the text's memory, and keeps the search from running on to the end of a novel.
  const stretch = rewritten.text.slice(from, to);
  const leadingBlanks = sought.startsWith(' ') ? 1 : 0;
  const places: number[] = [];
  for (let at = stretch.indexOf(sought); at !== -1; at = stretch.indexOf(sought, at + 1)) {
    if (isInsideWord(content.text, originOf(rewritten, from + at + leadingBlanks))) continue;
    places.push(from + at);
    if (places.length === atMost) break;
  }
  return places;
}

/** The document's own text behind the characters from `first` to `last` of a rewritten text. */
export function quoteAt(
  { content }: IndexedDocument,
  rewritten: RewrittenText,
  first: number,
  last: number,
): QuoteSpan {
  const charStart = codePointAt(content, originOf(rewritten, first));
  const charEnd = codePointAt(content, originOf(rewritten, last)) + 1;
  return { charStart, charEnd, quote: sliceByCodepoint(content, charStart, charEnd) };
}
