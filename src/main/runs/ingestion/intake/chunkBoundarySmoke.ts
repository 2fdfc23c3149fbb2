/*
 * Builds three long texts, cuts them with chunkDocument and asserts where the chunks begin and
 * end. measure pairs each chunk that continues a section with the start it would have had without
 * moving to a word, and the checks compare the two. Offsets count codepoints, so slices are taken
 * from an array of codepoints and not from the string. The texts are the same on each run, which
 * is what lets their chunk ends be compared with GOLDEN_ENDS.
 */
import { messageOf } from '../../../../shared/common/unknownValues';
import { CHARS_PER_TOKEN } from '../../../../shared/ingestion/chunkSize';
import type { DocumentChunk } from '../../../../shared/types/ingestion/chunk';
import { chunkDocument } from '../../../services/ingestion/intake/chunker';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';

/**
 * The unsnapped starts are worked out from this figure rather than asked of the chunker, so it has
 * to agree with the overlap that chunkDocument takes when called without options.
 */
const OVERLAP_CHARS = 100 * CHARS_PER_TOKEN;
const MAX_SNAP_COST = 64;

/**
 * Changing, adding or dropping a word shifts the paragraphs and with them the recorded ends of
 * prose and sectioned.
 */
const WORDS = `unsweetened hibiscus tea the lamplighter walked a crooked mile through Sussex rain and counted seventeen
  shuttered windows before she stopped because something in the alley had moved without making any sound at all which is
  never how a cat moves or a drunk or anyone`.split(/\s+/);

/** Where the chunks ended before their starts were moved to words. */
const GOLDEN_ENDS: Record<string, number[]> = {
  prose: [4334, 8622, 12946, 17263, 21540, 25874, 30162, 34486, 38803, 43080, 47414, 51702, 52681],
  sectioned: [4348, 8636, 9616, 13921, 18232, 19198, 23490, 27835, 28781, 33111, 37410, 38396],
  unbroken: [4400, 5001],
};

const times = <T>(length: number, make: (index: number) => T): T[] => Array.from({ length }, (_, index) => make(index));
/**
 * The seed picks the first word and each further word lies three places on, wrapping at the end of
 * the list. Seed 1 starts at index 7, "crooked", and goes on with index 10, "Sussex".
 */
const paragraph = (seed: number): string => `${times(40, (i) => WORDS[(7 * seed + 3 * i) % WORDS.length]).join(' ')}.`;
/**
 * The number keeps neighbouring header paths different. With equal headings measure would take two
 * chapters for one section.
 */
const chapter = (index: number): string[] => [
  `## Chapter ${index + 1}`,
  ...times(40, (i) => paragraph(13 * index + i)),
];

interface MeasuredChunk extends DocumentChunk {
  name: string;
  source: string[];
}

interface OverlappedChunk extends MeasuredChunk {
  sectionStart: number;
  previousEnd: number;
  /** Where it would begin if its start were not moved to a word. */
  unsnappedStart: number;
}

/**
 * Pieces are parted by a blank line and the text ends in one newline. The 5000 letters of unbroken
 * thus make 5001 codepoints, the last end recorded for it.
 */
function measure(name: string, pieces: string[]) {
  const text = `${pieces.join('\n\n')}\n`;
  const source = [...text];
  const chunks = chunkDocument(text).map((chunk) => ({ ...chunk, source, name: `${name}#${chunk.ordinal}` }));
  const overlapped: OverlappedChunk[] = [];
  let sectionStart = 0;
  for (const chunk of chunks) {
    // Relies on ordinals being positions in the array. For ordinal 0 this is undefined, so the
    // first chunk opens a section.
    const previous = chunks[chunk.ordinal - 1];
    if (previous?.headerPath === chunk.headerPath) {
      // An overlap reaches back from the end of the previous chunk but not past the start of the
      // section. In prose the second chunk follows an end at 4334, so it would begin at 4334 minus
      // OVERLAP_CHARS, or at 0 if that were negative.
      const unsnappedStart = Math.max(sectionStart, previous.charEnd - OVERLAP_CHARS);
      overlapped.push({ ...chunk, sectionStart, previousEnd: previous.charEnd, unsnappedStart });
    } else sectionStart = chunk.charStart;
  }
  console.log(
    `  · fixture ${name}: ${source.length} codepoints → ${chunks.length} chunks, ${overlapped.length} with an overlap`,
  );
  return { name, chunks, overlapped };
}

