import { countLeading } from './binarySearch';

/**
 * Stored offsets count Unicode code points; a JavaScript string counts an emoji as two. This module alone turns the one
 * into the other.
 */
export interface IndexedText {
  text: string;
  /** In code points. */
  length: number;
  /** Where in the string the characters stand that take two places: none in most manuscripts. */
  wide: readonly number[];
}

/** Reads a text once, so that any number of its offsets can be looked up; a whole novel takes a millisecond. */
export function indexCodePoints(text: string): IndexedText {
  const wide = Array.from(text.matchAll(/[\u{10000}-\u{10ffff}]/gu), ({ index }) => index);
  return { text, length: text.length - wide.length, wide };
}

export const codePointCount = (text: string): number => indexCodePoints(text).length;

/** Where a code point begins in the string. An offset outside the text gives its nearer end. */
export function stringPositionOf({ length, wide }: IndexedText, codePoint: number): number {
  const offset = Math.min(Math.max(codePoint, 0), length);
  return offset + countLeading(wide.length, (before) => (wide[before] as number) - before < offset);
}

/** The offset of the code point that stands at a place in the string, also at the second place of a wide one. */
export function codePointAt({ text, wide }: IndexedText, stringPosition: number): number {
  const position = Math.min(Math.max(stringPosition, 0), text.length);
  return position - countLeading(wide.length, (before) => (wide[before] as number) < position);
}

/** The beginning of a text, in places of the string. Half a character at the cut would be stored as another one. */
export const beginningOf = (text: string, atMost: number): string =>
  text.slice(0, atMost).replace(/[\ud800-\udbff]$/, '');

/** The code points from `start` up to, not including, `end`. Index a text from which you cut more than once. */
export function sliceByCodepoint(content: string | IndexedText, start: number, end: number): string {
  const indexed = typeof content === 'string' ? indexCodePoints(content) : content;
  return start < end ? indexed.text.slice(stringPositionOf(indexed, start), stringPositionOf(indexed, end)) : '';
}
