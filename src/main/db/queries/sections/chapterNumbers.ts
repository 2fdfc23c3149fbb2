import { and, asc, eq, exists, gt, inArray, isNotNull, isNull, sql } from 'drizzle-orm';
import { escId } from '../../../../shared/knowledge/graphIds';
import type { KnowledgeStoryArc } from '../../../../shared/types/records/records';
import { isInBook } from '../../../../shared/types/sections/section';
import { PLACEMENT_OCCURRED_KIND } from '../../../../shared/types/timeline/timeline';
import { getDatabase, schema } from '../../database';
import { recordSave } from '../history/savedChanges';
import { savedRowOf } from '../history/savedForms';
import { moveNodePositionsAtOnce } from '../knowledge/graphLayout';
import { listStoryArcs, updateStoryArc } from '../records/storyArcs';
import type { EventActor } from '../timeline/eventHistory';
import { setRevealChapter, withEventActor } from '../timeline/storyEvents';

/** What names a chapter by its number alone: it follows the chapter to another number. */

const { books, chapters, chapterStates, drafts, sceneProfiles, setupPayoffs, storyEvents } = schema;

/** The new number of each chapter of a book by the one it had; null for one that has lost its place. */
export type NumberMoves = ReadonlyMap<number, number | null>;

/** The records whose numbers have changed. */
export interface RenumberedRecords {
  arcs: string[];
  setups: string[];
  drafts: string[];
  /** The numbers that states have left, and those that they have now. */
  states: number[];
}

let listener: ((renumbered: RenumberedRecords) => void) | undefined;

/** One listener, told inside the transaction. */
export function onRecordsRenumbered(next: (renumbered: RenumberedRecords) => void): void {
  listener = next;
}

const BY_THE_CHAPTERS: EventActor = { who: 'tool', method: 'derived', act: 'chapters' };

/** Numbers repeat from book to book, and one that stands alone means the first book that has chapters. */
function isFirstBook(bookId: string): boolean {
  const series = getDatabase();
  const ofBook = series
    .select({ id: chapters.id })
    .from(chapters)
    .where(and(eq(chapters.bookId, books.id), gt(chapters.number, 0)));
  const first = series
    .select({ id: books.id })
    .from(books)
    .where(exists(ofBook))
    .orderBy(asc(books.number), sql`rowid`)
    .get();
  return first?.id === bookId;
}

/** The events with a reveal in the book: that of their scene, or the first one. */
function revealsIn(bookId: string, isFirst: boolean): { id: string; chapter: number }[] {
  const isOfScene = inArray(storyEvents.occurredKind, ['scene', PLACEMENT_OCCURRED_KIND]);
  return getDatabase()
    .select({ id: storyEvents.id, chapter: sql<number>`${storyEvents.revealChapter}`, bookId: chapters.bookId })
    .from(storyEvents)
    .leftJoin(sceneProfiles, and(eq(sceneProfiles.name, storyEvents.occurredRef), isOfScene))
    .leftJoin(chapters, eq(chapters.id, sceneProfiles.chapterId))
    .where(isNotNull(storyEvents.revealChapter))
    .all()
    .filter((event) => (event.bookId === null ? isFirst : event.bookId === bookId));
}

const listPayoffs = () =>
  getDatabase().select({ setup: setupPayoffs.setup, chapter: setupPayoffs.payoffChapter }).from(setupPayoffs).all();

/** The author's own drafts. One of the ghostwriter's knows its chapter. */
const listNumberedDrafts = () =>
  getDatabase()
    .select({ filename: drafts.filename, chapter: drafts.chapterNumber })
    .from(drafts)
    .where(isNull(drafts.chapterId))
    .all();

/** The chapter of everything that names one of this book by its number; states are part of their chapter. */
function numbersNamedIn(bookId: string): number[] {
  const isFirst = isFirstBook(bookId);
  const named = isFirst ? [...listPayoffs(), ...listNumberedDrafts()] : [];
  const points = isFirst ? listStoryArcs().flatMap(({ escalationPoints }) => escalationPoints) : [];
  return [
    ...[...revealsIn(bookId, isFirst), ...named].map(({ chapter }) => chapter),
    ...points.map(({ episodeNumber }) => episodeNumber),
  ];
}

