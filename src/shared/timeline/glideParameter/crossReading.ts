import { CLASS_ORDER, type ReadingClass } from '../../types/timeline/storyClock';
import type { CrossReading, LegReading, VoyageSpan } from '../../types/timeline/voyage';
import { readingWordOf } from './readingClasses';

export const voyageSpansFrom = (readings: readonly LegReading[]): VoyageSpan[] =>
  readings.flatMap(({ leg: { frameId, frameName, fromSeqIndex, toSeqIndex }, ...rates }) => {
    const slots = { measurement: rates.impliedRate, claim: rates.statedRate, assumption: rates.defaultRate };
    const readingClass = CLASS_ORDER.find((each) => slots[each].present);
    return readingClass ? { frameId, frameName, fromSeqIndex, toSeqIndex, readingClass } : [];
  });

interface DrawnLeg {
  s0: number;
  s1: number;
  readingClass: ReadingClass | null;
}

const differsOverSamePassage = (span: VoyageSpan, { s0, s1, readingClass }: DrawnLeg): boolean =>
  readingClass !== null &&
  readingClass !== span.readingClass &&
  Math.min(s0, s1) <= Math.max(span.fromSeqIndex, span.toSeqIndex) &&
  Math.max(s0, s1) >= Math.min(span.fromSeqIndex, span.toSeqIndex);

/** Points to a voyage that reads a drawn passage in another way, without preferring either reading. */
export function crossReadingFor(spans: readonly VoyageSpan[], drawn: readonly DrawnLeg[]): CrossReading | null {
  const hits = spans.filter((span) => drawn.some((leg) => differsOverSamePassage(span, leg)));
  const [pick] = CLASS_ORDER.flatMap((each) => hits.find(({ readingClass }) => readingClass === each) ?? []);
  if (!pick) return null;
  const word = readingWordOf(pick.readingClass);
  const title = `${pick.frameName}'s voyage records a ${word} rate over this same passage. It is a separate reading, not a correction — open the voyage to compare them.`;
  return { frameId: pick.frameId, word, title };
}
