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
  const kept: TextRange[] = [];
  for (const range of ranges) {
    const { start, end } = range;
    if (start >= (kept.at(-1)?.end ?? span.start) && start < end && end <= span.end) kept.push(range);
  }
  return kept;
}
