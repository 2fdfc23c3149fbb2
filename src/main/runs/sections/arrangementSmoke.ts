/*
 * Checks how several named orders of one book behave while they are created, switched, deleted and
 * given variants. The working arrangement stores no slots and reports the book's own chapter
 * order, called the spine here; the others keep stored slots that are captured when they are
 * created or switched away from. The check functions share one in-memory database and must run in
 * order, since the deletions use the arrangements that the switches made. Parentage and branch
 * data are compared before the variants add a row of their own.
 */
import { eq } from 'drizzle-orm';
import type { Arrangement } from '../../../shared/types/sections/arrangement';
import { getDatabase, initDatabase, schema } from '../../db/database';
import { countRows } from '../../db/queries/common/countRows';
import {
  createArrangement,
  deleteArrangement,
  ensureDefaultArrangement,
  listArrangements,
  makeArrangementWorking,
  setArrangementOrder,
} from '../../db/queries/sections/arrangements';
import {
  deleteSection,
  listSectionsForBook,
  placeSectionInBook,
  spawnVariant,
} from '../../db/queries/sections/sections';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { storeManuscript } from './manuscriptFixture';

const BOOK = 'bk-arrange';
/**
 * Taken as half-open ranges, the offsets cut the planted text into 'One.', 'Two.' and 'Three.',
 * each 4 or 6 characters long with the space between them left out. 'Four.' belongs to no chapter.
 */
const DETECTED = [
  { id: 'ch-1', number: 1, title: 'One', charStart: 0, charEnd: 4 },
  { id: 'ch-2', number: 2, title: 'Two', charStart: 5, charEnd: 9 },
  { id: 'ch-3', number: 3, title: 'Three', charStart: 10, charEnd: 16 },
];

/**
 * Reads the order afresh on each call, as in 'ch-1,ch-2,ch-3', so a value taken before an
 * operation can be compared with one taken after it.
 */
const spine = (): string =>
  listSectionsForBook(BOOK)
    .map(({ id }) => id)
    .join();
const spineNums = (): number[] => listSectionsForBook(BOOK).map(({ number }) => number);
/**
 * An empty book passes this test too, which is why the check after a deletion also asks for the
 * number of chapters.
 */
const contiguous = (): boolean => spineNums().every((number, index) => number === index + 1);
const orderOf = (arrangement: Arrangement | undefined): string | undefined =>
  arrangement?.slots.map(({ chapterId }) => chapterId).join();

/**
 * Sorted by id and not by number, so renumbering the spine cannot change the order of the rows and
 * the lineage comparison reacts only to the columns it picks.
 */
const chapterRows = () =>
  getDatabase()
    .select()
    .from(schema.chapters)
    .where(eq(schema.chapters.bookId, BOOK))
    .orderBy(schema.chapters.id)
    .all();
const lineage = (): string[][] =>
  chapterRows().map(({ id, parentId, branchReason, branchText }) => [id, parentId ?? '', branchReason, branchText]);

const { arrangementSlots } = schema;
/**
 * Counts stored rows and not the slots an arrangement reports. The two differ for the working
 * arrangement, which reports the spine while it holds no rows.
 */
const slotRowCount = (arrangementId: string): number =>
  countRows(arrangementSlots, eq(arrangementSlots.arrangementId, arrangementId));

/**
 * Answers the state at the moment of the call. A result held across a switch keeps its old slots
 * and isWorking, so the checks look the arrangement up again when they need the new state.
 */
function arrangementNamed(name: string): Arrangement {
  const found = listArrangements(BOOK).find((one) => one.name === name);
  if (!found) throw new Error(`The book has no arrangement called ${name}.`);
  return found;
}

function plantBook(): void {
  const series = getDatabase();
  series.insert(schema.books).values({ id: BOOK, number: 1, title: 'The Test Adventures' }).run();
  const documentId = storeManuscript('arrange', 'One. Two. Three. Four.');
  const chapters = DETECTED.map((row) => ({ ...row, bookId: BOOK, documentId, detectionSource: 'detected' }));
  series.insert(schema.chapters).values(chapters).run();
}

function checkFirstArrangement({ ok }: Recorder): void {
  const before = spine();
  const listed = ensureDefaultArrangement(BOOK);
  const [only] = listed;
  // When no arrangement came back the count becomes '?', which never equals 0, so the check fails
  // with a readable detail and does not throw.
  const stored = only ? slotRowCount(only.id) : '?';
  ok(
    '1. ensureDefaultArrangement mints one working arrangement, zero slots, and renumbers nothing',
    listed.length === 1 && only?.isWorking === true && stored === 0 && spine() === before,
    `count=${listed.length} working=${only?.isWorking} slots=${stored} spine=${spine()}`,
  );
  ok('1b. the working arrangement reports the spine as its order', orderOf(only) === spine(), orderOf(only));
  const again = ensureDefaultArrangement(BOOK).length;
  ok('2. a second ensureDefaultArrangement adds nothing', again === 1, `count=${again}`);
}

