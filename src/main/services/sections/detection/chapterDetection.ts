import { indexCodePoints, sliceByCodepoint } from '../../../../shared/common/codePoints';
import { countEach } from '../../../../shared/common/countEach';
import { isBlank, type Line, toLines } from '../../../../shared/common/textLines';
import {
  type ChapterSpine,
  type DetectedChapter,
  HEADING_REJECTIONS,
} from '../../../../shared/types/ingestion/chapterSpine';
import { isPrologue } from '../chapterHeadings';
import { countHeadings } from './countedHeadings';
import { withoutDates } from './diaryDates';
import { asWritten, collapseWs, type HeadingRule, LABELLED_NUMBER, LAST_RULES, ROMAN_TITLE } from './headingRules';

/** Finds the chapters of a text by their headings alone. What it can't establish it reports, and never guesses. */

/** In code points. Headings that stand closer together are a table of contents. */
export const MIN_CHAPTER_SPAN = 2000;
/** So little stands beneath the items of a list, and no chapter is as short as a rule. */
const LONGEST_ITEM = 500;
const MIN_CHAPTERS = 2;
/** Two chapters, the first of which may have another number than 1, and a gap behind it. */
const LEAST_WORTH = 1.5;
const LONGEST_HEADING = 120;
/** No page of a printed book is as long. */
const LONGER_THAN_PAGES = 4000;
/** So many times as long as the book's chapters mostly are, one may have swallowed others. */
const UNUSUAL_LENGTH = 3;

// A text that came as HTML has two asterisks left of the three.
const START_MARKER = /^\s*\*{2,3}\s*START OF TH(?:E|IS) PROJECT GUTENBERG EBOOK\s(.+?)\*{2}/i;
const END_MARKER = /^\s*\*{2,3}\s*END OF TH(?:E|IS) PROJECT GUTENBERG EBOOK/i;
const TITLE_LINE = /^\s*Title:\s*(\S.*)/;
/** Of text above the first heading that has none of its own. */
const OPENING_TITLE = 'Opening';

interface Body extends Pick<ChapterSpine, 'bookTitle' | 'bodyStart' | 'bodyEnd'> {
  lines: Line[];
}

/** A public-domain e-book has front matter and a licence around the book; any other text is all body. */
function findBody(content: string): Body {
  const text = indexCodePoints(content);
  const lines = toLines(text);
  let first = 0;
  let end = lines.length;
  let markedTitle = '';
  for (const [at, line] of lines.entries()) {
    const title = START_MARKER.exec(line.text)?.[1];
    if (title !== undefined) [first, markedTitle] = [at + 1, title];
    else if (at > first && END_MARKER.test(line.text)) {
      end = at;
      break;
    }
  }
  const [title = markedTitle] = lines.slice(0, first).flatMap((line) => TITLE_LINE.exec(line.text)?.[1] ?? []);
  const startOf = (at: number): number => lines[at]?.start ?? text.length;
  return { bookTitle: collapseWs(title) || null, bodyStart: startOf(first), bodyEnd: startOf(end), lines };
}

/** The book without what its publisher has put around it. */
export function bodyOf(content: string): string {
  const { bodyStart, bodyEnd } = findBody(content);
  return sliceByCodepoint(content, bodyStart, bodyEnd);
}

/** A converted PDF has no empty line around a page break, which stands at the head of the next page's first line. */
const areApart = (line?: Line, next?: Line): boolean =>
  !line || !next || isBlank(line) || isBlank(next) || /^\s*\f/.test(next.text);

function findHeadings({ lines, bodyStart, bodyEnd }: Body, rule: HeadingRule, isSpaced: boolean) {
  const rejected = countEach(HEADING_REJECTIONS, []);
  const headings = [];
  // Numbers in words are told apart and not read: the first is 1, and comes again in a table of contents or another part.
  const inWords: string[] = [];
  function orderOf(heading: string): number {
    const words = heading.toLowerCase();
    if (!inWords.includes(words)) inWords.push(words);
    return inWords.indexOf(words) + 1;
  }
  for (const [at, line] of lines.entries()) {
    const { text, start } = line;
    if (start < bodyStart || start >= bodyEnd) continue;
    const headingText = text.trim();
    const heading = headingText.length <= LONGEST_HEADING && rule.read(headingText, lines, at);
    if (!heading) continue;
    const standsAlone = areApart(lines[at - 1], line) && areApart(line, lines[at + 1]);
    if (isSpaced && !standsAlone) rejected['not-standalone'] += 1;
    else if (heading.title === '') rejected['bare-numeral'] += 1;
    else headings.push({ number: orderOf(headingText), ...heading, headingText, charStart: start });
  }
  return { headings: withoutDates(headings), rejected };
}

