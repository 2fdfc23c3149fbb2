/*
 * Follows one family of sections through spawning, placing, re-detection, rollback and deletion.
 * The checks are one long story on a single database: every stage starts from the rows that the
 * stage before it left, so their order cannot be changed. Spawning returns the ids of the family,
 * placing adds one more section, and the last stage takes both. Expectations are built as
 * verdicts, which are joined where one claim needs several reads and then spread into the
 * recorder. Lineage, position in the book and divergence are followed separately, because a change
 * to one should leave the others alone.
 */
import { eq } from 'drizzle-orm';
import { divergenceState } from '../../../shared/sections/sectionDivergence';
import { SECTION_UNPOSITIONED, type SectionRow } from '../../../shared/types/sections/section';
import { getDatabase, schema } from '../../db/database';
import { resolveChapterAt } from '../../db/queries/sections/chapterSpans';
import { listChapters } from '../../db/queries/sections/chapters';
import {
  createAuthoredSection,
  deleteSection,
  getSection,
  listSectionLineage,
  listSectionsForBook,
  placeSectionInBook,
  reorderSections,
  spawnVariant,
  updateSectionBody,
} from '../../db/queries/sections/sections';
import { persistChapterSpine, rollbackChapterSpine } from '../../services/ingestion/chapters/chapterSpine';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { allHold, countOf, matches, type Verdict } from '../kit/verdicts';
import { DETECTED_CHAPTERS, MANUSCRIPT, storeManuscript } from './manuscriptFixture';

const [BOOK_ID, BOOK_TITLE] = ['bk-branch', 'The Test Adventures'];
const PROSE = 'The fog had lifted';
/**
 * Fourteen words against the four of the original phrase, and the first 18 signs are the same. The
 * expected numbers below come from this.
 */
const EDITED = `${PROSE} into the river, and Varrick said far more than nothing.`;
const [DARKER, FIRST_PERSON] = ['darker ending', 'try it in first person'];
/**
 * What a section outside the book looks like: the marker number and the flag are expected
 * together.
 */
const OUT_OF_BOOK = { number: SECTION_UNPOSITIONED, inBook: false };

/** The manuscript, a variant of its second chapter, and a variant of that variant. */
interface Family {
  documentId: string;
  x: string;
  y: string;
}

/**
 * For sections that must exist. A lost row stops the run with its id instead of letting later
 * comparisons work on null; getSection is called directly where absence is the expected answer.
 */
function section(id: string): SectionRow {
  const row = getSection(id);
  if (!row) throw new Error(`The section ${id} is gone.`);
  return row;
}

const placed = (rows: { id: string; number: number }[]): string[] => rows.map(({ id, number }) => `${number}:${id}`);

/** Both readers of the book give these sections, numbered from one. */
function spineIs(...ids: string[]): Verdict {
  // The position is written into each string, so a gap or a wrong number fails even when the ids
  // come in the right order.
  const spine = ids.map((id, index) => `${index + 1}:${id}`);
  return matches(
    { sections: placed(listSectionsForBook(BOOK_ID)), chapters: placed(listChapters(BOOK_ID)) },
    { sections: spine, chapters: spine },
  );
}

/**
 * Compares ids, depths and their order together, so a row that is missing, repeated or wrongly
 * nested fails.
 */
function treeIs(...rows: [id: string, depth: number][]): Verdict {
  return matches({ tree: listSectionLineage(BOOK_ID).map(({ id, depth }) => [id, depth]) }, { tree: rows });
}

/**
 * Used after placement and again after re-detection. The wordsBefore values are those of the
 * snapshots: 4 for x, taken from the original phrase, and 14 for y, taken from x once x had been
 * edited.
 */
const lineageStands = ({ x, y }: Family): Verdict =>
  allHold(
    matches(section(x), { parentId: 'ch-2', branchReason: DARKER }),
    matches(section(y), { parentId: x, branchReason: FIRST_PERSON }),
    matches(section(x).divergence, { wordsBefore: 4 }),
    matches(section(y).divergence, { wordsBefore: 14, changed: false }),
  );

/**
 * Any exception counts as a refusal. Had the call succeeded, it would have left a row behind,
 * which the row count in check 7 would also notice.
 */
function refusesReason(reason: string): boolean {
  try {
    spawnVariant('ch-2', reason);
    return false;
  } catch {
    return true;
  }
}

/**
 * Needs the two detected chapters in place. It leaves four rows behind, with both ch-2 and x
 * edited, and later stages rely on those edits.
 */