type Fixture = ReturnType<typeof measure>;

/**
 * Looks at the codepoints on both sides of the offset. In "tea the" offset 2 is mid-word, while 3
 * and 4 touch the blank. At either end of the text one side is empty, the pair is too short to
 * match and the answer is false.
 */
const isMidWord = ({ source }: MeasuredChunk, offset: number): boolean =>
  /^\S\S$/u.test((source[offset - 1] ?? '') + (source[offset] ?? ''));
const isExact = ({ source, charStart, charEnd, text }: MeasuredChunk): boolean =>
  source.slice(charStart, charEnd).join('') === text;

/**
 * Names at most five offenders, so that a broad failure stays readable.
 */
function noneOf({ ok }: Recorder, label: string, offenders: MeasuredChunk[], lead = ''): void {
  const names = offenders.slice(0, 5).map(({ name }) => name);
  ok(label, offenders.length === 0, lead + names.join(', '));
}

function checkSlices(recorder: Recorder, all: MeasuredChunk[]): void {
  const label = `1. ★★ AC-1 PROVENANCE EXACT — the content from charStart to charEnd is the text, for all ${all.length} chunks`;
  noneOf(
    recorder,
    label,
    all.filter((chunk) => !isExact(chunk)),
    'broken: ',
  );
  // Shifting the start by three while keeping the text makes the slice three codepoints short, so
  // isExact has to refuse it. Without a chunk to shift the check fails rather than passing on
  // nothing.
  const moved = all.find(({ charStart }) => charStart > 0);
  recorder.ok(
    '1b. ★★ NON-VACUITY — offsets moved INDEPENDENTLY of the text are DETECTED by the same predicate',
    !!moved && !isExact({ ...moved, charStart: moved.charStart + 3 }),
    moved ? `tampered ordinal ${moved.ordinal}` : 'no chunk with a non-zero start',
  );
}

function checkWordStarts({ ok }: Recorder, { name, overlapped }: Fixture, suffix: string): void {
  const offenders = overlapped.filter((chunk) => isMidWord(chunk, chunk.charStart));
  ok(
    `2${suffix}. ★★ AC-2 NO CHUNK BEGINS MID-WORD (${name}) — 0 of ${overlapped.length} overlapped chunks`,
    offenders.length === 0,
    `${offenders.length} mid-word, e.g. "${offenders[0]?.text.slice(0, 34)}"`,
  );
  // If no unsnapped start fell inside a word, the check above would pass without any snapping, so
  // a count of zero is a failure. An empty list fails here too, and the divisor of 1 keeps its
  // percentage at 0.0.
  const moved = overlapped.filter((chunk) => isMidWord(chunk, chunk.unsnappedStart)).length;
  const percent = ((moved / (overlapped.length || 1)) * 100).toFixed(1);
  ok(
    `2b${suffix}. ★★ NON-VACUITY — today's unsnapped start IS mid-word for ${moved}/${overlapped.length} (${percent}%), so the fixture exercises the defect`,
    moved > 0,
    `the fixture would take no overlap, or would land clean by luck (${percent}%)`,
  );
}

function checkOverlaps(recorder: Recorder, overlapped: OverlappedChunk[]): void {
  // The comparator matters, since a plain sort would order the numbers as strings. For an even
  // count the median is the upper of the middle two: 0, 3, 5, 9 gives 5. A negative cost means
  // that a start moved backwards.
  const costs = overlapped.map((chunk) => chunk.charStart - chunk.unsnappedStart).sort((a, b) => a - b);
  const [min = 0, median = 0, max = 0] = [costs[0], costs[Math.floor(costs.length / 2)], costs.at(-1)];
  recorder.ok(
    `3. ★★ AC-3 THE SNAP IS CHEAP — min ${min} · median ${median} · max ${max} of ${OVERLAP_CHARS} chars, ceiling ${MAX_SNAP_COST}`,
    min >= 0 && max <= MAX_SNAP_COST,
    `worst=${max} negative=${costs.filter((cost) => cost < 0).length}`,
  );
  noneOf(
    recorder,
    `3b. ★★ AC-3 AN OVERLAP IS NEVER ELIMINATED — every one of ${overlapped.length} overlapped chunks still reaches back into its predecessor`,
    overlapped.filter((chunk) => chunk.charStart >= chunk.previousEnd),
  );
  noneOf(
    recorder,
    '3c. ★ AC-3 AND NEVER CROSSES A HEADER — no start is earlier than its own section start',
    overlapped.filter((chunk) => chunk.charStart < chunk.sectionStart),
  );
}

