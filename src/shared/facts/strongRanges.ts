import { indexCodePoints, stringPositionOf } from '../common/codePoints';
import type { CitationReviewListing, CodePointSpan } from '../types/facts/citation';

/** A stretch of a string by its positions, the end exclusive. */
export interface TextRange {
  start: number;
  end: number;
}

/**
 * The ranges that can be set in bold inside a span, in the caller's order. One that crosses an edge of the span, or
 * begins before the last one has ended, is dropped whole.
 */
export function strongRangesWithin(span: TextRange, ranges: readonly TextRange[]): TextRange[] {
  const strongRanges: TextRange[] = [];
  for (const range of ranges) {
    const { start, end } = range;
    if (start >= (strongRanges.at(-1)?.end ?? span.start) && start < end && end <= span.end) strongRanges.push(range);
  }
  return strongRanges;
}

/** Where a passage inside a claim's span stands in the text that is shown around that span. */
export function rangeInContext(
  claim: Pick<CitationReviewListing, 'charStart' | 'spanText' | 'spanStartInContext'>,
  passage: CodePointSpan,
): TextRange {
  const span = indexCodePoints(claim.spanText);
  const positionOf = (codePoint: number): number =>
    claim.spanStartInContext + stringPositionOf(span, codePoint - (claim.charStart ?? 0));
  return { start: positionOf(passage.charStart), end: positionOf(passage.charEnd) };
}
