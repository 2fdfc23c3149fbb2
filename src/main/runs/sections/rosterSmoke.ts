/*
 * Checks that a book's chapter roster keeps one order while the arrangement of the book changes.
 * An in-memory database is filled, one more variant is spawned and a default arrangement is
 * ensured before the first roster is read. That roster, with a print of the chapter listing from
 * either side of the read, goes to the checks that compare it with later reads. The switch of
 * arrangement writes to the same database, so whatever stands for the earlier state has to be read
 * before it. Results go through the recorder, and the run ends as 0 or 1.
 */
import type { RosterEntry } from '../../../shared/types/sections/section';
import { getDatabase, initDatabase, schema } from '../../db/database';
import {
  createArrangement,
  ensureDefaultArrangement,
  makeArrangementWorking,
  setArrangementOrder,
} from '../../db/queries/sections/arrangements';
import { listChapters } from '../../db/queries/sections/chapters';
import { spawnVariant } from '../../db/queries/sections/sections';
import { listChapterRoster } from '../../services/sections/chapterRoster';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { storeManuscript } from './manuscriptFixture';

const BOOK = 'bk-roster';

/** Neither their numbers nor the order in which they are stored is that of the manuscript. */
function plantBooks(): void {
  const series = getDatabase();
  series
    .insert(schema.books)
    .values([
      { id: BOOK, number: 1, title: 'The Test Adventures' },
      { id: 'bk-empty', number: 2, title: 'Notes, No Chapters' },
      { id: 'bk-noarr', number: 3, title: 'Never Arranged' },
    ])
    .run();
  // Five hundred signs hold every span planted below, the last of which runs from 400 to 440.
  const documentId = storeManuscript('roster', 'x'.repeat(500));
  // Number and start are separate arguments so that they can disagree: ch-c has number 1 but
  // starts at 300, while ch-a has number 2 and starts at 100.
  const found = (id: string, number: number, title: string, charStart: number) => ({
    id,
    bookId: BOOK,
    number,
    title,
    documentId,
    charStart,
    charEnd: charStart + 40,
    detectionSource: 'detected',
    createdAt: '2020-01-01 10:00:00',
  });
  // Makes a child of ch-a with no document and no offsets, so a span cannot decide its place. The
  // variants built here share one createdAt, which therefore cannot tell them apart either.
  const variant = (id: string, title: string, text: string, branchReason: string) => ({
    id,
    bookId: BOOK,
    number: 0,
    title,
    detectionSource: 'authored',
    createdAt: '2020-01-03 10:00:00',
    bodyText: text,
    branchText: text,
    parentId: 'ch-a',
    branchReason,
  });
  // The order of this array matters. v-zz comes before v-aa so that a tie settled by row and a tie
  // settled by id would give opposite results.
  const chapters: (typeof schema.chapters.$inferInsert)[] = [
    found('ch-c', 1, 'Third', 300),
    found('ch-a', 2, 'First', 100),
    {
      ...found('ch-auth-span', 3, 'Second, edited', 200),
      detectionSource: 'authored',
      bodyText: 'the author reworked this one',
    },
    found('ch-d', 4, 'Fourth', 400),
    {
      id: 'ch-hand',
      bookId: BOOK,
      number: 5,
      title: 'Hand-made',
      bodyText: 'written from notes',
      detectionSource: 'authored',
      createdAt: '2020-01-02 10:00:00',
    },
    variant('v-zz', 'First — bleaker', 'a bleaker first', 'a bleaker opening'),
    variant('v-aa', 'First — warmer', 'a warmer first', 'a warmer opening'),
    { id: 'solo', bookId: 'bk-noarr', number: 1, title: 'Alone', detectionSource: 'authored' },
  ];
  // Inserting the chapters one by one stores them in the order of the array, on which the tie
  // between v-zz and v-aa depends.
  for (const chapter of chapters) series.insert(schema.chapters).values(chapter).run();
}

/**
 * The whole listing becomes one string, so a changed field or a changed row order both show up as
 * a difference.
 */
const fingerprint = (): string => JSON.stringify(listChapters(BOOK));
const idsOf = (roster: RosterEntry[]): string[] => roster.map(({ chapterId }) => chapterId);
const entryOf = (roster: RosterEntry[], id: string): RosterEntry | undefined =>
  roster.find(({ chapterId }) => chapterId === id);
