/*
 * Merges two characters who share one skill and checks that skill rows, their facts and the
 * citations under those facts move together, then that an undo takes all of it apart again. The
 * seed gives the loser one skill that can simply move and one that collides with the kept
 * character's own. The plan is first formatted as a report, then applied, then rolled back under
 * the same run id. State is compared as sorted, joined strings, so row order in the tables has no
 * influence.
 */
import { rewriteSkillRef } from '../../../../shared/identity/nameRewrites';
import { formatPlan } from '../../../../shared/identity/planReport';
import { countDanglingEvidence } from '../../../db/queries/identity/namedFacts';
import { rowsOf, valuesOf } from '../../../db/queries/identity/tableRows';
import { skillSubjectRef } from '../../../services/facts/authoredWrites';
import { assembleBibleFacts } from '../../../services/facts/bibleFacts';
import { applyMerges, rollbackMerges } from '../../../services/identity/identityMerge';
import { planGroup } from '../../../services/identity/identityPlan';
import { CLOSINGS } from '../../kit/closings';
import { type Recorder, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { addFacts, addRows, countEvidenceOf } from '../seriesRows';

const [KEPT, LOSING] = ['Dr. John H. Ruddle', 'Ruddle'];
const RUN = 'skill-merge-run';

/**
 * Gives one string such as "boxing=a fair hand,the violin=novice", and an empty one for a
 * character without skills, which check 2b relies on.
 */
const skillsOf = (char_ref: string): string =>
  rowsOf('character_skills', { char_ref })
    .map(({ skill_name, level }) => `${skill_name}=${level}`)
    .sort()
    .join();

const factRefs = (): string => valuesOf('bible_facts', 'subject_ref', { subject_kind: 'skill' }).sort().join();

function seed(): void {
  addRows('character_profiles', 'name', [[KEPT], [LOSING]]);
  const skills = [
    ['vio-win', KEPT, 'the violin', 'expert'],
    ['box', LOSING, 'boxing', 'a fair hand'],
    ['vio-lose', LOSING, 'the violin', 'novice'],
  ] as const;
  // One id ties the three rows together: "vio-lose" becomes fact "sf-vio-lose" with citation
  // "ev-vio-lose". The later checks find the violin fact by this pattern.
  for (const [id, character, skill, level] of skills) {
    addRows('character_skills', 'char_ref skill_name level', [[character, skill, level]]);
    addFacts([[`sf-${id}`, 'skill', skillSubjectRef(character, skill), 'level', level, `ev-${id}`]]);
  }
}

function checkSkillMerge({ ok }: Recorder): void {
  // The second reference has the losing name in the skill position. It must stay as it is, because
  // a skill may happen to be spelled like a character.
  const rewritten = [`${LOSING}|boxing`, `Alice|${LOSING}`]
    .map((ref) => rewriteSkillRef(ref, LOSING, KEPT))
    .join(' · ');
  ok(
    '0. only the character is rewritten, never the skill',
    rewritten === `${KEPT}|boxing · Alice|${LOSING}`,
    rewritten,
  );

  seed();
  // Kept from before the merge, so the undo can be compared with the real starting state.
  const refsBefore = factRefs();
  const group = planGroup({
    subjectKind: 'character',
    identityClass: 'case-variant',
    canonicalRef: KEPT,
    losingRefs: [LOSING],
    rule: 'smoke',
  });
  // The same object is reported on and then applied, so the report describes the very groups that
  // are written.
  const plan = { runId: RUN, groups: [group], refused: [], missingTables: [] };
  const report = formatPlan('skill-merge', plan);
  // The loser has two skill rows, boxing and the violin, and the violin is already held by the
  // kept character, hence 2 rows and 1 collision. The line break after the second text makes sure
  // no collision note follows the fact site.
  ok(
    '1. the report shows both skill sites before anything is written',
    report.includes('      site character_skills.char_ref [scalar]: 2 rows · ⚠ 1 UNIQUE collisions (collapsed)') &&
      report.includes('      site bible_facts.subject_ref [skill-pipe]: 2 rows\n'),
    report,
  );

  const { rowsDeleted } = applyMerges(plan, 'human');
  // A function, because the same figures are read after the merge and again after the undo.
  const violin = () => `${countEvidenceOf('sf-vio-win')} citations, ${countDanglingEvidence()} dangling`;
  // The kept character's "expert" must win over the loser's "novice" where both have the violin.
  ok(
    '2. a skill moves, and a shared one keeps its level',
    skillsOf(KEPT) === 'boxing=a fair hand,the violin=expert',
    skillsOf(KEPT),
  );
  ok('2b. no row is left behind', rowsOf('character_skills').length === 2 && !skillsOf(LOSING), skillsOf(LOSING));
  ok('2c. the collapsed row is counted', rowsDeleted >= 1, rowsDeleted);
  // Three facts become two, as both violin facts would have the same reference.
  ok('3. the facts follow', factRefs() === `${KEPT}|boxing,${KEPT}|the violin`, factRefs());
  // The losing violin fact is gone, so its citation has to be attached to the surviving one: 1 + 1
  // gives 2, and none may point at a missing fact.
  ok("3b. the shared skill's fact has both citations", violin() === '2 citations, 0 dangling', violin());
  const stale = assembleBibleFacts('skill', skillSubjectRef(KEPT, 'boxing')).facts.find(
    ({ field }) => field === 'level',
  )?.stale;
  // Compared strictly with false, so a level fact that is not found, which gives undefined, fails
  // as well.
  ok('4. the moved fact finds its row', stale === false, String(stale));

  const { mergesUndone } = rollbackMerges(RUN);
  ok('5. the undo returns both skills', skillsOf(LOSING) === 'boxing=a fair hand,the violin=novice', [
    skillsOf(LOSING),
    mergesUndone,
  ]);
  // The violin fact must be back to its single citation, which means that the undo also returned
  // the one it had taken over.
  ok('5b. with facts and citations', factRefs() === refsBefore && violin() === '1 citations, 0 dangling', [
    factRefs(),
    violin(),
  ]);
  ok('5c. and the kept character has only his own', skillsOf(KEPT) === 'the violin=expert', skillsOf(KEPT));
}

export const runSkillMergeSmoke = (): Promise<0 | 1> =>
  selfCheck(
    {
      name: 'SKILL_MERGE',
      banner: '\nSKILL_MERGE — a merge re-homes the skill, it does not orphan it (20-14)\n',
      closing: {
        ...CLOSINGS.ownLine,
        passed: ({ name }) => `\n${name}: all assertions passed`,
        failed: ({ name, failed, labels }) => `\n${name} FAILED (${failed}): ${labels.join(' | ')}`,
      },
    },
    (recorder) => withEmptySeries(() => checkSkillMerge(recorder)),
  );