function checkSpawning({ ok }: Recorder, documentId: string): Family {
  const fresh = spawnVariant('ch-2', DARKER);
  const x = fresh.id;
  ok(
    '1. a variant of a detected section clones its resolved prose, its reason and its parent',
    ...matches(fresh, {
      body: PROSE,
      parentId: 'ch-2',
      branchReason: DARKER,
      origin: 'authored',
      title: `Two — ${DARKER}`,
    }),
  );
  ok(
    '2. a fresh variant is unpositioned and absent from the spine',
    ...allHold(matches(fresh, OUT_OF_BOOK), spineIs('ch-1', 'ch-2')),
  );
  ok(
    '3. a variant has no document, no char_start and no char_end',
    ...matches(fresh, { documentId: null, charStart: null, charEnd: null }),
  );
  // Offset 17 lies within the phrase, which runs from 13 to 31. A variant that had copied its
  // parent's offsets would compete for that place and raise the count of spans above two.
  const spans = { resolved: resolveChapterAt(documentId, 17), spanRows: countOf('chapters WHERE char_start NOT NULL') };
  ok(
    '4. an offset inside chapter two still resolves to chapter two, and only two rows hold a span at all',
    ...matches(spans, { resolved: 'ch-2', spanRows: 2 }),
  );

  const divergenceOf = (id: string) => ({ ...section(id).divergence, state: divergenceState(section(id).divergence) });
  // The parent is changed while the variant is still untouched. A variant measured against its
  // parent's present text, and not against the snapshot from its spawning, would now appear
  // changed.
  updateSectionBody('ch-2', 'An entirely different chapter, three times as long as it was, and quite changed.');
  ok(
    '5. editing the parent leaves the untouched variant reporting identical, with the same numbers',
    ...matches(divergenceOf(x), { ...fresh.divergence, state: 'untouched', firstDivergence: null }),
  );
  // The text grows from 4 words to 14, hence a delta of 10, and the two versions part at index 18,
  // where the phrase ends.
  updateSectionBody(x, EDITED);
  ok(
    '5b. editing the variant reports changed, with a positive delta and a divergence point',
    ...matches(divergenceOf(x), { state: 'diverged', changed: true, wordDelta: 10, firstDivergence: 18 }),
  );
  // Spawned only after x was edited, so that the text of x and the text of ch-2 differ and the
  // source of the copy can be recognised.
  const y = spawnVariant(x, FIRST_PERSON).id;
  ok(
    '6. a variant of an edited variant snapshots that variant, not the original',
    ...matches({ ...section(y), ...divergenceOf(y) }, { parentId: x, body: EDITED, state: 'untouched' }),
  );

  // The four rows expected afterwards are ch-1, ch-2, x and y.
  const refused = ['', '   \n '].map(refusesReason);
  ok(
    '7. a variant with no reason, or only whitespace, is refused and writes nothing',
    ...matches({ refused, rows: countOf('chapters') }, { refused: [true, true], rows: 4 }),
  );
  const counts = { chapters: listChapters(BOOK_ID).length, sections: listSectionsForBook(BOOK_ID).length };
  ok(
    '8. listChapters and listSectionsForBook see the same two positioned sections',
    ...matches(counts, { chapters: 2, sections: 2 }),
  );
  ok('8b. listChapters returns the spine in reading order, not row order', ...spineIs('ch-1', 'ch-2'));
  return { documentId, x, y };
}

/** Answers the id of the section that it adds to the book. */
function checkPlacing({ ok }: Recorder, family: Family): string {
  const { x, y } = family;
  // Reversing the chapters makes reading order differ from row order, so a reader that returned
  // rows as stored would fail from here on.
  reorderSections(BOOK_ID, ['ch-2', 'ch-1']);
  ok(
    '9. reordering renumbers the spine contiguously and leaves both variants unpositioned',
    ...allHold(spineIs('ch-2', 'ch-1'), matches(section(x), OUT_OF_BOOK), matches(section(y), OUT_OF_BOOK)),
  );
  // Two sections hold positions, so the next one is 3, although the table already has four rows.
  const added = createAuthoredSection(BOOK_ID, 'A new one');
  ok(
    "9b. a newly created section takes the next spine position, not a variant's",
    ...allHold(matches(added, { number: 3, inBook: true }), spineIs('ch-2', 'ch-1', added.id)),
  );

  // The family of x is rooted at ch-2, which holds position 1. The variant takes that number and
  // ch-2 leaves the book, so a family does not appear twice.
  placeSectionInBook(x);
  ok(
    "10. placing a variant gives it its family's position and vacates the member that held it",
    ...allHold(matches(section(x), { number: 1, inBook: true }), matches(section('ch-2'), OUT_OF_BOOK)),
  );
  ok(
    '10b. after a placement, both spine reads are still in reading order despite row order disagreeing',
    ...spineIs(x, 'ch-1', added.id),
  );
  ok(
    '11. placement leaves every parent_id, reason and snapshot untouched',
    ...allHold(lineageStands(family), matches(section('ch-2'), { parentId: null })),
  );
  // The first two rows are ch-2 and x. Although ch-2 has left the book, it still heads the tree,
  // since its family is placed through x.
  const [root, variant] = listSectionLineage(BOOK_ID);
  ok(
    '12. the tree returns every section once, in family order, with depths and no prose field',
    ...allHold(
      treeIs(['ch-2', 0], [x, 1], [y, 2], ['ch-1', 0], [added.id, 0]),
      matches(root, { inBook: false, body: undefined }),
      matches(variant, { inBook: true }),
    ),
  );
  return added.id;
}

