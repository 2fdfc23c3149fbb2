import { codePointCount, indexCodePoints, sliceByCodepoint } from '../../../../shared/common/codePoints';
import { groupBy } from '../../../../shared/common/groupBy';
import type { Steps } from '../../../../shared/common/steps';
import { toLines } from '../../../../shared/common/textLines';
import type { ChapterSpine } from '../../../../shared/types/ingestion/chapterSpine';
import type { StoredDocument } from '../../../../shared/types/ingestion/document';
import { isInBook, type SectionRow } from '../../../../shared/types/sections/section';
import { listBooks } from '../../../db/queries/sections/books';
import { getSections, listSectionsWrittenIn } from '../../../db/queries/sections/sections';
import { outlineOf, placedRelativeIn } from '../../../db/queries/sections/spine';
import { LONGEST_HEADING, ownHeadingLine, printedTitles } from '../../sections/chapterHeadings';
import { detectChapters, MIN_CHAPTER_SPAN } from '../../sections/detection/chapterDetection';
import { writtenHereIn } from '../../sections/writtenHere';
import { listDeletedHere } from './chapterSpine/readChapters';
import { findAlike, isNumberAlone } from './pairChapters';
import { countShared, sentencesOf } from './sharedSentences';

/**
 * An export heads what was written here by its title alone, or by nothing, and neither opens a chapter among numbered
 * ones. So these chapters are known by their own words, and the headings of the others are looked for in what is left.
 */

/** The first lines may have been corrected in the file, but hardly all of these. */
const OPENING_LINES = 5;

interface KnownChapter {
  title: string;
  /** Those that hold something. */
  lines: readonly string[];
  /** In code points. */
  length: number;
  sentences: ReadonlySet<string>;
  /** Its first line is its heading, so an export prints no title above it. */
  isHeaded: boolean;
  /** A planned chapter has no words to be known by, and gets no place in a text. */
  isPlaced: boolean;
}

interface Opening {
  chapter: KnownChapter;
  charStart: number;
  proseStart: number;
}

const linesOf = (body: string): string[] => body.split('\n').flatMap((line) => line.trim() || []);

const asKnown = (title: string, body: string) => ({
  title,
  lines: linesOf(body),
  length: codePointCount(body),
  sentences: sentencesOf(body),
});

/** A text with those of its lines that hold something. */
function readLines(content: string) {
  const text = indexCodePoints(content);
  const lines = toLines(text).flatMap((line) => {
    const written = line.text.trim();
    return written === '' ? [] : { ...line, text: written, titles: printedTitles(written) };
  });
  return { text, lines };
}
type ReadText = ReturnType<typeof readLines>;

/** The chapters of a book, and those beside it that a text had: they return with it. */
function listTellable(bookId: string): SectionRow[] {
  const outline = outlineOf(bookId);
  const placedFor = placedRelativeIn(outline);
  const told = outline.filter(
    ({ number, charStart, origin }) => isInBook(number) || (charStart !== null && origin !== 'promoted'),
  );
  return getSections([...new Set(told.map(({ id }) => placedFor(id)?.id ?? id))]);
}

/** What she has deleted of those written here, up to where the text goes on with what she has kept, or put elsewhere. */
function* listDeleted(): Steps<KnownChapter[]> {
  const deleted = yield* listDeletedHere();
  if (deleted.length === 0) return [];
  const left: Omit<KnownChapter, 'isHeaded' | 'isPlaced'>[] = [];
  for (const { id } of listBooks()) {
    for (const { title, body } of [...listTellable(id), ...listSectionsWrittenIn(id)]) {
      left.push(asKnown(title, body));
      yield;
    }
  }
  const kept = new Set(left.flatMap(({ title, lines }) => [title, ...lines]));
  // A later text may tell what is gone from this one.
  const livesOn = ({ sentences }: KnownChapter): boolean =>
    findAlike(
      { titles: [], sentences },
      left.map((chapter) => ({ titles: [], sentences: chapter.sentences })),
    ) !== undefined;
  return deleted
    .map(({ title, body }) => {
      const lines = linesOf(body);
      const end = lines.findIndex((line) => kept.has(line) || printedTitles(line).some((each) => kept.has(each)));
      const own = lines.slice(0, end < 0 ? lines.length : end).join('\n\n');
      return { ...asKnown(title, own), isHeaded: false, isPlaced: false };
    })
    .filter((chapter) => chapter.sentences.size > 0 && !livesOn(chapter));
}

/**
 * All chapters of each book that seems to have one without a heading of its own in this text; of every book, where the
 * headings leave a doubt.
 */
