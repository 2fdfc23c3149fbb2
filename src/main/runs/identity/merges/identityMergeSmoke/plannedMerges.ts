/*
 * Takes a merge plan through its whole life: planned, applied, checked by query and undone. The
 * plan is examined before it is applied, since its predictions about folds and collisions are then
 * tested against the rows. Snapshots of the series frame the work, so both planning and undoing
 * must leave no difference. A second, hand-picked group is merged afterwards on the restored rows,
 * to try two losing names in one run.
 */
import type { MergePlan } from '../../../../../shared/types/identity/identity';
import { countRowsOf, hasRow, rowsOf, valuesOf } from '../../../../db/queries/identity/tableRows';
import { applyMerges, rollbackMerges, verifyMergeByQuery } from '../../../../services/identity/identityMerge';
import { planGroup, planMerges } from '../../../../services/identity/identityPlan';
import { refusalOf } from '../../../kit/failures';
import type { Recorder } from '../../../kit/selfCheck';
import { changesSince, countEvidenceOf, profileCount, snapshotSeries } from '../../seriesRows';
import { BEDROOM, colOf, sameNames, stampCount } from './fixture';

/**
 * The surviving name is matched exactly, case included, so a group that kept the other spelling
 * isn't found and the checks on it fail.
 */
const findGroup = (plan: MergePlan, canonical: string) => plan.groups.find((group) => group.canonicalRef === canonical);
const findRefused = (plan: MergePlan, member: string) => plan.refused.find((group) => group.members.includes(member));

function checkPlan({ ok }: Recorder, plan: MergePlan): void {
  const [singer, lawyer, manor] = ['Maude Pryce', 'Lambert Keeble', 'Wexby Gorst'].map((name) => findGroup(plan, name));
  ok(
    '2. only case variants are planned: the name with more facts survives, and a tie goes to the first name',
    plan.groups.length === 3 &&
      singer?.rule === 'case-variant:most-facts' &&
      lawyer?.rule === 'case-variant:lexicographic (facts and evidence tied)',
    plan.groups.map(({ canonicalRef, rule }) => [canonicalRef, rule]),
  );
  // A name in no refused group reads as 'none', which is the expected answer for the street and
  // not an error.
  const refusals = ['Tilda Rowse', 'Dr. Ruddle', 'Mary Ingles', 'Mary (niece)', 'Lomax Street'].map(
    (name) => findRefused(plan, name)?.refusalClass ?? 'none',
  );
  ok(
    '3. every other group is refused by its class, and two streets are no group',
    refusals.join() === 'class-not-auto,class-not-auto,bridged,bridge-adjacent,none',
    refusals,
  );
  const stamps = singer?.sites.find(({ table }) => table === 'event_participants');
  // The losing occupation fact folds into 'f-win-occ', while the losing role fact has no
  // counterpart and gives null. Role is also the one column where both profiles hold different
  // text.
  ok(
    '4. the plan tells which facts fold, which columns disagree and which rows collide',
    singer?.facts['maude pryce']?.map(({ winningFactId }) => String(winningFactId)).join() === 'f-win-occ,null' &&
      singer.columnConflicts['maude pryce']?.map(({ column }) => column).join() === 'role' &&
      stamps?.collisions === 1,
    singer,
  );
  ok(
    '5. and which containments would go, and what stays on the map',
    manor?.selfContainments.join() === 'wexby gorst|Wexby Gorst' &&
      manor.duplicateContainments.join() === `${BEDROOM}|wexby gorst → ${BEDROOM}|Wexby Gorst` &&
      manor.mapPlacesResidue.join() === 'wexby gorst',
    manor,
  );
}

