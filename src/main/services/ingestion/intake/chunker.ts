import { countLeading } from '../../../../shared/common/binarySearch';
import {
  codePointAt,
  codePointCount,
  type IndexedText,
  indexCodePoints,
  sliceByCodepoint,
} from '../../../../shared/common/codePoints';
import { isBlank, type Line, type Span, toLines } from '../../../../shared/common/textLines';
import {
  CHARS_PER_TOKEN,
  DEFAULT_MAX_TOKENS,
  DEFAULT_OVERLAP_TOKENS,
  estimateTokens,
} from '../../../../shared/ingestion/chunkSize';
import { isTableRowLine } from '../../../../shared/ingestion/gfmTable';
import type { DocumentChunk, SegmentKind } from '../../../../shared/types/ingestion/chunk';
import { sha256 } from '../../../files/sha256';
import { isTurnStart } from './dialogueTurns';
import { createHeadingTrail } from './headings';

/**
 * Cuts a document into the passages that a model reads. A chunk's text is always the exact slice between its offsets,
 * since every citation is placed through them.
 */

const TRANSCRIPT_LINE_FRACTION = 0.3;
/** A table may stay whole up to so many chunk sizes. */
const TABLE_ATOM_CEILING_FACTOR = 2;
/** Where an oversized paragraph is cut, the best place first. */
const SEPARATORS = ['\n\n', '\n', ' '];

interface Section {
  lines: Line[];
  headerPath: string;
}

const lengthOf = ({ start, end }: Span): number => end - start;

/** Parts a text at its Markdown headings. */
function buildSections(lines: readonly Line[]): Section[] {
  const headings = createHeadingTrail();
  const sections: Section[] = [];
  for (const line of lines) {
    const current = sections.at(-1);
    if (headings.pass(line.text) || !current) sections.push({ lines: [line], headerPath: headings.path() });
    else current.lines.push(line);
  }
  return sections;
}

function classify(lines: readonly Line[]): SegmentKind {
  const filledLines = lines.filter((line) => !isBlank(line));
  const turns = filledLines.filter(({ text }) => isTurnStart(text));
  return turns.length > filledLines.length * TRANSCRIPT_LINE_FRACTION ? 'transcript' : 'prose';
}

/** What is kept together if it fits: a speaker's turn, or a paragraph with the blank line after it. */
function atomsForSection(lines: readonly Line[], kind: SegmentKind): Span[] {
  const atoms: Span[] = [];
  let afterBlank = false;
  for (const line of lines) {
    const current = atoms.at(-1);
    const opens = kind === 'transcript' ? isTurnStart(line.text) : afterBlank;
    if (opens || !current) atoms.push({ start: line.start, end: line.end });
    else current.end = line.end;
    afterBlank = isBlank(line);
  }
  return atoms;
}

/** One line among the rows may be a caption or a note. */
function isTableRun(text: string): boolean {
  const lines = text.split('\n').filter((line) => line.trim() !== '');
  const rows = lines.filter(isTableRowLine).length;
  return rows >= 3 && rows >= lines.length - 1;
}

/** Each piece ends with its separator. One at a time: a book on a single line has a million. */
function* splitAtSep(text: string, from: number, separator: string): Generator<Span> {
  const indexed = indexCodePoints(text);
  for (let position = 0, start = from; position < text.length; ) {
    const at = text.indexOf(separator, position);
    position = at < 0 ? text.length : at + separator.length;
    const end = from + codePointAt(indexed, position);
    yield { start, end };
    start = end;
  }
}

const fixedSlices = (span: Span, size: number): Span[] =>
  Array.from({ length: Math.ceil(lengthOf(span) / size) }, (_, index) => ({
    start: span.start + index * size,
    end: Math.min(span.start + (index + 1) * size, span.end),
  }));

/** Cuts what is too long for a passage: between paragraphs, else between lines, then words, and at last by length alone. */
function* splitContiguous(
  content: IndexedText,
  span: Span,
  separators: readonly string[],
  maxChars: number,
): Generator<Span> {
  const text = sliceByCodepoint(content, span.start, span.end);
  const separator = separators.find((each) => text.includes(each));
  if (separator === undefined) return yield* fixedSlices(span, maxChars);
  const finer = separators.slice(separators.indexOf(separator) + 1);
  for (const piece of splitAtSep(text, span.start, separator)) {
    if (lengthOf(piece) <= maxChars) yield piece;
    else yield* splitContiguous(content, piece, finer, maxChars);
  }
}

