/*
 * Follows a generated text from ingested document to chapter, and then into the book's
 * arrangements. `checkChapter` promotes the document under a parent chapter, checks the new record
 * and passes both ids to `checkArranging`. After that it repeats the promotion and tries an
 * unknown document, and neither may add a chapter. The steps build on one another in the database,
 * so their order is part of the test.
 */
import { SECTION_UNPOSITIONED } from '../../../../shared/types/sections/section';
import {
  createArrangement,
  makeArrangementWorking,
  setArrangementOrder,
} from '../../../db/queries/sections/arrangements';
import { createChapter, getChapter, listChapters } from '../../../db/queries/sections/chapters';
import { makeChapterFromDocument } from '../../../services/ingestion/chapters/chapterSpine/fromDocument';
import { createNextBook } from '../../../services/sections/chapterFactory';
import { listChapterRoster } from '../../../services/sections/chapterRoster';
import { detectChapters } from '../../../services/sections/detection/chapterDetection';
import type { Recorder } from '../../kit/selfCheck';
import { allHold, countOf, matches } from '../../kit/verdicts';
import { GENERATION_PROSE, SITE } from './fixture';

function checkArranging({ ok }: Recorder, bookId: string, parentId: string, chapterId: string): void {
  // Index 1 is the place right after the parent, which is the first chapter of the book. The null
  // stands where an arrangement id would go.
  ok(
    '18c. ★★ the branch sits BESIDE its parent — immediately after it, one level down',
    ...matches(listChapterRoster(bookId, null)[1], { chapterId, depth: 1, isVariant: true }),
  );
  const name = 'The alternate reality';
  // The arrangement calls return the whole list, so the one under test is picked out by name.
  // `held` reduces its slots to chapter ids in order. If the name is missing, `held` is undefined
  // and the comparison fails.
  const alternate = (all: ReturnType<typeof createArrangement>) => {
    const found = all.find((arrangement) => arrangement.name === name);
    return { ...found, held: found?.slots.map((slot) => slot.chapterId) };
  };
  const { id = '' } = alternate(createArrangement(bookId, name));
  ok(
    '18d. ★★★ an alternate arrangement holds the variant AND its parent',
    ...matches(alternate(setArrangementOrder(id, [parentId, chapterId])), { held: [parentId, chapterId] }),
  );
  const entry = listChapterRoster(bookId, id).find((one) => one.chapterId === chapterId);
  // The position counts from 1: the order was set as parent then variant, so the variant is at 2.
  ok(
    '18e. ★★ the roster reports the variant as IN that arrangement, with a position',
    ...matches(entry, { inArrangement: true, position: 2 }),
  );
  // The same arrangement held two chapters a moment ago and now holds the parent alone. This step
  // comes last because it changes what the earlier ones looked at.
  ok(
    '18f. 🔴 making it working DROPS the unplaced variant — the limitation the page states, made mechanical',
    ...matches(alternate(makeArrangementWorking(id)), { isWorking: true, held: [parentId] }),
  );
}

export function checkChapter(recorder: Recorder, documentId: string): void {
  const { ok } = recorder;
  // The prose does open with a numbered heading, and still no chapter is detected, so
  // `makeChapterFromDocument` has to be called outright.
  ok(
    '16. ★★ the detector finds NO chapter in a generation — which is WHY a promotion has to exist',
    ...matches(detectChapters(GENERATION_PROSE), { chapters: [], confidence: 'none' }),
  );
  const bookId = createNextBook(SITE.book).id;
  const parentId = createChapter({ bookId, number: 1, title: 'The Vellorian Scandal, as she wrote it' }).id;
  const branchReason = 'written by gate-model:v1 to your brief';
  // Kept as one object because the repeated promotion must send the same input, and the failing
  // one differs in the document id alone.
  const kept = { documentId, title: SITE.sectionTitle, bookTitle: SITE.book, parentChapterId: parentId, branchReason };
  const made = makeChapterFromDocument(kept);
  // The later checks all need the chapter, so a refusal stops the run here instead of turning each
  // of them red.
  if (!made.ok) throw new Error(`refused: ${made.why}`);
  const { chapterId } = made;
  const chapter = getChapter(chapterId);
  // Spreading the string counts code points. Each of the 12 paragraphs ends in a sign that takes
  // two string positions, so plain `length` would be 12 too high.
  ok(
    '17. ★★ the promotion makes a chapter carrying the document and its WHOLE span, in codepoints',
    ...matches(chapter, { documentId, charStart: 0, charEnd: [...GENERATION_PROSE].length }),
  );
  ok(
    "17b. ★★ a promoted chapter says 'promoted' — never 'detected', never 'authored'",
    ...matches(chapter, { detectionSource: 'promoted' }),
  );
  const ordered = listChapters(bookId).map(({ id }) => id);
  // `number` comes from the promotion's result and `ordered` from the listing, joined so that one
  // comparison covers both.
  ok(
    '18. ★ a promoted chapter is UNPOSITIONED — in the roster, absent from the ordered listing',
    ...matches({ ...made, ordered }, { number: SECTION_UNPOSITIONED, ordered: [parentId] }),
  );
  ok(
    '18b. ★★ a promoted generation BRANCHES from the chapter it was written for, with a reason',
    ...matches(chapter, { parentId, branchReason }),
  );
  checkArranging(recorder, bookId, parentId, chapterId);

  // A function, so that the table is counted afresh after each attempt. The 2 are the parent and
  // the promoted chapter, which means that the run has to start with no others.
  const nothingMade = () => matches({ chapters: countOf('chapters') }, { chapters: 2 });
  ok(
    '19. ★★ promoting twice returns the SAME chapter and creates nothing',
    ...allHold(matches(makeChapterFromDocument(kept), { chapterId, alreadyPromoted: true }), nothingMade()),
  );
  const unread = makeChapterFromDocument({ ...kept, documentId: 'no-such-document-id' });
  // `nothingMade()` is evaluated after the attempt above, so a chapter written before the refusal
  // would be counted.
  ok(
    '20. ★ an un-ingested generation is refused by name and no chapter is written',
    ...allHold([!unread.ok && unread.why.includes('read'), JSON.stringify(unread)], nothingMade()),
  );
}
