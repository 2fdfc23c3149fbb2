import { indexFor } from '../../facts/quotes/documentIndex';
import { locateQuote } from '../../facts/quotes/quoteLocator';
import { recoverQuoteOutcome, splitElidedQuote } from '../../facts/quotes/quoteRecovery';
import { skeletonText } from '../../facts/quotes/wordSkeleton';
import type { AbsentClass, LocatedVia } from '../../types/disclosure/anchoring';
import type { AnchorWindow } from './windows';

/** Where words stand in a book. A change to what counts as found takes a new `ANCHOR_SEAM_REVISION`. */

export type LocateOutcome = { found: 'unique'; offset: number; via: LocatedVia } | { found: 'ambiguous' | 'absent' };

/** A shorter quotation is a name or a phrase, and would be found by chance. */
const LEAST_RUN_LENGTH = 12;
/** What is never closed matches too, up to the end, or it would be read again from each mark in it. */
const QUOTED_RUN = new RegExp(`["“'‘]([^"”'’]{${LEAST_RUN_LENGTH},})(["”'’]|$)`, 'g');

/** What a sentence quotes, longest first. */
export function quotedRuns(value: string): string[] {
  const quotations = [...value.matchAll(QUOTED_RUN)].filter(([, , closing]) => closing);
  const runs = new Set(quotations.map(([, inner = '']) => inner.trim()));
  return [...runs].filter(({ length }) => length >= LEAST_RUN_LENGTH).sort((a, b) => b.length - a.length);
}

/** Forgives punctuation, then cuts, and never looks outside the window. The words have to be the book's, all of them. */
function recoverTier(documentId: string, content: string, candidate: string, window: AnchorWindow): LocateOutcome {
  const { outcome, hit } = recoverQuoteOutcome(documentId, content, candidate, window);
  if (outcome === 'ambiguous') return { found: 'ambiguous' };
  if (hit) return { found: 'unique', offset: hit.charStart, via: 'recovered' };
  const segments = splitElidedQuote(documentId, content, candidate, window) ?? [];
  const words = skeletonText(segments.map(({ quote }) => quote).join(' '));
  return segments[0] && words === skeletonText(candidate)
    ? { found: 'unique', offset: segments[0].charStart, via: 'elided' }
    : { found: 'absent' };
}

export function locate(
  documentId: string,
  content: string,
  candidate: string,
  window?: AnchorWindow,
  recover = false,
): LocateOutcome {
  const find = (refuseAmbiguous: boolean) =>
    locateQuote(documentId, content, candidate, window, { confine: window !== undefined, refuseAmbiguous });
  if (!find(false))
    return recover && window ? recoverTier(documentId, content, candidate, window) : { found: 'absent' };
  const span = find(true);
  return span ? { found: 'unique', offset: span.charStart, via: 'strict' } : { found: 'ambiguous' };
}

/** The longest quotation of a sentence that the book holds decides, also when it stands there twice. */
export function locateQuotedRun(documentId: string, content: string, value: string): LocateOutcome {
  for (const run of quotedRuns(value)) {
    const outcome = locate(documentId, content, run);
    if (outcome.found !== 'absent') return outcome;
  }
  return { found: 'absent' };
}

/** Why words could not be placed in their window. */
export function classifyAbsent(documentId: string, content: string, candidate: string): AbsentClass {
  if (locateQuote(documentId, content, candidate)) return 'outside-window';
  const words = skeletonText(candidate).trim();
  return words !== '' && indexFor(documentId, content).skeleton.text.includes(words) ? 'typography' : 'invented';
}
