/*
 * Checks which verdicts may be compared and which way each metric counts, using variants of one
 * verdict. Four partners are first accepted or refused by their prose, then a twin with changed
 * counts shows the direction of single metrics, and last a set with a repeated member shows that
 * pairs are judged one by one. The expected numbers rest on the verdict that is passed in, so it
 * must stay unchanged throughout.
 */
import { type BibleVerdict, diffVerdictSet, diffVerdicts } from '../../../../services/facts/bibleVerdict';
import type { Expectations } from '../../../kit/expectations';
import { deltaOn, says, variantOf } from './fixture';

/** Which verdicts may be compared at all. `v` has no noise floor. */
export function checkComparisons({ ok, equal }: Expectations, v: BibleVerdict): void {
  // A shallow copy: only the id and the hashes are new, and the nested figures are shared with v.
  // Changing one through the copy would change v for the checks that follow.
  const over = (seriesId: string, documentHashes: string[]) => ({ ...v, seriesId, documentHashes });
  // Other document ids with the same hashes: the prose decides whether two verdicts are
  // comparable, not the ids.
  const sameProse = { ...v, seriesId: 'same-prose', documentIds: ['ingested-again'] };
  const otherBook = over('a-different-book', ['sha256-of-a-completely-different-book']);
  const pairs = [
    ['5a. the same prose under other ids is compared', sameProse, true, "note: 'fixture' and 'same-prose' share 1"],
    ['5b. ★★ other prose is refused by name', otherBook, false, "'a-different-book' share no source prose"],
    ['5c. ★ so is one more document', over('more', [...v.documentHashes, 'sequel']), false, 'PARTIAL overlap'],
    ['5d. and a series without prose', over('blank', ['']), false, "'blank' records no source prose"],
  ] as const;
  for (const [label, other, comparable, reason] of pairs) {
    const diff = diffVerdicts(v, other);
    // Flag and wording are checked together, so a refusal for the wrong reason fails as well.
    ok(label, diff.comparable === comparable && says(diff, reason), diff.incomparableReasons);
  }

  const changed = diffVerdicts(
    v,
    variantOf(v, 'twin', ({ coverage, fabrication, honesty }) => {
      coverage.namedSubjects += 1;
      fabrication.mismatched += 1;
      fabrication.context -= 1;
      honesty.candidatesTotal = 0;
    }),
  );
  // The twin is side b. It wins with one more named subject and with one context row less, loses
  // with one more mismatch, and ties on verifiedExact, which was left alone. Without candidates
  // there is no promoted delta, hence undefined.
  equal(
    '5e. ★★ more is better for some metrics and worse for others; one with nothing to count is left out',
    ['namedSubjects', 'mismatched', 'context', 'verifiedExact', 'promoted'].map((key) => deltaOn(changed, key)?.better),
    ['b', 'a', 'b', 'tie', undefined],
  );
  ok(
    '5f. that is said, and refuses nothing',
    changed.comparable && says(changed, "honesty.promoted skipped — candidatesTotal is 0 on 'twin'"),
  );
  ok(
    '9n. a winner without a noise floor is named as one',
    says(changed, 'coverage.namedSubjects scored WITHOUT a noise floor') &&
      !deltaOn(changed, 'namedSubjects')?.noiseFloor,
  );

  // v goes in twice, yet only the three pairs of distinct series come out. The refused pairs still
  // hold 16 deltas, so whoever prints them has to withhold them.
  const set = diffVerdictSet([v, sameProse, otherBook, v]);
  equal(
    '5t. ★★ a foreign member of a set spoils only its own pairs',
    set.pairs.map(({ a, b, comparable, deltas }) => `${a} ${b} ${comparable} ${deltas.length}`),
    ['fixture same-prose true 16', 'fixture a-different-book false 16', 'same-prose a-different-book false 16'],
  );
  equal('5u. ★ a set has no aggregate, rank or winner', Object.keys(set), ['labels', 'pairs']);
}