function* listKnown(documentId: string, { lines }: ReadText, isDoubtful = false): Steps<KnownChapter[]> {
  const written = new Set(lines.map(({ text }) => text));
  const titles = new Set(lines.flatMap((line) => line.titles));
  const known: KnownChapter[] = [];
  for (const { id } of listBooks()) {
    yield;
    const isTitled = outlineOf(id).some(({ title }) => titles.has(title));
    if (!isDoubtful && !isTitled && listSectionsWrittenIn(id).length === 0) continue;
    const isWrittenHere = writtenHereIn(id);
    const isHeaded = (section: SectionRow): boolean =>
      ownHeadingLine(section.title, section.body.trim(), isWrittenHere(section)) !== null;
    const isTold = ({ title, body }: SectionRow): boolean =>
      titles.has(title) ||
      linesOf(body)
        .slice(0, OPENING_LINES)
        .some((line) => written.has(line));
    // A scene that a model wrote is a text of its own, and no chapter in it.
    const sections = listTellable(id).filter(
      (section) => section.origin !== 'promoted' || section.documentId !== documentId,
    );
    if (!isDoubtful && !sections.some((section) => isTold(section) && !isHeaded(section))) continue;
    for (const section of sections) {
      const chapter = asKnown(section.title, section.body);
      const isPlaced = section.charStart !== null || chapter.sentences.size > 0;
      known.push({ ...chapter, isHeaded: isHeaded(section), isPlaced });
      yield;
    }
  }
  return [...known, ...(yield* listDeleted())];
}

type Place = Omit<Opening, 'chapter'>;

/** Finds where chapters begin in a text that has their words. */
function createPlaceFinder(known: readonly KnownChapter[], { text, lines }: ReadText) {
  type WrittenLine = ReadText['lines'][number];
  const places = lines.map((line, at) => ({ at, ...line }));
  const placesOfText = groupBy(places, ({ text: line }) => line);
  const placesOfTitle = groupBy(
    places.flatMap(({ at, titles }) => [...new Set(titles)].map((title) => ({ at, title }))),
    ({ title }) => title,
  );
  const findLines = (written = ''): number[] => (placesOfText.get(written) ?? []).map(({ at }) => at);
  const findTitles = (title: string): number[] => (placesOfTitle.get(title) ?? []).map(({ at }) => at);
  /** How many of its sentences stand beneath a place; none where that is another chapter. */
  function countWords({ length, sentences }: KnownChapter, from = text.length): number {
    const beneath = sentencesOf(sliceByCodepoint(text, from, from + length));
    const isAlike = findAlike({ titles: [], sentences: beneath }, [{ titles: [], sentences }]) !== undefined;
    return isAlike ? countShared(beneath, sentences) : 0;
  }
  /** Two chapters may have one heading, and the end of a short one reaches into the next. */
  function findLikest(places: readonly number[], countAt: (at: number) => number): WrittenLine | undefined {
    const counts = places.map(countAt);
    const most = Math.max(...counts);
    return most > 0 ? lines[places[counts.indexOf(most)] ?? -1] : undefined;
  }
  /** "Chapter 4", which opens what stands beneath it, also where that is a title. A date in her own prose is none. */
  function isHeading(at: number): boolean {
    const { text: line = '', titles = [] } = lines[at] ?? {};
    const isTitled = ({ title }: KnownChapter): boolean => titles.includes(title) && !isNumberAlone(title);
    const isHers = known.some((other) => !other.isHeaded && (isTitled(other) || other.lines.includes(line)));
    return ownHeadingLine('', line) !== null && !isHers;
  }
  /** What holds no sentence is known by the line beneath its title. */
  function isShortOne(chapter: KnownChapter, at: number): boolean {
    const next = lines[at + 1];
    if (chapter.lines.length > 0) return next?.text === chapter.lines[0];
    return !next || known.some((other) => next.text === other.lines[0] || next.titles.includes(other.title));
  }

  function byHeading(chapter: KnownChapter): Place | null {
    const [first] = chapter.lines;
    const headings = findLines(first);
    const line = findLikest(headings, (at) => countWords(chapter, lines[at]?.start));
    return line ? { charStart: line.start, proseStart: line.start } : null;
  }
  function byTitle(chapter: KnownChapter): Place | null {
    const titles = findTitles(chapter.title).filter((at) => !isHeading(at - 1));
    const line = findLikest(titles, (at) =>
      chapter.sentences.size > 0 ? countWords(chapter, lines[at]?.end) : Number(isShortOne(chapter, at)),
    );
    return line ? { charStart: line.start, proseStart: line.end } : null;
  }
  /** She may have called it something else when she exported it: a line that stands behind the end of another chapter. */
  function findFormerTitle(at: number): WrittenLine | undefined {
    const title = lines[at - 1];
    const isProse = known.some((other) => other.lines.includes(title?.text ?? ''));
    if (!title || isProse || title.text.length > LONGEST_HEADING) return undefined;
    return at === 1 || known.some((other) => other.lines.at(-1) === lines[at - 2]?.text) ? title : undefined;
  }
  function byFirstLines(chapter: KnownChapter): Place | null {
    // Nobody can tell where a passage begins that she has copied from another chapter.
    const isCopied = (line: string): boolean => known.some((other) => other !== chapter && other.lines.includes(line));
    const isHeaded = (at: number): boolean =>
      isHeading(at - 1) || ((lines[at - 1]?.text.length ?? 0) <= LONGEST_HEADING && isHeading(at - 2));
    const beginnings = chapter.lines
      .slice(0, OPENING_LINES)
      .flatMap((own, index) => (isCopied(own) ? [] : findLines(own).map((at) => at - index)));
    const line = findLikest(beginnings, (at) => (isHeaded(at) ? 0 : countWords(chapter, lines[at]?.start)));
    const title = line && findFormerTitle(lines.indexOf(line));
    if (title) return { charStart: title.start, proseStart: line.start };
    // The empty line above it says that its first line is no heading.
    return line ? { charStart: Math.max(0, line.start - 1), proseStart: line.start } : null;
  }
  return (chapter: KnownChapter): Place | null =>
    chapter.isHeaded ? byHeading(chapter) : (byTitle(chapter) ?? byFirstLines(chapter));
}