function checkRecordedEnds({ ok }: Recorder, fixtures: Fixture[]): void {
  const ends = fixtures.map(({ name, chunks }) => ({
    name,
    golden: GOLDEN_ENDS[name] ?? [],
    now: chunks.map(({ charEnd }) => charEnd),
  }));
  const unrecorded = ends.filter(({ golden }) => golden.length === 0).map(({ name, now }) => `${name}=[${now}]`);
  // Lists are compared as comma-joined strings, such as "4400,5001". A fixture without a record
  // has an empty golden list, so it fails as well, and the message then prints its present ends
  // for copying into GOLDEN_ENDS.
  const moved = ends
    .filter(({ golden, now }) => `${golden}` !== `${now}`)
    .map(({ name, golden, now }) => `${name}: golden ${golden.length} [${golden}] vs now ${now.length} [${now}]`);
  ok(
    '4b. ★★ AC-4 CHUNK ENDS ARE BYTE-IDENTICAL TO THE PRE-FIX SNAPSHOT — a start-snap moved no end',
    moved.length === 0,
    unrecorded.length > 0 ? `SNAPSHOT NOT YET RECORDED — ${unrecorded.join(' · ')}` : moved.join(' · '),
  );
}

function checkBoundaries(recorder: Recorder): void {
  const prose = measure('prose', times(220, paragraph));
  const sectioned = measure('sectioned', times(4, chapter).flat());
  // One run of letters has no word boundary to move to. It is left out of the mid-word checks
  // because its cuts can only fall between two letters, as at 4400, but it does count in the
  // slice, overlap and recorded-end checks.
  const unbroken = measure('unbroken', ['x'.repeat(5000)]);
  const fixtures = [prose, sectioned, unbroken];

  checkSlices(
    recorder,
    fixtures.flatMap(({ chunks }) => chunks),
  );
  checkWordStarts(recorder, prose, '');
  checkWordStarts(recorder, sectioned, '-sectioned');
  checkOverlaps(
    recorder,
    fixtures.flatMap(({ overlapped }) => overlapped),
  );
  noneOf(
    recorder,
    '4. ★★ AC-4 NO CHUNK ENDS MID-WORD — ends come from packUnits and were already clean (0 of 2,031 in the tree)',
    [...prose.chunks, ...sectioned.chunks].filter((chunk) => isMidWord(chunk, chunk.charEnd)),
  );
  checkRecordedEnds(recorder, fixtures);
  const { chunks, overlapped } = unbroken;
  recorder.ok(
    `4c. ★★ AC-4/M8 THE DEGENERATE CASE STILL CHUNKS AND STILL OVERLAPS — ${chunks.length} chunks, ${overlapped.length} with an overlap, no whitespace to snap to`,
    overlapped.length > 0 && overlapped.every((chunk) => chunk.charStart < chunk.previousEnd),
    `chunks=${chunks.length} overlapped=${overlapped.length}`,
  );
}

const OPTIONS: SelfCheckOptions = {
  name: 'CHUNK_BOUNDARY',
  banner: 'CHUNK_BOUNDARY smoke — where a chunk BEGINS (30-39)',
  closing: {
    passed: ({ name }) => `${name} — all assertions PASS`,
    failed: ({ name, failed, labels }) => `${name} — ${failed} FAILED: ${labels.join(' · ')}`,
    escaped: { line: (failure) => `  ✗ THREW — ${messageOf(failure)}`, label: 'threw' },
  },
};

export const runChunkBoundarySmoke = (): Promise<number> => selfCheck(OPTIONS, checkBoundaries);