function checkApplied({ ok }: Recorder, plan: MergePlan): void {
  // Counted before the merge, because folding a fact must move its citations and not drop them.
  const citations = countRowsOf('bible_fact_evidence');
  const result = applyMerges(plan);
  const check = verifyMergeByQuery(plan);
  // Each of the three groups has one losing name. Every count in the check by query is of
  // something left over, so all must be zero.
  ok(
    '6. the losing names are gone, and the check by query agrees',
    result.losersRemoved === 3 && profileCount('maude pryce') === 0 && Object.values(check).every((left) => left === 0),
    { result, check },
  );
  // The surviving occupation fact had two citations and receives two, which gives four. The role
  // fact has nothing to fold into, so it keeps its id and changes its subject.
  ok(
    '7. a fact of a shared field hands its citations over, and none is lost',
    countEvidenceOf('f-win-occ') === 4 &&
      countRowsOf('bible_fact_evidence') === citations &&
      result.citationsReparented === 2 &&
      hasRow('bible_facts', { id: 'f-lose-role', subject_ref: 'Maude Pryce' }),
    result,
  );
  ok(
    '8. the kept text stands in a conflict, and two stamps of one event become one',
    colOf('Maude Pryce', 'role') === 'adventuress' && stampCount('Maude Pryce') === 1 && !stampCount('maude pryce'),
  );
  // Of three containments, one was a duplicate and one put the place inside itself. The key of the
  // containment fact joins child and parent, so the parent's half must be rewritten too.
  ok(
    '9. one containment is left, its fact follows, and the map place keeps its name',
    countRowsOf('location_containments') === 1 &&
      hasRow('bible_facts', { id: 'f-cont', subject_ref: `${BEDROOM}|Wexby Gorst` }) &&
      hasRow('map_places', { name: 'wexby gorst' }),
    rowsOf('location_containments'),
  );
  // The comparison ignores order but not extras, so an entry for an untouched fact such as
  // 'f-win-age' would fail.
  const noted = valuesOf('fact_history', 'fact_id', { method: 'merge', who: 'tool' }).map(String);
  ok(
    '10. every fact and event that changed has an entry in its History',
    sameNames(noted, 'f-win-occ', 'f-lose-occ', 'f-lose-role', 'f-loc-lose', 'f-cont') &&
      hasRow('record_saves', { subject_ref: 'ev-1', act: 'merge' }),
    noted,
  );
}

function checkTwoLosers({ ok }: Recorder): void {
  const before = snapshotSeries();
  // The order matters. The surviving name has no psychology fact, so the first loser brings
  // 'f-h1-psy' and the second adds its citation to that fact: 1 and 1 make 2.
  const losingRefs = ['Tilda Rowse (Lady St. Oswyn)', 'Tilda Rowse (Mrs. Tennick)'];
  // Builds the group directly, because planMerges refuses this class of names and would offer
  // nothing to apply.
  const group = planGroup({
    subjectKind: 'character',
    identityClass: 'parenthetical-suffix',
    canonicalRef: 'Tilda Rowse',
    losingRefs,
    rule: 'smoke',
  });
  applyMerges({ runId: 'two-losers', groups: [group] }, 'human');
  ok(
    "12. the second loser's citation joins the fact that the first one brought, and an empty column is filled",
    countEvidenceOf('f-h1-psy') === 2 && colOf('Tilda Rowse', 'role') === 'bride',
  );
  // Taking back the first name alone would carry off a fact that also holds the second one's
  // citation, so the rollback must refuse and name the field.
  const refusal = refusalOf(() => rollbackMerges('two-losers', losingRefs[0]));
  ok("13. the first can't be undone alone", refusal.includes('later merged its psychology citations'), refusal);
  // Without a name the rollback covers both losers, so the shared fact can be taken apart again.
  rollbackMerges('two-losers');
  ok('14. the whole run can', changesSince(before).length === 0, changesSince(before));
}

/** Plans the fixture's merges, applies them and takes them back. */
export function checkPlannedMerges(recorder: Recorder): MergePlan {
  // Serves twice: to show that planning changed nothing, and later that the undo brought back the
  // same state.
  const before = snapshotSeries();
  const plan = planMerges('merge-smoke');
  recorder.ok('1. planning writes nothing', changesSince(before).length === 0, changesSince(before));
  checkPlan(recorder, plan);
  checkApplied(recorder, plan);
  // Must come before the second group is tried, which takes its own snapshot and expects the
  // seeded names to stand again.
  const { mergesUndone } = rollbackMerges(plan.runId);
  recorder.ok(
    '11. the undo leaves every row of the series as it was, the search index too',
    mergesUndone === 3 && changesSince(before).length === 0,
    changesSince(before),
  );
  checkTwoLosers(recorder);
  return plan;
}