function checkSwitches({ ok }: Recorder): void {
  const atStart = spine();
  createArrangement(BOOK, 'Reversed');
  const created = arrangementNamed('Reversed');
  ok(
    '3. createArrangement captures the spine order exactly, and is not working',
    orderOf(created) === atStart && !created.isWorking && slotRowCount(created.id) === DETECTED.length,
    `slots=${orderOf(created)} working=${created.isWorking}`,
  );

  // The order is set while the arrangement is not yet working, so the spine must still be
  // untouched until the switch. After it the spine reads ch-3, ch-2, ch-1 with the numbers 1, 2,
  // 3.
  setArrangementOrder(created.id, ['ch-3', 'ch-2', 'ch-1']);
  makeArrangementWorking(created.id);
  ok(
    '4. making an arrangement working renumbers the spine to its order',
    spine() === 'ch-3,ch-2,ch-1' && contiguous(),
    `spine=${spine()} nums=${spineNums()}`,
  );
  // Default held no slots while it was working. Its order can therefore only come from a capture
  // during the switch, before the renumbering; a capture made later would hold the reversed order.
  const outgoing = arrangementNamed('Default');
  ok(
    '5. the outgoing arrangement captured the order the spine had immediately before the switch',
    !outgoing.isWorking && orderOf(outgoing) === atStart,
    `captured=${orderOf(outgoing)} expected=${atStart}`,
  );

  createArrangement(BOOK, 'Third');
  // Two more switches in a row, to Third and back to Reversed. A switch that failed to clear the
  // previous flag would leave more than one arrangement working.
  makeArrangementWorking(arrangementNamed('Third').id);
  makeArrangementWorking(created.id);
  const working = listArrangements(BOOK).filter(({ isWorking }) => isWorking).length;
  ok('6. exactly one arrangement is working after repeated switches', working === 1, `count=${working}`);
  // Reversed had three stored slots when it was created. Working again, it must have none, or its
  // order would exist both in its slots and in the spine.
  const stored = slotRowCount(created.id);
  ok('6b. the working arrangement holds zero stored slots', stored === 0, `count=${stored}`);

  makeArrangementWorking(outgoing.id);
  ok(
    '7. switching back restores the original order exactly',
    spine() === atStart,
    `spine=${spine()} expected=${atStart}`,
  );
}

function checkDeletions({ ok }: Recorder): void {
  deleteSection('ch-2');
  // Read before the switch, while the order still comes from stored slots. Those were ch-3, ch-2,
  // ch-1, so without ch-2 the two left must report positions 1 and 2 and not 1 and 3.
  const reversed = arrangementNamed('Reversed');
  const positions = reversed.slots.map(({ position }) => position).join();
  makeArrangementWorking(reversed.id);
  ok(
    '8. a slot pointing at a deleted chapter is skipped, and the survivors stay contiguous from 1',
    !orderOf(reversed)?.includes('ch-2') && positions === '1,2' && contiguous() && spineNums().length === 2,
    `slots=${orderOf(reversed)} positions=${positions} nums=${spineNums()}`,
  );

  const before = spine();
  const rows = chapterRows().length;
  // Reversed is working by now. A refusal is seen from the returned list still holding it, not
  // from an error. Third is not working, so its deletion must go through.
  const refused = deleteArrangement(reversed.id).some(({ id }) => id === reversed.id);
  const gone = !deleteArrangement(arrangementNamed('Third').id).some(({ name }) => name === 'Third');
  ok(
    '9. deleting the working arrangement is refused; deleting another touches no chapter',
    refused && gone && chapterRows().length === rows && spine() === before,
    `refused=${refused} gone=${gone} spine=${spine()}`,
  );
}

function checkVariants({ ok }: Recorder): void {
  const reason = 'a colder opening';
  const variant = spawnVariant('ch-1', reason);
  const holdsVariant = ({ slots }: Arrangement): boolean => slots.some(({ chapterId }) => chapterId === variant.id);
  // Looks the number up on each call and gives undefined while the variant has no place in the
  // book. The check below rules undefined out first, since two missing numbers would otherwise
  // count as equal.
  const numberOfVariant = (): number | undefined =>
    listSectionsForBook(BOOK).find(({ id }) => id === variant.id)?.number;

  createArrangement(BOOK, 'WithVariant');
  const captured = holdsVariant(arrangementNamed('WithVariant'));
  placeSectionInBook(variant.id);
  const placedAt = numberOfVariant();
  createArrangement(BOOK, 'AfterPlace');
  // Taken before the switch, so the check on its slots concerns what was captured at creation and
  // not the spine that it reports once it is working.
  const afterPlace = arrangementNamed('AfterPlace');
  makeArrangementWorking(afterPlace.id);
  const switchedTo = numberOfVariant();
  ok(
    '11. an unplaced variant is not captured; a placed one keeps its position across a switch',
    !captured && placedAt !== undefined && switchedTo === placedAt && holdsVariant(afterPlace),
    `captured=${captured} placed=${placedAt} afterSwitch=${switchedTo}`,
  );
  const slot = listArrangements(BOOK)
    .flatMap(({ slots }) => slots)
    .find(({ chapterId }) => chapterId === variant.id);
  ok(
    '11b. a variant carries its branch reason and reports itself as a variant in an arrangement',
    slot?.isVariant === true && slot.branchReason === reason,
    `reason=${slot?.branchReason ?? 'absent'} isVariant=${slot?.isVariant}`,
  );
}

const RUN: SelfCheckOptions = {
  name: 'ARRANGEMENT',
  banner: 'ARRANGEMENT smoke — several named orderings of one book (26-03)',
  closing: CLOSINGS.allGreen,
};

/** Several orders of one book: the working one is the book's own, and no order ever costs a chapter. */
export const runArrangementSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) => {
    initDatabase(':memory:');
    plantBook();
    const before = lineage();
    checkFirstArrangement(recorder);
    checkSwitches(recorder);
    checkDeletions(recorder);
    // checkDeletions removes ch-2 on purpose, so its row is taken out of the expected side; the
    // rows of ch-1 and ch-3 must match exactly.
    const expected = JSON.stringify(before.filter(([id]) => id !== 'ch-2'));
    const after = JSON.stringify(lineage());
    recorder.ok(
      '10. parent_id / branch_reason / branch_text are byte-identical across every arrangement operation',
      after === expected,
      `before=${expected} after=${after}`,
    );
    // Stands after the lineage comparison because spawnVariant adds a chapter row, which would
    // make the two sides differ.
    checkVariants(recorder);
  });
