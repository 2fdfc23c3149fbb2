/*
 * Runs scripted model answers through whole passes over the planted book and compares what was
 * placed, refused and counted. Secret N's two quotations are placed without a model in each of
 * these passes, so 2 is the baseline of anchored values and 3 means that the hint of Secret P was
 * placed as well. Passes share one table that passWith empties first, so rows must be read from
 * the database before the next pass, while the returned reports can be compared later.
 */
import { listDisclosuresForFact } from '../../../../db/queries/disclosure/factDisclosures';
import type { Expectations } from '../../../kit/expectations';
import {
  byChapter,
  chapterTwoAt,
  classesAddUp,
  classesOf,
  HINT_OF_P,
  HINT_RUN,
  LAMP,
  MIRROR,
  offsetOf,
  passWith,
  REVEAL_RUN,
  type ScriptedPass,
  TWICE,
} from './fixture';

/** What becomes of a model's words: copied, made up, restyled, cut, or taken from a window that it wasn't shown. */

const NUMBERED = 'chapter nine, near the end';
/**
 * Differs from the book by two dashes in place of one space, so the words are right and the
 * punctuation isn't.
 */
const DASHED = HINT_RUN.replace('case under', 'case--under');
const IN_WINDOW_RESTYLED = `${REVEAL_RUN}--and he had taken it`;
/**
 * Both parts stand in chapter Two with other words between them, so the whole is not one run of
 * the book.
 */
const IN_WINDOW_ELIDED = `${REVEAL_RUN}.... before the ship ever sailed`;

const AT_LAMP = [['derived', 'chapter', 'ch-A', offsetOf(LAMP)]];
const AT_REVEAL = [['derived', 'chapter', 'ch-B', offsetOf(REVEAL_RUN)]];

const waysOf = (pass: ScriptedPass) => [pass.anchored, pass.anchoredViaRecovery, pass.anchoredViaElision];
const walkOf = ({ refusals }: ScriptedPass) =>
  refusals.map(({ walkIndex, windowsRemaining, windowStart }) => [walkIndex, windowsRemaining, windowStart]);

export async function checkAnswers({ equal }: Expectations): Promise<void> {
  const honest = await passWith(byChapter('', LAMP));
  // askedResolver counts values and not asks: one hint was asked about in two windows and counts
  // once. The note is compared with the trimmed sentence, though it was planted with a space at
  // either end.
  equal(
    'A7. a copied passage becomes a position — and the walk went BACKWARD from the citation, ch-B then ch-A',
    [
      honest.places,
      listDisclosuresForFact('fP')[0]?.note,
      honest.askedResolver,
      honest.asks.map(({ passage }) => passage.slice(0, 11)),
    ],
    [AT_LAMP, HINT_OF_P, 1, ['Chapter Two', 'Chapter One']],
  );
  const inventing = await passWith(MIRROR);
  const numbering = await passWith(NUMBERED);
  equal(
    'A8. ★★ words the passage does not contain are REFUSED — invented prose AND a chapter number, both',
    [inventing, numbering].map((pass) => [pass.places, pass.skippedQuoteAbsent, pass.refusedSample]),
    [MIRROR, NUMBERED].map((words) => [[], 1, [words]]),
  );
  equal(
    'A9. ★★ A8’s CONTROL — the SAME stub shape returning real words DOES write; the writer is alive',
    [honest.anchored, honest.skippedQuoteAbsent, inventing.anchored],
    [3, 0, 2],
  );

  // A plain string answers whichever window is asked, so both of these meet chapter Two first,
  // where the hint's words don't stand.
  const dashing = await passWith(DASHED);
  const elsewhere = await passWith(HINT_RUN);
  const refused = [inventing, numbering, dashing, elsewhere];
  equal(
    'A13. invented prose is classed `invented`, and the three classes SUM to skippedQuoteAbsent',
    [classesOf(inventing), [honest, ...refused].every(classesAddUp)],
    [[1, 0, 0], true],
  );
  equal(
    'A14. ★★ WORD-PERFECT prose refused on punctuation is classed `typography` — still ABSENT, still no row',
    [classesOf(dashing), dashing.places],
    [[0, 1, 0], []],
  );
  // windowEnd is taken out before the comparison; A24 checks it on another refusal.
  equal(
    'A15. real prose from ANOTHER window is classed `outside-window`, writes nothing, and records its window',
    [classesOf(elsewhere), elsewhere.places, elsewhere.refusals.map(({ windowEnd, ...refusal }) => refusal)],
    [
      [0, 0, 1],
      [],
      [
        {
          secretName: 'Secret P',
          eventKind: 'exposed',
          documentId: 'doc-2',
          windowStart: chapterTwoAt,
          walkIndex: 0,
          windowsRemaining: 1,
          klass: 'outside-window',
          returned: HINT_RUN,
        },
      ],
    ],
  );
  equal(
    'A18. ★★ 39-04 — the DEFAULT arm is `control`, because the treatment was measured and LOST',
    honest.asks.map(({ arm }) => arm),
    ['control', 'control'],
  );
  equal(
    'A16. ★★ THE REGRESSION — the split moved NO row, NO position and NO rung; every arm writes what it did',
    [honest.places, honest.refusals, refused.map((pass) => [pass.anchored, pass.places])],
    [AT_LAMP, [], refused.map(() => [2, []])],
  );

  const restyled = await passWith(IN_WINDOW_RESTYLED);
  equal(
    'A19. ★★ 39-05 — in-window prose restyled on PUNCTUATION is now ANCHORED by the recovery ladder',
    [waysOf(restyled), restyled.places, restyled.refusals],
    [[3, 1, 0], AT_REVEAL, []],
  );
  // An elision is counted as a recovery too, hence 3 anchored, 1 recovered, 1 elided.
  const elided = await passWith(IN_WINDOW_ELIDED);
  equal(
    'A20. ★★ an ELIDED composite anchors at the FIRST segment, and is tallied as an elision',
    [waysOf(elided), elided.places, elided.refusals],
    [[3, 1, 1], AT_REVEAL, []],
  );
  equal(
    'A21. ★★ THE LIMIT — the ladder is CONFINED: the same trick from ANOTHER window is still refused',
    [waysOf(honest), ...refused.map(waysOf)],
    [[3, 0, 0], ...refused.map(() => [2, 0, 0])],
  );

  // One ambiguous value comes from the secret "Said twice" with no model involved, so 2 means that
  // the answer was ambiguous too, even in capitals. The bell rings once in each chapter, so within
  // the window of chapter Two it is unique and gets placed.
  const repeated = [await passWith(TWICE), await passWith(TWICE.toUpperCase()), await passWith('The bell rang twice')];
  equal(
    'A12. words that stand twice in the window are not placed; a second time outside it does not count',
    repeated.map((pass) => [pass.skippedAmbiguous, pass.places[0]?.[2]]),
    [
      [2, undefined],
      [2, undefined],
      [1, 'ch-B'],
    ],
  );
  // Chapter Two answers "not here", so the refusal falls on the second window: index 1, none
  // remaining, from 0 up to the start of chapter Two.
  const late = await passWith(byChapter('', MIRROR));
  equal(
    'A24. ★★ a refusal records WHERE in the walk it happened, and how much book it walked away from',
    [walkOf(inventing), walkOf(late), late.refusals[0]?.windowEnd, classesAddUp(late)],
    [[[0, 1, chapterTwoAt]], [[1, 0, 0]], chapterTwoAt, true],
  );
}
