import type { CodePointSpan } from '../../types/facts/citation';
import type { ChapterPlace } from '../toldOrder';

/** As much of a document as a model is shown at once. */
export type AnchorWindow = CodePointSpan;

/** The size of a window in a document that has no chapters. */
export const SPINELESS_WINDOW_CP = 12000;

type Spans = readonly Pick<ChapterPlace, 'charStart' | 'charEnd'>[];

function cutWindows(length: number, chapters: Spans): AnchorWindow[] {
  if (chapters.length > 0) {
    return chapters.map(({ charStart, charEnd }) => ({ charStart: charStart ?? 0, charEnd: charEnd ?? length }));
  }
  return Array.from({ length: Math.max(1, Math.ceil(length / SPINELESS_WINDOW_CP)) }, (_, index) => ({
    charStart: index * SPINELESS_WINDOW_CP,
    charEnd: Math.min((index + 1) * SPINELESS_WINDOW_CP, length),
  }));
}

/** The citation's window, or else the last, and then up to `lookback` before it: a hint comes before what it hints at. */
export function windowsToWalk(
  { length, chapters }: { length: number; chapters: Spans },
  citationAt: number | null,
  lookback: number,
): AnchorWindow[] {
  const windows = cutWindows(length, chapters);
  const cited = windows.findIndex(
    ({ charStart, charEnd }) => citationAt !== null && charStart <= citationAt && citationAt < charEnd,
  );
  const upToCited = cited === -1 ? windows : windows.slice(0, cited + 1);
  return upToCited.reverse().filter((_, stepsBack) => stepsBack <= lookback);
}