const isShort = (
  headings: readonly { charStart: number }[],
  at: number,
  bodyEnd: number,
  least = MIN_CHAPTER_SPAN,
): boolean => (headings[at + 1]?.charStart ?? bodyEnd) - (headings[at]?.charStart ?? 0) < least;

/**
 * The headings that open no chapter, having too little text beneath them: those of a table of contents, which come again
 * further on, and those of an outline. In a book of long chapters a short one is a chapter like the others.
 */
function findEntries<Heading extends { number: number; charStart: number }>(headings: Heading[], bodyEnd: number) {
  const short = headings.filter((_, at) => isShort(headings, at, bodyEnd));
  const lastAt = new Map(headings.map(({ number, charStart }) => [number, charStart]));
  const comesAgain = ({ number, charStart }: Heading): boolean => lastAt.get(number) !== charStart;
  const entries = new Set(short.filter(comesAgain));
  // What a draft has cut may still be listed at its head. Behind the last entry a preface may stand.
  for (let from = 0, to = 0; to < headings.length; to += 1) {
    const isLast = (headings[to + 1]?.number ?? 0) <= (headings[to]?.number ?? 0);
    if (!isLast && isShort(headings, to, bodyEnd)) continue;
    const listed = headings.slice(from, to + 1);
    if (!isLast || !listed.some((heading) => entries.has(heading))) break;
    for (const heading of listed) entries.add(heading);
    from = to + 1;
  }
  const chapters = headings.length - entries.size;
  const countShort = (least?: number): number =>
    headings.filter((heading, at) => !entries.has(heading) && isShort(headings, at, bodyEnd, least)).length;
  // Of a synopsis, no chapter is long but the last, behind which the text may go on.
  const isOutline = countShort() >= chapters - 1 || countShort(LONGEST_ITEM) * 2 >= chapters;
  return new Set(isOutline ? [...entries, ...short] : entries);
}

const lengthOf = ({ charStart, charEnd }: DetectedChapter): number => charEnd - charStart;

function usualLength(chapters: readonly DetectedChapter[]): number {
  const lengths = chapters.map(lengthOf).sort((a, b) => a - b);
  return lengths[Math.floor((lengths.length - 1) / 2)] ?? 0;
}

/**
 * The text above the first heading, where it is as long as the book's chapters mostly are: letters, or a preface. A title
 * page or a table of contents is shorter. A prologue says what it is, however short, and may be listed before.
 */
function findOpening({ lines, bodyStart }: Body, contentsEnd: number, chapters: readonly DetectedChapter[]) {
  const charEnd = chapters[0]?.charStart ?? 0;
  const from = Math.max(bodyStart, contentsEnd);
  const above = lines.filter((line) => line.start >= from && line.start < charEnd && !isBlank(line));
  const prologue = above.slice(0, -1).findLast(({ text }) => isPrologue(text));
  const first = prologue ?? above[0];
  const isLong = first && charEnd - first.start >= Math.max(usualLength(chapters), MIN_CHAPTER_SPAN);
  if (!first || !(prologue || isLong)) return [];
  const headingText = first.text.trim();
  const next = lines[lines.indexOf(first) + 1];
  const isHeading = headingText.length <= LONGEST_HEADING && areApart(first, next);
  const title = isHeading ? asWritten(headingText) : OPENING_TITLE;
  return [{ number: 1, title, headingText, charStart: first.start, charEnd }];
}

interface Attempt {
  spine: ChapterSpine;
  /** How well the headings count, and whether all of them do, from 1 and without a gap. */
  worth: number;
  isPlain: boolean;
}

