import type { CodePointSpan, QuoteSpan } from '../../types/facts/citation';
import { findPlaces, indexFor, placesOf, quoteAt } from './documentIndex';
import { normalizeQuote } from './quoteFolding';

interface LocatorRules {
  /** Accepts only what lies wholly inside the window. */
  confine?: boolean;
  /** Accepts nothing that the quote could mean twice. */
  refuseAmbiguous?: boolean;
}

/**
 * Finds a model's quote in the book, forgiving typography and line breaks and nothing else. An occurrence that begins
 * inside the window is preferred to one elsewhere.
 */
export function locateQuote(
  documentId: string,
  content: string,
  quote: string,
  window?: CodePointSpan | null,
  { confine = false, refuseAmbiguous = false }: LocatorRules = {},
): QuoteSpan | null {
  const sought = normalizeQuote(quote);
  if (sought === '' || (confine && !window)) return null;
  const document = indexFor(documentId, content);
  const { folded } = document;

  const find = (from: number, to: number) => findPlaces(document, folded, sought, [from, to], refuseAmbiguous ? 2 : 1);
  const theOnly = ([place, another]: number[]) =>
    place === undefined || another !== undefined ? null : quoteAt(document, folded, place, place + sought.length - 1);

  if (window) {
    const [from, to] = placesOf(document, folded, window);
    const inWindow = find(from, confine ? to : to + sought.length - 1);
    if (confine || inWindow.length > 0) return theOnly(inWindow);
  }
  return theOnly(find(0, folded.text.length));
}
