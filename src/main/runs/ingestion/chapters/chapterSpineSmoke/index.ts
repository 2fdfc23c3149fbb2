/*
 * Hands the detection checks and the checks on stored chapters to selfCheck as one run. Detection
 * goes first, outside withEmptySeries; the other parts follow one after another, and each gets its
 * own empty series, so none builds on what another left.
 */
import { CLOSINGS } from '../../../kit/closings';
import { must, selfCheck } from '../../../kit/selfCheck';
import { withEmptySeries } from '../../../kit/series';
import { checkDetection } from './detection';
import type { Check } from './fixtures';
import {
  checkAdoption,
  checkBookInUse,
  checkChapterWithoutBook,
  checkFirstBook,
  checkResolver,
  checkSecondDetection,
} from './persistence';
import { checkRollbackScope, checkRoundTrip } from './rollback';

/** Chapters are found in a text, written into a book, looked up by an offset, and taken back. */

const ON_AN_EMPTY_SERIES = [
  ...[checkResolver, checkSecondDetection, checkAdoption, checkBookInUse],
  ...[checkRoundTrip, checkRollbackScope, checkFirstBook, checkChapterWithoutBook],
];

/**
 * Fixed text, printed when the run passes: its figures are not computed, so they have to be
 * changed along with the checks.
 */
const PROVEN =
  'casebook=3 (bare-numeral×2 rejected, signatures excluded) · heists=3 (TOC×3 rejected, Title Case read) · blank-TOC=3 (min-span×3 rejected) · resolver exact · idempotent · authored preserved · book adopted (and NOT when referenced) · rollback: 2 died, authored+imported+pre-cutoff lived · 62-04: one book per series, bookless "+ Chapter" makes it, 0 scenes, detection adopts it';

export const runChapterSpineSmoke = () =>
  selfCheck(
    {
      name: 'CHAPTERS_SMOKE',
      lines: 'none',
      closing: { ...CLOSINGS.summary, passed: ({ name, count }) => `${name}_OK ${count} assertions · ${PROVEN}` },
    },
    async ({ ok }) => {
      // must and ok take the same two values in opposite order: must wants the condition first, ok
      // the label.
      const check: Check = (holds, otherwise) => {
        must(holds, otherwise);
        ok(otherwise, holds);
      };
      checkDetection(check);
      for (const checkPart of ON_AN_EMPTY_SERIES) await withEmptySeries(() => checkPart(check));
    },
  );
