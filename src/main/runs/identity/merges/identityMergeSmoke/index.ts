/*
 * Runs all the merge checks in a fixed order on one empty series and reports them through a single
 * closing line.
 */
import { stackOf } from '../../../kit/closings';
import { selfCheck } from '../../../kit/selfCheck';
import { withEmptySeries } from '../../../kit/series';
import { checkAbsorbs } from './absorbs';
import { checkContests } from './contests';
import { checkDisowning } from './disowning';
import { seed } from './fixture';
import { checkPlannedMerges } from './plannedMerges';
import { checkRulings } from './rulings';
import { checkCanonAwareUnion, checkPersonaLinks } from './unions';

/** Every identity decision reaches all places of a name, and its undo restores them. Each part builds on the last. */
export const runMergeIdentitySmoke = (): Promise<0 | 1> =>
  selfCheck(
    {
      name: 'MERGE_SMOKE',
      banner: 'MERGE_IDENTITY smoke — the safe merge (19-08)',
      closing: {
        // The summary is the text returned by the run below: the number of planned groups, then
        // the number of refused ones.
        passed: ({ summary }) => `MERGE_SMOKE_OK ${summary}`,
        failed: ({ failed, labels }) => `MERGE_SMOKE_FAIL ${failed} assertion(s): ${labels.join(' | ')}`,
        escaped: { line: (failure) => `MERGE_SMOKE_FAIL ${stackOf(failure)}` },
      },
    },
    (recorder) =>
      withEmptySeries(() => {
        // Has to come first, since the planned merges look for these rows by name and id.
        seed();
        // The merges are undone before this returns, so the later parts start from the seeded
        // rows; the plan is kept for its counts.
        const { groups, refused } = checkPlannedMerges(recorder);
        checkAbsorbs(recorder);
        checkContests(recorder);
        checkRulings(recorder);
        checkDisowning(recorder);
        checkPersonaLinks(recorder);
        checkCanonAwareUnion(recorder);
        return `${groups.length} ${refused.length}`;
      }),
  );