/**
 * A chapter outside the arrangement is written with null, so a change of membership alters the
 * string just as a new position does.
 */
const positionsOf = (roster: RosterEntry[]): string =>
  roster.map(({ chapterId, position }) => `${chapterId}:${position}`).join(' ');
/**
 * The flag and the position have to agree. An entry that was not found passes neither this test
 * nor isLeftOut, since undefined is neither true nor false.
 */
const isHeld = (entry: RosterEntry | undefined): boolean => entry?.inArrangement === true && entry.position !== null;
const isLeftOut = (entry: RosterEntry | undefined): boolean =>
  entry?.inArrangement === false && entry.position === null;

/**
 * With the planted rows the checks expect ch-a, its two variants, ch-auth-span, ch-c, ch-d, the
 * spawned variant and then ch-hand.
 */
function checkOrder(roster: RosterEntry[], unplaced: string, { ok }: Recorder): void {
  const ids = idsOf(roster);
  const at = (id: string): number => ids.indexOf(id);
  // An id that is missing has index -1, which would count as lying before everything else.
  // Requiring an index of at least 0 makes a lost chapter fail the check.
  const inOrder = (...expected: string[]): boolean =>
    expected.every((id, index) => at(id) >= 0 && (index === 0 || at(expected[index - 1] as string) < at(id)));

  ok(
    '2. chapters carrying a span read in ascending char_start order, not in table order',
    inOrder('ch-a', 'ch-c', 'ch-d'),
    `ch-a=${at('ch-a')} ch-c=${at('ch-c')} ch-d=${at('ch-d')}`,
  );
  const spanned = ['ch-a', 'ch-auth-span', 'ch-c', 'ch-d'];
  ok(
    '3. a chapter with no span sorts after every chapter that has one',
    spanned.every((id) => inOrder(id, 'ch-hand')),
    `ch-hand=${at('ch-hand')} spanned=${spanned.map(at)}`,
  );
  // The two entries after ch-a are compared as a sorted copy, because only their presence matters
  // here; which of them comes first is left to check 10.
  const afterA = ids.slice(at('ch-a') + 1, at('ch-a') + 3);
  const afterD = ids[at('ch-d') + 1];
  ok(
    '4. a variant sorts directly beneath its lineage root rather than at the end of the roster',
    `${[...afterA].sort()}` === 'v-aa,v-zz' && afterD === unplaced,
    `afterA=${afterA} afterD=${afterD}`,
  );
  ok(
    "5. an 'authored' chapter that carries a span sorts BY THAT SPAN, between the chapters either side of it",
    inOrder('ch-a', 'ch-auth-span', 'ch-c'),
    `ch-a=${at('ch-a')} ch-auth-span=${at('ch-auth-span')} ch-c=${at('ch-c')}`,
  );
  ok(
    '6. chapters in the working arrangement report a position; chapters in none report false and null',
    [...spanned, 'ch-hand'].every((id) => isHeld(entryOf(roster, id))) &&
      ['v-aa', 'v-zz', unplaced].every((id) => isLeftOut(entryOf(roster, id))),
    roster.map(({ chapterId, position }) => `${chapterId}:${position ?? '—'}`).join(' '),
  );
  const warmer = entryOf(roster, 'v-aa');
  ok(
    '6b. a variant reports itself as one, with its branch reason and its depth',
    warmer?.isVariant === true && warmer.branchReason === 'a warmer opening' && warmer.depth === 1 && !warmer.hasSpan,
    `isVariant=${warmer?.isVariant} reason=${warmer?.branchReason} depth=${warmer?.depth}`,
  );
}

/**
 * Finds the new arrangement by name in the list that createArrangement returns, so a name must not
 * be used twice within the book.
 */
function createArrangementOf(name: string, order: string[]): string {
  const id = createArrangement(BOOK, name).find((one) => one.name === name)?.id ?? '';
  setArrangementOrder(id, order);
  return id;
}

/**
 * Needs the roster and prints from before the switch. Both arrangements are created first, but
 * only Reversed becomes the working one; Partial stays aside for check 7.
 */
