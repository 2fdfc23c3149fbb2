import type { QuoteSpan } from '../../../shared/types/facts/citation';

/** Code points counted the slow and obvious way, to prove what the application counts quickly. */

export const cpOf = (text: string, stringPosition: number): number => [...text.slice(0, stringPosition)].length;

export const cpSlice = (text: string, start: number, end: number): string => [...text].slice(start, end).join('');

/** Whether a located quote is the document's own text at its span. */
export const slicesBack = (text: string, { charStart, charEnd, quote }: QuoteSpan): boolean =>
  cpSlice(text, charStart, charEnd) === quote;
