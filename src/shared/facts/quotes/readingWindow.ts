import { stringPositionOf } from '../../common/codePoints';
import { indexFor } from './documentIndex';

export interface ReadingWindow {
  contextStart: number;
  contextEnd: number;
}

const SENTENCE_END = /[.!?…]/;
const TRAILING_CLOSER = /["'”’)\]»]/;
const SPACE = /\s/;

/**
 * Widens a span by `minChars` code points on each side and on to whole sentences or paragraphs, looking at most
 * `maxScan` further; where none ends there, it stops between two words.
 */
export function expandToReadingWindow(
  documentId: string,
  content: string,
  charStart: number,
  charEnd: number,
  minChars = 400,
  maxScan = 1200,
): ReadingWindow {
  const document = indexFor(documentId, content).content;
  const at: CharacterAt = (offset) => (offset < 0 ? '' : document.text.charAt(stringPositionOf(document, offset)));
  const from = Math.min(Math.max(charStart, 0), document.length);
  const to = Math.min(Math.max(charEnd, from), document.length);
  const start = Math.max(0, from - minChars);
  const end = Math.min(document.length, to + minChars);
  return {
    contextStart: openingEdge(at, start, Math.max(0, start - maxScan)),
    contextEnd: closingEdge(at, end, Math.min(document.length, end + maxScan)),
  };
}

/** The character at a code-point offset; empty outside the document. */
type CharacterAt = (offset: number) => string;

function openingEdge(at: CharacterAt, start: number, floor: number): number {
  for (let edge = start; edge > floor; edge -= 1) {
    if (!SPACE.test(at(edge - 1))) continue;
    if (at(edge - 1) === '\n' && at(edge - 2) === '\n') return edge;
    let last = edge - 2;
    while (TRAILING_CLOSER.test(at(last))) last -= 1;
    if (SENTENCE_END.test(at(last))) return edge;
  }
  let edge = start;
  while (edge > 0 && !SPACE.test(at(edge - 1))) edge -= 1;
  return edge;
}

function closingEdge(at: CharacterAt, end: number, ceiling: number): number {
  for (let last = end; last < ceiling; last += 1) {
    if (!SENTENCE_END.test(at(last))) continue;
    let edge = last + 1;
    while (TRAILING_CLOSER.test(at(edge))) edge += 1;
    if (at(edge) === '' || SPACE.test(at(edge))) return edge;
  }
  let edge = end;
  while (at(edge) !== '' && !SPACE.test(at(edge))) edge += 1;
  return edge;
}
