import { normalizeQuote } from '../../../../../shared/facts/quotes/quoteFolding';
import { pieces } from '../../../kit/realSeries';

/** Telling whether a text stands in a book, by runs of words. */

export const SHINGLE = 8;
const FEWEST_WORDS = 3;
const LINE_LENGTH = 60;

const wordsOf = (foldedText: string): string[] => foldedText.split(' ').filter(Boolean);

export function shingles(foldedText: string): string[] {
  const words = wordsOf(foldedText);
  return words.slice(SHINGLE - 1).map((_, start) => words.slice(start, start + SHINGLE).join(' '));
}

export interface Book {
  folded: string;
  shingles: Set<string>;
}

/** Nothing matches across two manuscripts. */
export function bookOf(manuscripts: string[]): Book {
  const folded = manuscripts.map(normalizeQuote);
  return { folded: folded.join(' \0 '), shingles: new Set(folded.flatMap(shingles)) };
}

/** For each unit of a stored value, whether the book has it. A piece too short for a shingle is one unit. */
export const verbatim = (value: string, book: Book): boolean[] =>
  pieces(value).flatMap((piece) => {
    const folded = normalizeQuote(piece);
    const { length } = wordsOf(folded);
    if (length >= SHINGLE) return shingles(folded).map((shingle) => book.shingles.has(shingle));
    return length >= FEWEST_WORDS ? [book.folded.includes(folded)] : [];
  });

function gutenbergBody(text: string): string {
  const start = /\*\*\* ?START OF (THE|THIS) PROJECT GUTENBERG.*\r?\n?/i.exec(text);
  const body = start ? text.slice(start.index + start[0].length) : text;
  return body.slice(0, /\*\*\* ?END OF (THE|THIS) PROJECT GUTENBERG/i.exec(body)?.index);
}

function reflow(paragraph: string): string {
  const lines: string[] = [];
  for (const word of paragraph.split(/\s+/).filter(Boolean)) {
    const last = lines.at(-1);
    if (last !== undefined && last.length + 1 + word.length <= LINE_LENGTH) lines[lines.length - 1] += ` ${word}`;
    else lines.push(word);
  }
  return lines.join('\n');
}

/** The same words as another typesetter would print them. */
export function retypeset(text: string): string {
  let isInsideQuote = false;
  return gutenbergBody(text)
    .replaceAll('--', '—')
    .replaceAll('"', () => {
      isInsideQuote = !isInsideQuote;
      return isInsideQuote ? '“' : '”';
    })
    .replaceAll("'", '’')
    .split(/\n\s*\n/)
    .map(reflow)
    .join('\n\n');
}