/**
 * Works destructively, from re-detection down to a spine of two sections, so it has to come last.
 */
function checkSurvival({ ok }: Recorder, family: Family, added: string): void {
  const { documentId, x, y } = family;
  const chapters = DETECTED_CHAPTERS.map((chapter) => ({ ...chapter, headingText: chapter.title }));
  // By now ch-2 carries authored prose and is skipped, while ch-1 is still as detected and is
  // updated. The five rows are those two, x, y and the added section.
  const counts = persistChapterSpine(documentId, { bookTitle: BOOK_TITLE, chapters });
  ok(
    '13. a re-detect touches no variant: their parents, reasons and snapshots survive it intact',
    ...allHold(
      lineageStands(family),
      matches(
        { ...counts, rows: countOf('chapters') },
        { chaptersCreated: 0, chaptersUpdated: 1, chaptersSkippedAuthored: 1, rows: 5 },
      ),
    ),
  );
  // Of the five rows only ch-1 is still detected, so it alone disappears from the tree.
  rollbackChapterSpine('2000-01-01');
  ok(
    '14. a spine rollback deletes detected chapters, keeps every variant, and the tree still renders them',
    ...treeIs(['ch-2', 0], [x, 1], [y, 2], [added, 0]),
  );
  // Deletes the row directly, going round deleteSection and whatever else that does, to see how
  // the tree deals with a variant whose parent is gone.
  getDatabase().delete(schema.chapters).where(eq(schema.chapters.id, 'ch-2')).run();
  ok(
    '14b. a variant whose parent row is gone renders as a root and keeps its own child',
    ...treeIs([x, 0], [y, 1], [added, 0]),
  );

  // Read before the deletion, because it is the value that y must still show once x no longer
  // exists.
  const { divergence } = section(y);
  deleteSection(x);
  ok(
    '15. deleting a parent leaves its variant alive, re-rooted, with its snapshot measurement unchanged',
    ...matches({ ...section(y), parent: getSection(x) }, { parent: null, parentId: null, divergence }),
  );
  // Position 1 went with x, and y never held one. With no place in the family to take over, y goes
  // behind the added section, as number 2.
  placeSectionInBook(y);
  ok('16. placing a section whose family holds no position appends it to the end of the spine', ...spineIs(added, y));
  placeSectionInBook(y);
  ok('16b. placing a section that is already in the book changes nothing', ...spineIs(added, y));
}

const RUN: SelfCheckOptions = {
  name: 'SECTION_BRANCH',
  banner: 'SECTION_BRANCH smoke — spawn, place, and what a variant must never be (26-02)',
  closing: CLOSINGS.failureList,
};

/** A variant of a section lives beside the book until it is placed, and keeps its lineage whatever befalls the book. */
export const runSectionBranchSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withEmptySeries(() => {
      const documentId = storeManuscript('branch', MANUSCRIPT);
      const chapters = DETECTED_CHAPTERS.map((chapter) => ({ ...chapter, bookId: BOOK_ID, documentId }));
      getDatabase().insert(schema.books).values({ id: BOOK_ID, number: 1, title: BOOK_TITLE }).run();
      getDatabase().insert(schema.chapters).values(chapters).run();
      const family = checkSpawning(recorder, documentId);
      // Arguments are evaluated before the call, so checkPlacing runs to its end before
      // checkSurvival starts.
      checkSurvival(recorder, family, checkPlacing(recorder, family));
    }),
  );