/** The smallest pieces of a section: its atoms, cut further where one is too long for a passage. */
function* unitsOf(content: IndexedText, atoms: readonly Span[], maxChars: number): Generator<Span> {
  for (const atom of atoms) {
    const staysWhole =
      lengthOf(atom) <= maxChars ||
      (lengthOf(atom) <= maxChars * TABLE_ATOM_CEILING_FACTOR &&
        isTableRun(sliceByCodepoint(content, atom.start, atom.end)));
    yield* staysWhole ? [atom] : splitContiguous(content, atom, SEPARATORS, maxChars);
  }
}

/** Joins neighbouring pieces to passages that are as long as they may be. */
function packUnits(units: Iterable<Span>, maxChars: number): Span[] {
  const packed: Span[] = [];
  for (const { start, end } of units) {
    const current = packed.at(-1);
    if (current && end - current.start <= maxChars) current.end = end;
    else packed.push({ start, end });
  }
  return packed;
}

/** Where a passage begins that repeats so much of the one before: at a word, unless nothing of it would be left. */
export function startOfRepeated(content: IndexedText, ownStart: number, repeated: number): number {
  const start = Math.max(0, ownStart - repeated);
  if (start === 0) return start;
  const [, restOfWord] = /^\S(\S+\s+)\S/u.exec(sliceByCodepoint(content, start - 1, ownStart)) ?? [];
  return start + codePointCount(restOfWord ?? '');
}

/** A part of the text that is cut by itself. */
export interface Stretch extends Span {
  /** Of what is one passage already, however long: how much it repeats of the one before. */
  repeated?: number;
}

/** Which of some spans, that stand in their order, lie at least partly between two places. */
const reachingInto = <Part extends Span>({ start, end }: Span, spans: readonly Part[]): Part[] =>
  spans.slice(
    countLeading(spans.length, (at) => (spans[at] as Span).end <= start),
    countLeading(spans.length, (at) => (spans[at] as Span).start < end),
  );

const within = (whole: Span, spans: readonly Span[]): Span[] =>
  reachingInto(whole, spans).map(({ start, end }) => ({
    start: Math.max(start, whole.start),
    end: Math.min(end, whole.end),
  }));

interface Cutting {
  maxTokens?: number;
  overlapTokens?: number;
  /** All that the text consists of. */
  stretches?: readonly Stretch[];
}

/**
 * Cuts a text into passages that end with a section and, where they can, with a paragraph or a speaker's turn. Each repeats a
 * little of the one before it. `stretches` has what is one passage already, and stays so.
 */
export function chunkDocument(
  text: string,
  { maxTokens = DEFAULT_MAX_TOKENS, overlapTokens = DEFAULT_OVERLAP_TOKENS, stretches }: Cutting = {},
): DocumentChunk[] {
  const content = indexCodePoints(text);
  const parts = stretches ?? [{ start: 0, end: content.length }];
  const maxChars = maxTokens * CHARS_PER_TOKEN;
  const overlapChars = overlapTokens * CHARS_PER_TOKEN;

  /** The passages of one section, as places in the text. */
  function cut({ lines, headerPath }: Section) {
    const segmentKind = classify(lines);
    const atoms = atomsForSection(lines, segmentKind);
    const section = { start: lines[0]?.start ?? 0, end: lines.at(-1)?.end ?? 0 };
    const cutPart = (part: Stretch): Stretch[] => {
      // It may run across a heading that was none in the earlier text.
      if (part.repeated !== undefined) return part.start < section.start ? [] : [part];
      return within(section, [part]).flatMap((span) =>
        packUnits(unitsOf(content, within(span, atoms), maxChars), maxChars),
      );
    };
    return reachingInto(section, parts)
      .flatMap(cutPart)
      .map(({ start, end, repeated = Math.min(overlapChars, start - section.start) }) => ({
        charStart: startOfRepeated(content, start, repeated),
        charEnd: end,
        segmentKind,
        headerPath,
      }));
  }

  return buildSections(toLines(content))
    .flatMap(cut)
    .map((chunk, ordinal) => {
      const passage = sliceByCodepoint(content, chunk.charStart, chunk.charEnd);
      return { ordinal, ...chunk, text: passage, chunkHash: sha256(passage), tokenEstimate: estimateTokens(passage) };
    });
}