function checkSwitch(before: RosterEntry[], prints: [string, string], { ok }: Recorder): void {
  const reversed = createArrangementOf('Reversed', ['ch-hand', 'ch-d', 'ch-auth-span', 'ch-a', 'ch-c']);
  const partial = createArrangementOf('Partial', ['ch-a', 'ch-c']);
  makeArrangementWorking(reversed);
  // Taken straight after the switch and before the next roster read, so that a later print can
  // show whether the reads below altered anything.
  const switched = fingerprint();
  const after = listChapterRoster(BOOK, null);
  // Without this the equal order would prove little, since a switch that did nothing would pass as
  // well. Reversed puts ch-hand at 1 and ch-a at 4.
  const moved = positionsOf(after) !== positionsOf(before);
  ok(
    '1. ⭐ the roster order is byte-identical across a switch that reorders the book — and the positions moved',
    `${idsOf(after)}` === `${idsOf(before)}` && moved,
    `before=${idsOf(before)} after=${idsOf(after)} positionsMoved=${moved}`,
  );

  // Passing an id asks about that arrangement, whereas null asks about the working one. Partial
  // holds ch-a at 1 and ch-c at 2, so ch-d is left out here and yet held in the roster read above.
  const inPartial = listChapterRoster(BOOK, partial);
  const [held, leftOut] = [entryOf(inPartial, 'ch-a'), entryOf(inPartial, 'ch-d')];
  const working = entryOf(after, 'ch-d')?.inArrangement;
  ok(
    '7. a chapter absent from a non-working arrangement reports false for it while reporting true for the working one',
    isLeftOut(leftOut) && working === true && held?.position === 1,
    `partial(ch-d)=${leftOut?.inArrangement} working(ch-d)=${working} partial(ch-a)=${held?.position}`,
  );

  const ids = idsOf(after);
  const identical = `${idsOf(listChapterRoster(BOOK, null))}` === `${ids}`;
  const [warmer, bleaker] = [ids.indexOf('v-aa'), ids.indexOf('v-zz')];
  ok(
    '10. two consecutive reads are identical, and rows sharing a created_at second order by row',
    identical && bleaker < warmer,
    `identical=${identical} v-aa=${warmer} v-zz=${bleaker}`,
  );

  // Each pair of prints encloses roster reads: one read in the first pair, three in the second.
  const preStable = prints[0] === prints[1];
  const postStable = switched === fingerprint();
  // Shows that the print can change at all; otherwise the two stable pairs could come from a
  // listing that ignores the arrangement.
  const switchMoved = switched !== prints[0];
  ok(
    '8. listChapters returns byte-identical results across every roster call (and did move at the switch)',
    preStable && postStable && switchMoved,
    `preStable=${preStable} postStable=${postStable} switchMoved=${switchMoved}`,
  );
}

/**
 * Neither book was given an arrangement. The first has no chapters either, while the second holds
 * the single chapter solo.
 */
function checkOtherBooks({ ok }: Recorder): void {
  ok(
    '9. a book with no chapters returns an empty roster and does not throw',
    listChapterRoster('bk-empty', null).length === 0,
  );
  const alone = listChapterRoster('bk-noarr', null);
  ok(
    '9b. a book with chapters but no arrangement lists them, all reporting no membership',
    alone.length === 1 && isLeftOut(alone[0]),
    `count=${alone.length} inArrangement=${alone[0]?.inArrangement}`,
  );
}

const RUN: SelfCheckOptions = {
  name: 'ROSTER',
  banner: 'ROSTER smoke — a chapter listing that arrangements cannot move (26-04)',
  closing: CLOSINGS.allGreen,
};

/** A listing of a book's chapters that keeps its order whatever the book is arranged to. */
export const runRosterSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) => {
    initDatabase(':memory:');
    plantBooks();
    // Spawned before the default arrangement is ensured, so the variant already exists at that
    // moment and check 6 can expect it to be left out all the same.
    const unplaced = spawnVariant('ch-d', 'a colder ending').id;
    ensureDefaultArrangement(BOOK);
    // Read once the setup is complete, so that nothing but the roster call stands between this
    // print and the next.
    const before = fingerprint();
    const roster = listChapterRoster(BOOK, null);
    const prints: [string, string] = [before, fingerprint()];
    console.log(`  · roster order: ${idsOf(roster).join(' → ')}`);
    checkOrder(roster, unplaced, recorder);
    checkSwitch(roster, prints, recorder);
    checkOtherBooks(recorder);
  });
