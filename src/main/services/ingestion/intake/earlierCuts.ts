import { codePointCount, type IndexedText, indexCodePoints } from '../../../../shared/common/codePoints';
import { groupBy } from '../../../../shared/common/groupBy';
import { isBlank, type Span, toLines } from '../../../../shared/common/textLines';
import { FULL_CHUNK_CHARS } from '../../../../shared/ingestion/chunkSize';
import type { DocumentChunk } from '../../../../shared/types/ingestion/chunk';
import { listPassageEnds, type PassageEnd } from '../../../db/queries/ingestion/ingestionChunks';
import { chunkDocument } from './chunker';

/**
 * A passage is paid for once, as long as it keeps its words. Cut by length alone, a paragraph that is put in would give all
 * passages after it other words. So a text is cut where the texts before it were, wherever it still says the same.
 */

/** So many characters tell one place of a text from all others. */
const END_LENGTH = 100;
/** Less than this is no passage of its own: it would stay one in all drafts to come. */
const LEAST_LENGTH = FULL_CHUNK_CHARS / 4;

interface Places {
  lineStarts: Set<number>;
  paragraphStarts: number[];
  /** The end of each line by the last words up to there; null where they stand twice. */
  lineEnds: Map<string, number | null>;
}

function findPlaces(content: IndexedText): Places {
  const places: Places = { lineStarts: new Set(), paragraphStarts: [], lineEnds: new Map() };
  let isAfterBlank = false;
  let position = 0;
  for (const line of toLines(content)) {
    places.lineStarts.add(line.start);
    if (isAfterBlank) places.paragraphStarts.push(line.start);
    isAfterBlank = isBlank(line);
    if (!isAfterBlank) {
      const written = line.text.trimEnd();
      const end = position + written.length;
      const words = content.text.slice(Math.max(0, end - END_LENGTH), end);
      places.lineEnds.set(words, places.lineEnds.has(words) ? null : line.start + codePointCount(written));
    }
    position += line.text.length + 1;
  }
  return places;
}

/** The earlier passages that stand in a text as they were. Of two that overlap, the one whose text has more of them there. */
function findUnchanged({ lineStarts, lineEnds }: Places, earlier: readonly PassageEnd[]): Span[] {
  function find({ length, ending }: PassageEnd): Span[] {
    const words = ending.trimEnd();
    const end = (lineEnds.get(words.slice(-END_LENGTH)) ?? Number.NaN) + ending.length - words.length;
    return lineStarts.has(end - length) ? [{ start: end - length, end }] : [];
  }
  const byText = [...groupBy(earlier, ({ documentId }) => documentId).values()].map((ends) => ends.flatMap(find));
  const unchanged: Span[] = [];
  for (const { start, end } of byText.sort((one, other) => other.length - one.length).flat()) {
    if (!unchanged.some((other) => other.start < end && start < other.end)) unchanged.push({ start, end });
  }
  return unchanged;
}

/** The borders of these passages, without those between two that fit into one, and with one more where a crumb would be left. */
function cutsBetween(unchanged: readonly Span[], { paragraphStarts }: Places): Set<number> {
  const borders = [...new Set(unchanged.flatMap(({ start, end }) => [start, end]))].sort((a, b) => a - b);
  const cuts = new Set<number>();
  let last = 0;
  for (const [at, border] of borders.entries()) {
    if ((borders[at + 1] ?? Number.POSITIVE_INFINITY) - last <= FULL_CHUNK_CHARS) continue;
    const rest = (border - last) % FULL_CHUNK_CHARS;
    if (border - last > FULL_CHUNK_CHARS && rest < LEAST_LENGTH) {
      const middle = border - (FULL_CHUNK_CHARS + rest) / 2;
      cuts.add(Math.min(border, paragraphStarts.find((start) => start >= middle) ?? border));
    }
    cuts.add(border);
    last = border;
  }
  return cuts;
}

export function cutLikeEarlierTexts(text: string): DocumentChunk[] {
  const places = findPlaces(indexCodePoints(text));
  const unchanged = findUnchanged(places, listPassageEnds(END_LENGTH * 2));
  return chunkDocument(text, { cuts: cutsBetween(unchanged, places) });
}
