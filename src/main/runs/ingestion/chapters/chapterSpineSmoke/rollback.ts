/*
 * Checks that taking back a detection removes what the run made and leaves the rest. One check
 * goes through a real detection that borrows the title of an older book; the other writes books
 * and chapters with fixed times and sources, so that each falls on a known side of the rule. A
 * detected chapter made after the cutoff goes, and so does a book made after it that is left
 * without chapters.
 */
import { getDatabase, schema } from '../../../../db/database';
import { countRows } from '../../../../db/queries/common/countRows';
import { getBook, listBooks } from '../../../../db/queries/sections/books';
import { getChapter } from '../../../../db/queries/sections/chapters';
import { rollbackChapterSpine } from '../../../../services/ingestion/chapters/chapterSpine';
import type { Check } from './fixtures';
import { addPlaceholderBook, storeAndDetect } from './persistence';

export function checkRoundTrip(check: Check): void {
  addPlaceholderBook('rt-bk');
  // Sixty seconds back puts the cutoff before the chapters about to be written and after the
  // placeholder of 2020.
  const aMinuteAgo = new Date(Date.now() - 60_000).toISOString();
  const { bookOutcome } = storeAndDetect('roundtrip.txt');
  check(bookOutcome === 'adopted', `AC-1 round trip: want 'adopted', got '${bookOutcome}'`);
  check(
    getBook('rt-bk')?.titleBeforeDetect === 'Book 1',
    'AC-1 round trip: the adopt did not RECORD the previous title — the rename is unreversible',
  );

  const restored = rollbackChapterSpine(aMinuteAgo).booksTitleRestored.length;
  // If the rollback had deleted the book, both fields come out undefined and fail the comparisons
  // below instead of throwing here.
  const { title, titleBeforeDetect } = getBook('rt-bk') ?? {};
  check(
    listBooks().length === 1,
    'AC-1 round trip: the adopted book was DELETED — it predates us; we only borrowed its title',
  );
  check(
    title === 'Book 1',
    `AC-1 round trip: the rollback left the book RENAMED to "${title}" — it started as "Book 1"`,
  );
  check(titleBeforeDetect === null, 'AC-1 round trip: title_before_detect was not cleared');
  check(restored === 1, `AC-1 round trip: want 1 title restored, got ${restored}`);
  check(countRows(schema.chapters) === 0, 'AC-1 round trip: chapters survived the rollback');
}

/** In the other form than the rows' times: compared as texts, it would come after all of that day. */
const CUT_OFF = '2026-07-17T00:00:00.000Z';

/**
 * bk-old is older than the cutoff, bk-run is newer and loses both its chapters, and bk-mixed is
 * newer too but keeps an imported one. Of the three, just bk-run should go.
 */
const BOOKS = [
  { id: 'bk-old', number: 1, title: 'Book 1', createdAt: '2026-01-01 00:00:00' },
  { id: 'bk-run', number: 2, title: 'Detected Book', createdAt: '2026-07-17 12:00:00' },
  { id: 'bk-mixed', number: 3, title: 'Mixed Book', createdAt: '2026-07-17 12:00:00' },
];

/**
 * Two conditions decide, the source and the time: c-new-1 and c-new-2 meet both, c-old fails on
 * time, c-authored and c-imported on source. So 2 of the 5 rows go.
 */
const CHAPTERS = [
  { id: 'c-new-1', bookId: 'bk-run', number: 1, detectionSource: 'detected', createdAt: '2026-07-17 12:00:01' },
  { id: 'c-new-2', bookId: 'bk-run', number: 2, detectionSource: 'detected', createdAt: '2026-07-17 12:00:02' },
  { id: 'c-old', bookId: 'bk-old', number: 1, detectionSource: 'detected', createdAt: '2026-05-01 00:00:00' },
  { id: 'c-authored', bookId: 'bk-old', number: 2, detectionSource: 'authored', createdAt: '2026-07-17 12:00:03' },
  { id: 'c-imported', bookId: 'bk-mixed', number: 1, detectionSource: 'imported', createdAt: '2026-07-17 12:00:04' },
].map((chapter) => ({ ...chapter, title: `t-${chapter.id}` }));

function checkDryRun(check: Check): void {
  const { chaptersTargeted, chaptersDeleted } = rollbackChapterSpine(CUT_OFF, { dryRun: true });
  const targeted = chaptersTargeted.map(({ id }) => id);
  const spares = (id: string, what: string) =>
    check(!targeted.includes(id), `AC-2 dryrun: the rollback is TARGETING ${what}`);
  spares('c-authored', "the authored chapter — the human's word");
  spares('c-imported', 'an imported chapter — an importer row');
  spares('c-old', 'a pre-cutoff row — the cutoff is not scoping');
  // Compares the whole list and its order, so an extra row would show here as well.
  check(targeted.join() === 'c-new-1,c-new-2', "AC-2 dryrun: the run's own rows are not targeted");
  check(chaptersDeleted === 0, 'AC-2 dryrun: a DRY RUN deleted rows');
  check(countRows(schema.chapters) === CHAPTERS.length, 'AC-2 dryrun: the fixture changed under a dry run');
}

export function checkRollbackScope(check: Check): void {
  getDatabase().insert(schema.books).values(BOOKS).run();
  getDatabase().insert(schema.chapters).values(CHAPTERS).run();
  // Has to precede the real rollback, which deletes the very rows that the dry run should list.
  checkDryRun(check);

  const { chaptersDeleted, booksRemoved, orphanChapters, detectedRemaining, ...tally } = rollbackChapterSpine(CUT_OFF);
  const [before, after] = [tally.survivorsBefore, tally.survivorsAfter].map((counts) => JSON.stringify(counts));
  check(chaptersDeleted === 2, `AC-1: want 2 deleted, got ${chaptersDeleted} (0 ⇒ the ISO/space compare bug)`);
  check(!!getChapter('c-authored'), "AC-1: the AUTHORED chapter was deleted — the human's word was overwritten");
  check(!!getChapter('c-imported'), 'AC-1: the IMPORTED chapter was deleted — an importer row was destroyed');
  check(!!getChapter('c-old'), 'AC-1: a PRE-CUTOFF detected chapter was deleted — the cutoff is not scoping');
  check(!getChapter('c-new-1') && !getChapter('c-new-2'), "AC-1: the run's own detected chapters survived");
  check(!getBook('bk-run'), 'AC-1: the run-created book was left behind, empty');
  check(!!getBook('bk-old'), 'AC-1: "Book 1" was removed — it predates the cutoff and is not ours to touch');
  check(!!getBook('bk-mixed'), 'AC-1: a book still holding an imported chapter was removed');
  check(booksRemoved === 1, `AC-1: want 1 book removed, got ${booksRemoved}`);
  check(tally.survivorsHeld, `AC-1: survivors changed ${before} -> ${after}`);
  check(orphanChapters === 0, `AC-1: ${orphanChapters} chapter(s) orphaned of a book`);
  // The one left is c-old, detected but from May. The authored and imported chapters also survive,
  // but their source keeps them out of this count.
  check(detectedRemaining === 1, `AC-1: want 1 pre-cutoff detected row left, got ${detectedRemaining}`);
}