/** How many reveals, payoffs, points and drafts name one of these chapters by its number. */
export const countNaming = (bookId: string, numbers: readonly number[]): number =>
  numbers.length === 0 ? 0 : numbersNamedIn(bookId).filter((number) => numbers.includes(number)).length;

/** The same for one section, before it is deleted. */
export function countNamingSection(id: string): number {
  const { bookId, number } = chapters;
  const section = getDatabase().select({ bookId, number }).from(chapters).where(eq(chapters.id, id)).get();
  return section && isInBook(section.number) ? countNaming(section.bookId, [section.number]) : 0;
}

/** The state of things after a chapter gives way when another chapter takes its number: nobody could tell whose it is. */
function carryStates(moves: NumberMoves, chapterCount: number): number[] {
  const series = getDatabase();
  const taken = new Set(moves.values());
  function numberAfter(number: number): number | null {
    const next = moves.get(number);
    if (next) return next;
    return taken.has(number) || (next === null && number <= chapterCount) ? null : number;
  }
  const changed = series
    .select()
    .from(chapterStates)
    .all()
    .filter(({ chapterNumber }) => numberAfter(chapterNumber) !== chapterNumber);
  const left = changed.map(({ chapterNumber }) => chapterNumber);
  const carried = changed.flatMap((state) => {
    const chapterNumber = numberAfter(state.chapterNumber);
    return chapterNumber === null ? [] : { ...state, chapterNumber };
  });
  // All leave before any arrives: the number is the key, and two may change places.
  if (left.length > 0) series.delete(chapterStates).where(inArray(chapterStates.chapterNumber, left)).run();
  if (carried.length > 0) series.insert(chapterStates).values(carried).run();
  return [...left, ...carried.map(({ chapterNumber }) => chapterNumber)];
}

/** An older save, restored, brings its old numbers, so each arc that changes gets one with the new ones. */
function carryPoints({ name, escalationPoints }: KnowledgeStoryArc, moves: NumberMoves): boolean {
  const carried = escalationPoints.map((point) => ({
    ...point,
    episodeNumber: moves.get(point.episodeNumber) ?? point.episodeNumber,
  }));
  const moved = escalationPoints.flatMap(({ description, episodeNumber }, at): [string, string][] => {
    const next = carried[at]?.episodeNumber ?? episodeNumber;
    return next === episodeNumber ? [] : [[escId(name, description, episodeNumber), escId(name, description, next)]];
  });
  if (moved.length === 0) return false;
  const before = savedRowOf('story_arc', name);
  // In the order in which they stand: the events on the timeline are told apart by it.
  updateStoryArc(name, { escalationPoints: carried }, { listsAsGiven: true });
  const after = savedRowOf('story_arc', name);
  if (after) recordSave('story_arc', name, before, after, { source: 'tool' });
  moveNodePositionsAtOnce(new Map(moved));
  return true;
}

/** To be called before the chapters of the book get their new numbers, and in the same transaction. */
export function carryNumbers(bookId: string, moves: NumberMoves, chapterCount: number): void {
  const series = getDatabase();
  const isFirst = isFirstBook(bookId);
  const carried = <Row extends { chapter: number }>(rows: Row[]): Row[] =>
    rows.flatMap((row) => {
      const chapter = moves.get(row.chapter) ?? row.chapter;
      return chapter === row.chapter ? [] : { ...row, chapter };
    });

  withEventActor(BY_THE_CHAPTERS, () => {
    for (const { id, chapter } of carried(revealsIn(bookId, isFirst))) setRevealChapter(id, chapter);
  });
  if (!isFirst) return;

  const setups = carried(listPayoffs());
  for (const { setup, chapter: payoffChapter } of setups) {
    series.update(setupPayoffs).set({ payoffChapter }).where(eq(setupPayoffs.setup, setup)).run();
  }
  const numbered = carried(listNumberedDrafts());
  for (const { filename, chapter: chapterNumber } of numbered) {
    series.update(drafts).set({ chapterNumber }).where(eq(drafts.filename, filename)).run();
  }
  const renumbered = {
    arcs: listStoryArcs().flatMap((arc) => (carryPoints(arc, moves) ? arc.name : [])),
    setups: setups.map(({ setup }) => setup),
    drafts: numbered.map(({ filename }) => filename),
    states: carryStates(moves, chapterCount),
  };
  listener?.(renumbered);
}