/** Plain text out of a word processor has no empty lines, neither around its headings nor anywhere else. */
function spineBy(rule: HeadingRule, body: Body, isSpaced = true): Attempt {
  const { bookTitle, bodyStart, bodyEnd } = body;
  const { headings, rejected } = findHeadings(body, rule, isSpaced);
  const entries = findEntries(headings, bodyEnd);
  const openings = headings.filter((heading) => !entries.has(heading));
  // Where parts repeat the numbers, a short chapter looks like an entry, but has long ones on both sides.
  const isAmongLong = (at: number): boolean =>
    at > 0 &&
    !isShort(headings, at - 1, bodyEnd) &&
    (at + 1 === headings.length || !isShort(headings, at + 1, bodyEnd));
  const { counted, worth } = countHeadings(headings.filter((heading, at) => !entries.has(heading) || isAmongLong(at)));
  const kept = worth < LEAST_WORTH ? counted.slice(0, 1) : counted;
  const attempt = { worth, isPlain: worth >= MIN_CHAPTERS && worth === openings.length };
  rejected['below-min-span'] = [...entries].filter((entry) => !kept.includes(entry)).length;
  rejected['non-monotonic'] = openings.filter((heading) => !kept.includes(heading)).length;

  const found = { bookTitle, bodyStart, bodyEnd, rejected, titleTreatment: 'as-written-whitespace-collapsed' } as const;
  if (kept.length < MIN_CHAPTERS) {
    const reason =
      headings.length === 0
        ? 'No roman-numeral chapter headings found in the document body.'
        : `Found ${kept.length} chapter heading(s) — below the ${MIN_CHAPTERS}-chapter floor; no spine could be established.`;
    return { ...attempt, spine: { ...found, chapters: [], confidence: 'none', ruleFired: 'none', reason } };
  }
  const headed = kept.map((heading, at) => ({ ...heading, charEnd: kept[at + 1]?.charStart ?? bodyEnd }));
  const firstStart = kept[0]?.charStart ?? 0;
  const lastEntry = [...entries].findLast(({ charStart }) => charStart < firstStart);
  const contentsEnd = body.lines.find(({ start }) => start === lastEntry?.charStart)?.end ?? 0;
  const opening = findOpening(body, contentsEnd, headed);
  // The last chapter may have been moved to the front.
  const moved = openings.find(({ charStart }) => charStart === opening[0]?.charStart);
  if (moved) rejected['non-monotonic'] -= 1;
  const chapters = [...opening.map((chapter) => ({ ...chapter, ...moved })), ...headed].map((chapter, at) => ({
    ...chapter,
    number: at + 1,
  }));
  const spine = { ...found, chapters, ruleFired: rule.name };
  const dropped = rejected['non-monotonic'];
  const beforeGaps = kept.filter(({ number }, at) => (kept[at + 1]?.number ?? 0) > number + 1);
  const long = chapters.filter(
    (chapter) =>
      lengthOf(chapter) > usualLength(chapters) * UNUSUAL_LENGTH &&
      (dropped > 0 || beforeGaps.some(({ charStart }) => charStart === chapter.charStart)),
  );
  if (dropped === 0 && long.length === 0) return { ...attempt, spine: { ...spine, confidence: 'high' } };
  const reason =
    dropped > 0
      ? `${dropped} heading(s) broke the monotonic run and were excluded — the spine may be incomplete.`
      : 'Its numbers have a gap — the spine may be incomplete.';
  const doubts = long.length > 0 && { unusuallyLong: long.map(({ title }) => title) };
  return { ...attempt, spine: { ...spine, confidence: 'low', reason, ...doubts } };
}

/** The page numbers of a converted PDF stand alone and count up as well, if not on every page. */
function areNumberedPages(chapters: readonly DetectedChapter[]): boolean {
  const numbers = chapters.flatMap(({ headingText }) => (/^\d+$/.test(headingText) ? Number(headingText) : []));
  const share = numbers.length / (Math.max(...numbers) - Math.min(...numbers) + 1);
  return numbers.length > 0 && usualLength(chapters) * Math.min(1, share) < LONGER_THAN_PAGES;
}

export function detectChapters(content: string): ChapterSpine {
  const body = findBody(content);
  const byNumerals = spineBy(ROMAN_TITLE, body);
  if (byNumerals.isPlain) return byNumerals.spine;
  const byLabels = spineBy(LABELLED_NUMBER, body);
  const { spine } = byLabels.worth > byNumerals.worth ? byLabels : byNumerals;
  if (spine.chapters.length > 0) return spine;
  const others = LAST_RULES.flatMap((rules) =>
    [true, false].flatMap((isSpaced) => rules.map((rule) => spineBy(rule, body, isSpaced).spine)),
  );
  return others.find(({ chapters }) => chapters.length > 0 && !areNumberedPages(chapters)) ?? spine;
}
