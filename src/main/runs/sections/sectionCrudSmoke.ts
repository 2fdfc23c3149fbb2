/*
 * Runs the author's writes against a real in-memory database: editing, adding, reordering,
 * deleting and renaming sections. The three groups of checks share one book and build on each
 * other, since the order and the rows that one group leaves are the starting point of the next.
 * The small readers at the top query the database at every call, so they show the state after the
 * latest write; an earlier state has to be kept in a variable.
 */
import { getDatabase, initDatabase, schema } from '../../db/database';
import {
  createAuthoredSection,
  deleteSection,
  getSection,
  listSectionsForBook,
  renameSection,
  reorderSections,
  updateSectionBody,
} from '../../db/queries/sections/sections';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { DETECTED_CHAPTERS, MANUSCRIPT, storeManuscript } from './manuscriptFixture';

const BOOK = 'bk-sections';

const spine = () => listSectionsForBook(BOOK);
const ids = (): string[] => spine().map(({ id }) => id);
const numbers = (): number[] => spine().map(({ number }) => number);
/**
 * Tests the numbers in the order in which the rows arrive, so a gap, a duplicate or a wrongly
 * sorted list fails. An empty list passes, which is why some checks also compare the length.
 */
const isContiguous = (): boolean => numbers().every((number, index) => number === index + 1);

/**
 * The document is stored before the chapters because they carry its id.
 */
function plantBook(): void {
  const series = getDatabase();
  series.insert(schema.books).values({ id: BOOK, number: 1, title: 'The Test Adventures' }).run();
  const documentId = storeManuscript('sections', MANUSCRIPT);
  const chapters = DETECTED_CHAPTERS.map((chapter) => ({ ...chapter, bookId: BOOK, documentId }));
  series.insert(schema.chapters).values(chapters).run();
}

/**
 * Has to run before the sections are reordered, since it takes ch-2 by its index in the spine.
 */
function checkProse({ ok }: Recorder): void {
  const found = spine()[1]?.body;
  ok(
    '1. listSectionsForBook resolves a detected span from the joined document',
    found === 'The fog had lifted',
    `got ${JSON.stringify(found)}`,
  );

  updateSectionBody('ch-2', 'The fog had NOT lifted.');
  const edited = getSection('ch-2');
  // Reading the whole table also catches an edit that leaves the original alone but stores a
  // second document.
  const [document, ...others] = getDatabase().select().from(schema.documents).all();
  ok(
    '2. an edit persists to body_text and the documents row is byte-identical',
    edited?.body === 'The fog had NOT lifted.' &&
      others.length === 0 &&
      document?.content === MANUSCRIPT &&
      document.contentHash === 'hash-sections',
    `body=${JSON.stringify(edited?.body)} docLen=${document?.content.length}`,
  );
  // The section that was not edited serves as the control: promotion must reach ch-2 and stop
  // there.
  const untouched = getSection('ch-1');
  ok(
    '2b. writing prose promotes the section to authored so a spine rollback cannot delete it',
    edited?.origin === 'authored' && untouched?.origin === 'detected',
    `ch-2=${edited?.origin} ch-1=${untouched?.origin}`,
  );
}

/**
 * Starts from ch-1 and ch-2 and adds a third, here called new. The order goes from ch-1, ch-2, new
 * to new, ch-1, ch-2 and then to ch-2, new, ch-1.
 */
function checkOrder({ ok }: Recorder): void {
  createAuthoredSection(BOOK, 'Three');
  let before = ids();
  const last = before.at(-1) as string;
  reorderSections(BOOK, [last, ...before.slice(0, -1)]);
  ok(
    '3. moving the last section to the front renumbers 1..N with no gap or duplicate',
    isContiguous() && ids()[0] === last && ids().length === 3,
    `nums=${numbers()} first=${ids()[0]} expected=${last}`,
  );

  before = ids();
  // The ids are kept by their old places, so that the expected order can be written down without
  // asking the database again.
  const [first, second, third] = before as [string, string, string];
  // Only ch-2 is named. The other two must follow it as they stood, new before ch-1, and not fall
  // out of the book.
  reorderSections(BOOK, [third]);
  ok(
    '4. a partial order puts the named section first and keeps the rest in relative order',
    isContiguous() && `${ids()}` === `${[third, first, second]}`,
    `after=${ids()} before=${before}`,
  );

  before = ids();
  // With no known id in the list nothing is moved to the front, and the existing order has to
  // remain as it is.
  reorderSections(BOOK, ['not-a-section', 'nope']);
  ok(
    '5. ids from outside the book are ignored and the order survives',
    isContiguous() && `${ids()}` === `${before}`,
    `after=${ids()}`,
  );

  // The middle one is now the section added above, so both detected chapters survive and ch-1 is
  // still there for the renaming check.
  const middle = ids()[1] as string;
  deleteSection(middle);
  ok(
    '6. deleting a middle section leaves the survivors contiguously numbered',
    isContiguous() && ids().length === 2 && !ids().includes(middle),
    `nums=${numbers()} ids=${ids()}`,
  );
}

/**
 * Relies on exactly two sections being left, which makes 3 the number of the appended one.
 */
function checkNewAndRenamed({ ok }: Recorder): void {
  const { number, origin, body, documentId, charStart } = createAuthoredSection(BOOK, 'Appended');
  ok(
    '7. a new section lands last, authored, empty, with no span',
    number === 3 && origin === 'authored' && body === '' && documentId === null && charStart === null,
    `n=${number} origin=${origin} body=${JSON.stringify(body)} doc=${documentId}`,
  );

  // Read afresh just before the renaming, because ch-1 has changed its position since it was
  // planted.
  const before = getSection('ch-1');
  renameSection('ch-1', 'One, Retitled');
  const after = getSection('ch-1');
  ok(
    '8. renaming changes the title and leaves prose, span and position untouched',
    after?.title === 'One, Retitled' &&
      after.body === before?.body &&
      after.charStart === before.charStart &&
      after.number === before.number,
    `title=${after?.title} body=${JSON.stringify(after?.body)} n=${after?.number}`,
  );
  ok(
    '9. getSection on an unknown id returns undefined and deleteSection is a no-op',
    getSection('no-such-section') === null && deleteSection('no-such-section').length === 0,
  );
}

const RUN: SelfCheckOptions = {
  name: 'SECTION_CRUD',
  banner: 'SECTION_CRUD smoke — the writes the author makes (26-01, added at the checkpoint)',
  closing: CLOSINGS.failureList,
};

/** What the author does to the sections of a book: her prose stays hers, and the book's numbers run without a gap. */
export const runSectionCrudSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) => {
    initDatabase(':memory:');
    plantBook();
    checkProse(recorder);
    checkOrder(recorder);
    checkNewAndRenamed(recorder);
  });