function* findOpenings(
  sought: readonly KnownChapter[],
  known: readonly KnownChapter[],
  read: ReadText,
): Steps<Opening[]> {
  const findPlace = createPlaceFinder(known, read);
  const openings: Opening[] = [];
  for (const chapter of sought) {
    const place = findPlace(chapter);
    if (place) openings.push({ chapter, ...place });
    yield;
  }
  return openings;
}

/** The text without the lines of some chapters, and where a place of it stands in the whole. */
function leaveOut(openings: readonly Opening[], { text }: ReadText) {
  const isOf = ({ chapter, charStart }: Opening, line: string, start: number): boolean => {
    if (start <= charStart || start > charStart + 2 * chapter.length) return start === charStart;
    return chapter.lines.includes(line.trim()) || countShared(sentencesOf(line), chapter.sentences) > 0;
  };
  const places: { at: number; start: number }[] = [];
  let content = '';
  let length = 0;
  for (const line of toLines(text)) {
    if (line.text.trim() !== '' && openings.some((opening) => isOf(opening, line.text, line.start))) continue;
    places.push({ at: length, start: line.start });
    content += sliceByCodepoint(text, line.start, line.end);
    length += line.end - line.start;
  }
  const placeOf = (place: number): number => places.find(({ at }) => at >= place)?.start ?? text.length;
  return { content, placeOf };
}

/** The chapters of a text: those that headings open, and those that were written here. */
export function* findChapters({ id, content }: StoredDocument): Steps<ChapterSpine> {
  const read = readLines(content);
  yield;
  let known = yield* listKnown(id, read);
  const openingsOf = (isHeaded: boolean) =>
    findOpenings(
      known.filter((chapter) => chapter.isHeaded === isHeaded),
      known,
      read,
    );
  const written = yield* openingsOf(false);
  const rest = leaveOut(written, read);
  const spine = detectChapters(rest.content);
  yield;
  if (written.length === 0) {
    if (spine.confidence !== 'low') return spine;
    // A book that was revised in parts may have a number twice, until the next whole draft.
    known = yield* listKnown(id, read, true);
  }
  const detected = spine.chapters.map((chapter) => ({ ...chapter, charStart: rest.placeOf(chapter.charStart) }));
  // Without the others, these may be too few or too short to be found, or their numbers have a gap.
  const missed = (yield* openingsOf(true)).filter(
    ({ charStart }) => !detected.some((chapter) => chapter.charStart === charStart),
  );
  const openings = [...written, ...missed];
  // A novel without headings, and a chapter or two that were written here.
  const isUnknown = detected.length === 0 && leaveOut(openings, read).content.length * 2 > content.length;
  if (isUnknown) return detectChapters(content);

  const bodyEnd = rest.placeOf(spine.bodyEnd);
  const opened = openings.map(({ chapter: { title, isPlaced }, ...place }) => ({
    title,
    headingText: '',
    isPlaced,
    ...place,
  }));
  // An export may begin with a title page, which looks like the beginning of a chapter that has no heading.
  const [first] = detected;
  const isTitlePage = missed.some(
    ({ charStart }) => first && first.charStart < charStart && charStart < first.charStart + MIN_CHAPTER_SPAN,
  );
  const headed = detected.slice(isTitlePage ? 1 : 0).map((chapter) => ({ ...chapter, isPlaced: true }));
  const found = [...headed, ...opened].sort((a, b) => a.charStart - b.charStart);
  const chapters = found
    .map((chapter, at) => ({ ...chapter, charEnd: found[at + 1]?.charStart ?? bodyEnd }))
    .filter(({ isPlaced }) => isPlaced)
    .map(({ isPlaced, ...chapter }, at) => ({ ...chapter, number: at + 1 }));

  const holdsMissed = (from: number, to: number): boolean =>
    missed.some(({ charStart }) => from < charStart && charStart < to);
  const { reason, unusuallyLong: long = [], ...rules } = spine;
  const unusuallyLong = spine.chapters
    .filter(({ title }) => long.includes(title))
    .filter(({ charStart, charEnd }) => !holdsMissed(rest.placeOf(charStart), rest.placeOf(charEnd)))
    .map(({ title }) => title);
  const isSure = spine.rejected['non-monotonic'] <= missed.length && unusuallyLong.length === 0;
  const whole = { ...rules, bodyEnd, chapters };
  return isSure ? { ...whole, confidence: 'high' } : { ...whole, confidence: 'low', reason, unusuallyLong };
}
