/*
 * Puts a handful of similar names into an empty series and takes them through planning, a verdict,
 * the queue, an attempted merge and the undo, reading the tables back along the way. The steps
 * share one database and run in a fixed order: the undo step needs the run ids that the linking
 * steps return. Links stand in entity_variants, decisions in the ledger identity_merges. A link
 * that a decision made goes with its undo, while a seeded link that a decision merely confirmed
 * has to stay.
 */
import { isDeepStrictEqual } from 'node:util';
import { queueKey } from '../../../../shared/identity/nameGroups';
import { closeGroups } from '../../../../shared/records/variantGroups';
import type { MergePlan } from '../../../../shared/types/identity/identity';
import { inTransaction } from '../../../db/database';
import { getProfileRow } from '../../../db/queries/identity/profileRows';
import { countRowsOf, hasRow, insertRow } from '../../../db/queries/identity/tableRows';
import { countVariantLinks, listVariantLinks } from '../../../db/queries/records/characters/characterVariants';
import { getVariantReason } from '../../../db/queries/records/variants/variantReasons';
import { absorbSubject } from '../../../services/identity/absorb';
import { applyDecision } from '../../../services/identity/identityDecision';
import { applyMerges, rollbackMerges } from '../../../services/identity/identityMerge';
import { planMerges } from '../../../services/identity/identityPlan';
import { assembleIdentityQueue } from '../../../services/identity/identityQueue';
import { listCharacterPersonas } from '../../../services/records/characters/characterVariants';
import { refusalOf } from '../../kit/failures';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { addFact } from '../namedRows';
import { addLedgerRow } from '../seriesRows';

const [KELLOW, KELLOW_NYC] = ['Thaddeus Kellow', 'Thaddeus Kellow (1973 NYC)'];
const [PRYCE, PRYCE_MARS] = ['Maude Pryce', 'Maude Pryce [Mars]'];
const [LYNDELL, MIRROR] = ['Mary Lyndell', 'Mary Lyndell (Mirror)'];
const [RUDDLE, EARTH_2, EARTH_3] = ['John Ruddle', 'John Ruddle (Earth-2)', 'John Ruddle (Earth-3)'];
const [PASK, RUSK, GRETA, DOTTY] = ['Nimble Pask', 'Ulrich Rusk', 'Greta Lindahl', 'Dotty Mae'];

/**
 * Serves both as the row to insert and as the filter to find it again, so a lookup depends on the
 * order of the two names and on linked_by too.
 */
const linkRow = (kind: string, ref_a: string, ref_b: string) => ({ kind, ref_a, ref_b, linked_by: 'human' });

/**
 * Three states stand side by side: the Kellow and Pryce pairs have no link, Lyndell and Mirror
 * have one, and of the three Ruddles just Earth-2 is linked. The links go in without a ledger row,
 * so later steps find them linked but undecided.
 */
function seed(): void {
  for (const name of [KELLOW, KELLOW_NYC, PRYCE, PRYCE_MARS, LYNDELL, MIRROR, RUDDLE, EARTH_2, EARTH_3]) {
    insertRow('character_profiles', { name });
  }
  const occupations = { [PASK]: 'juggler', [RUSK]: 'banker', [GRETA]: 'nurse', [DOTTY]: 'singer' };
  for (const [name, occupation] of Object.entries(occupations)) insertRow('character_profiles', { name, occupation });
  addFact('f-kellow', 'character', KELLOW, 'occupation', 'clerk', 'revealed');
  addFact('f-kellow-nyc', 'character', KELLOW_NYC, 'occupation', 'cab driver', 'revealed');
  addFact('f-ruddle', 'character', RUDDLE, 'occupation', 'smith', 'revealed');
  insertRow('entity_variants', linkRow('character', LYNDELL, MIRROR));
  insertRow('entity_variants', linkRow('character', RUDDLE, EARTH_2));
  // Dotty stands first here, while checkPersonaUndo names Greta as the anchor, so confirming has
  // to recognise the link in the opposite order.
  insertRow('entity_variants', linkRow('persona', DOTTY, GRETA));
}

const refusedWith = ({ refused }: MergePlan, name: string) => refused.find(({ members }) => members.includes(name));
const isPlanned = ({ groups }: MergePlan, name: string): boolean =>
  groups.some(({ canonicalRef, losingRefs }) => [canonicalRef, ...losingRefs].includes(name));
/**
 * Assembles the queue anew at each call, so the answer follows the links and rulings of that
 * moment. A pair that is already decided gives false.
 */
const isOffered = (name: string): boolean =>
  assembleIdentityQueue().pending.some(({ members }) => members.some((member) => member.name === name));
const exist = (...names: string[]): boolean => names.every((name) => getProfileRow('character', name));
const isLinked = (a: string, b: string): boolean => hasRow('entity_variants', linkRow('character', a, b));
/**
 * Adds up both orders, so a link stored as Dotty and Greta is found when asked for as Greta and
 * Dotty. A second row in the opposite order would show as 2 instead of hiding behind the first.
 */
const personaLinks = (a: string, b: string): number =>
  countRowsOf('entity_variants', linkRow('persona', a, b)) + countRowsOf('entity_variants', linkRow('persona', b, a));
/**
 * Classes are computed from the links, not stored: Ruddle to Earth-2 and Ruddle to Earth-3 close
 * into one group of three. A name without links yields an empty list.
 */
const classOf = (name: string): string[] => closeGroups(listVariantLinks()).find((group) => group.includes(name)) ?? [];
/**
 * In the ledger the member of a variant or persona verdict stands as losing_ref and the anchor as
 * canonical_ref, although neither record is lost.
 */
const rulings = (verdict: string, losing_ref: string, canonical_ref: string): number =>
  countRowsOf('identity_merges', { verdict, losing_ref, canonical_ref, decided_by: 'human' });

const linkVariants = (anchorRef: string, ...memberRefs: string[]) =>
  inTransaction(() => applyDecision({ verdict: 'variant', anchorRef, memberRefs }));
const linkPersona = (anchorRef: string, face: string, reason: string) =>
  applyDecision({ verdict: 'persona', anchorRef, memberRefs: [face], reason });
/**
 * A run id alone is not enough: the name picks one member, so a run that ruled on both Earth-2 and
 * Earth-3 can be taken back in two steps.
 */
const undo = (runId: string, name: string) => inTransaction(() => rollbackMerges(runId, name));

function checkFirstPlan({ ok }: Recorder): void {
  const plan = planMerges('v-smoke-0');
  const [unlinked, linked] = [refusedWith(plan, KELLOW_NYC), refusedWith(plan, MIRROR)];
  ok(
    '1. an unlinked parenthetical is a question, never an automatic merge',
    unlinked?.refusalClass === 'class-not-auto' && !isPlanned(plan, KELLOW_NYC),
    `refusal=${unlinked?.refusalClass ?? '(not refused)'} groups=${plan.groups.map(({ canonicalRef }) => canonicalRef).join() || '(none)'}`,
  );
  ok('1b. nor is a name with a suffix in square brackets merged', !isPlanned(plan, PRYCE_MARS));
  ok(
    '2. a linked pair is refused as variant-linked',
    linked?.refusalClass === 'variant-linked',
    `got ${linked?.refusalClass ?? '(not refused at all)'}`,
  );
  ok(
    '2b. the reason names both',
    [LYNDELL, MIRROR].every((name) => linked?.reason.includes(`"${name}"`)),
    linked?.reason,
  );
  ok('2c. the linked pair is not planned', !isPlanned(plan, MIRROR));
  // Earth-3 has no link of its own. The link between Ruddle and Earth-2 is enough to refuse the
  // group, so Earth-3 cannot be merged into either of them.
  ok(
    '2d. a partly linked group is refused whole',
    refusedWith(plan, EARTH_3)?.refusalClass === 'variant-linked' && !isPlanned(plan, EARTH_3),
  );
}

/** Answers the id of the run. */
function checkVariantVerdict({ ok }: Recorder): string {
  const { runId, variantsLinked, graphRebuildRequired } = linkVariants(KELLOW, KELLOW_NYC);
  ok('3. the verdict makes one link', variantsLinked === 1, `got ${variantsLinked}`);
  ok("3b. the link stands in canonical order, as the author's", isLinked(KELLOW, KELLOW_NYC));
  ok('3c. the ledger has one row for the member', rulings('variant', KELLOW_NYC, KELLOW) === 1);
  ok('3d. both records survive', exist(KELLOW, KELLOW_NYC));
  ok('3e. the graph needs no rebuild', !graphRebuildRequired);
  ok('3f. nothing was merged', !hasRow('identity_merges', { verdict: 'merge' }));
  // refusalOf answers with the text of the error, and an empty text means that nothing was thrown.
  ok(
    '3g. a link of the anchor to itself is refused',
    refusalOf(() => applyDecision({ verdict: 'variant', anchorRef: KELLOW, memberRefs: [KELLOW] })) !== '',
  );
  return runId;
}

/** Answers how many groups the plan refuses. */
function checkLinkHolds({ ok }: Recorder): number {
  const plan = planMerges('v-smoke-1');
  const refusal = refusedWith(plan, KELLOW_NYC)?.refusalClass;
  ok(
    '4. the next plan refuses the pair as variant-linked',
    refusal === 'variant-linked',
    `got ${refusal ?? '(not refused)'}`,
  );
  ok('4b. and does not plan it', !isPlanned(plan, KELLOW_NYC));

  const { pending, decided } = assembleIdentityQueue();
  // The link alone would not settle the question, as the Lyndell pair below shows: it is linked
  // and still pending. What sets the Kellow pair apart is its ruling in the ledger.
  ok(
    '5. the queue no longer asks about it',
    !isOffered(KELLOW_NYC) && decided > 0,
    `decided=${decided} pending=${pending.length}`,
  );
  // If the entry is missing, asked is undefined, and undefined === null is false, so the check
  // below fails instead of passing by accident.
  const asked = pending.find(({ key }) => key === queueKey('character', [LYNDELL, MIRROR]));
  ok(
    '5b. a pair that is linked but undecided is still asked, with nothing chosen',
    asked?.proposal === null && asked.refusalClass === 'variant-linked',
    `proposal=${JSON.stringify(asked?.proposal)} class=${asked?.refusalClass}`,
  );

  const before = countRowsOf('character_profiles');
  const { losersRemoved } = inTransaction(() => applyMerges(plan));
  const after = countRowsOf('character_profiles');
  ok(
    '6. applying the plan removes no record',
    losersRemoved === 0 && after === before,
    `losersRemoved=${losersRemoved} profiles ${before}→${after}`,
  );

  const merge = { subjectKind: 'character', identityClass: 'parenthetical-suffix', canonicalRef: KELLOW } as const;
  // Goes past the plan and asks for the merge directly, so the refusal has to come from the
  // decision itself, not from the planner having left the pair out.
  const said = refusalOf(() =>
    inTransaction(() => applyDecision({ verdict: 'merge', ...merge, losingRefs: [KELLOW_NYC] })),
  );
  ok("7. the author's own merge across the link is refused", said !== '', '(did not throw)');
  ok(
    '7b. the refusal names the variant and the remedy',
    said.includes(KELLOW_NYC) && /undo the variant link/i.test(said),
    said,
  );
  ok('7c. records and link are still there', exist(KELLOW, KELLOW_NYC) && isLinked(KELLOW, KELLOW_NYC));
  return plan.refused.length;
}

/** Answers the id of the run. */
function checkPartlyLinked({ ok }: Recorder): string {
  // Earth-2 was linked by the seed and Earth-3 was not, so two members go in and variantsLinked
  // has to be 1.
  const { runId, variantsLinked } = linkVariants(RUDDLE, EARTH_2, EARTH_3);
  ok('8. a link that was there is confirmed, not counted', variantsLinked === 1, `got ${variantsLinked}`);
  ok('8b. the three are one class', isDeepStrictEqual(classOf(RUDDLE), [RUDDLE, EARTH_2, EARTH_3]), classOf(RUDDLE));
  ok('8c. other classes stay apart', classOf(KELLOW).length === 2);
  return runId;
}

function checkUndo({ ok }: Recorder, kellowRun: string, ruddleRun: string): void {
  const { mergesUndone } = undo(kellowRun, KELLOW_NYC);
  ok('9. the undo removes the link', !isLinked(KELLOW, KELLOW_NYC) && mergesUndone === 1);
  ok('9b. and no record', exist(KELLOW, KELLOW_NYC));
  ok('9c. the queue asks again', isOffered(KELLOW_NYC));
  // The first undo has already taken this ruling back, so a repeat has to throw rather than report
  // success with a count of 0.
  const said = refusalOf(() => undo(kellowRun, KELLOW_NYC));
  ok('9d. a second undo is refused by name', said.includes(KELLOW_NYC), said || '(did not throw)');
  ok('9e. and changes nothing', exist(KELLOW, KELLOW_NYC) && !isLinked(KELLOW, KELLOW_NYC));

  // This run found the Earth-2 link already there, so it may not take it away, even though Earth-2
  // was among its members.
  undo(ruddleRun, EARTH_2);
  ok(
    '9f. a link that was only confirmed outlives the undo',
    isLinked(RUDDLE, EARTH_2),
    'you cannot reverse what you did not record (19-02)',
  );
  undo(ruddleRun, EARTH_3);
  const [earth3, earth2] = [EARTH_3, EARTH_2].map((ref_b) =>
    countRowsOf('entity_variants', { kind: 'character', ref_b }),
  );
  ok('9g. the link that the decision made does not', earth3 === 0 && earth2 === 1, `earth3=${earth3} earth2=${earth2}`);
  ok('9h. the class has two members again', classOf(RUDDLE).length === 2, closeGroups(listVariantLinks()));
}

function checkPersonaVerdict({ ok }: Recorder): void {
  const records = () => [PASK, RUSK].map((name) => getProfileRow('character', name));
  const [recordsBefore, linksBefore] = [records(), countVariantLinks()];
  const { runId, variantsLinked, merge, graphRebuildRequired } = linkPersona(PASK, RUSK, 'The banker is his disguise.');
  const [links, ledger] = [personaLinks(PASK, RUSK), rulings('persona', RUSK, PASK)];
  ok(
    '10. the persona verdict makes one link and one ledger row',
    links === 1 && listCharacterPersonas(PASK).includes(RUSK) && ledger === 1 && variantsLinked === 1,
    `links=${links} ledger=${ledger} linked=${variantsLinked}`,
  );
  ok(
    '10b. and moves nothing',
    exist(PASK, RUSK) && isDeepStrictEqual(records(), recordsBefore) && merge === null && !graphRebuildRequired,
    'the whole point of the fifth answer is that neither value loses',
  );
  const reason = getVariantReason('persona', RUSK);
  ok('10c. the reason stands against the face', reason?.reason.includes('disguise') === true, reason);
  ok(
    '10d. a persona link is no variant link',
    countVariantLinks() === linksBefore,
    `before=${linksBefore} after=${countVariantLinks()}`,
  );
  // Has to come before the undo below, since it is the standing link that blocks the absorb.
  const said = refusalOf(() => absorbSubject('character', { keep: PASK, absorb: RUSK, name: PASK }));
  ok('10e. it blocks an absorb', said.includes('PERSONAS of one person') && exist(RUSK), said || '(did not throw)');
  undo(runId, RUSK);
  ok(
    '10f. its undo removes link and ledger row, and no record',
    personaLinks(PASK, RUSK) === 0 && rulings('persona', RUSK, PASK) === 0 && exist(PASK, RUSK),
    `links=${personaLinks(PASK, RUSK)}`,
  );
}

function checkPersonaUndo({ ok }: Recorder): void {
  // The seeded link already joins the two in the other order. Confirming it has to count 0 and add
  // no second row, and after the undo no ruling is left but the link is.
  const { runId, variantsLinked } = linkPersona(GRETA, DOTTY, 'She sings under another name.');
  undo(runId, DOTTY);
  const link = personaLinks(GRETA, DOTTY);
  ok(
    '10g. a persona link that was only confirmed outlives the undo',
    link === 1 && variantsLinked === 0 && rulings('persona', DOTTY, GRETA) === 0,
    `link=${link} counted=${variantsLinked}`,
  );

  // A ledger row made by hand: its details give both names and rowCreated, but no axis. The undo
  // has to refuse instead of guessing which link to delete, and the row has to be there
  // afterwards.
  addLedgerRow('v-smoke-axisless', RUSK, PASK, 'persona', { refA: PASK, refB: RUSK, rowCreated: true });
  const said = refusalOf(() => undo('v-smoke-axisless', RUSK));
  ok(
    '10h. a persona row that names no axis is not undone',
    said.includes('no link axis') && hasRow('identity_merges', { run_id: 'v-smoke-axisless' }),
    said || '(did not throw)',
  );
}

/** Each step works on what the steps before it left. */
function check(recorder: Recorder): string {
  seed();
  checkFirstPlan(recorder);
  const kellowRun = checkVariantVerdict(recorder);
  const refused = checkLinkHolds(recorder);
  // checkPartlyLinked is evaluated as an argument, so it runs before the body of checkUndo. There
  // it still finds the Kellow link that checkUndo goes on to remove.
  checkUndo(recorder, kellowRun, checkPartlyLinked(recorder));
  checkPersonaVerdict(recorder);
  checkPersonaUndo(recorder);
  // With the Kellow, Earth-3 and Pask links undone, the seeded Lyndell and Earth-2 links are the
  // variant links left. The second number is how many groups the plan after the first verdict
  // refused.
  return `${countVariantLinks()} ${refused}`;
}

const OPTIONS: SelfCheckOptions = {
  name: 'VARIANT_VERDICT',
  banner: "VARIANT_VERDICT smoke — the identity queue's 4th verdict, LINK-AS-VARIANT (21-02)",
  closing: {
    passed: ({ summary }) => `VARIANT_VERDICT_OK ${summary}`,
    failed: ({ failed, labels }) => `VARIANT_VERDICT_SMOKE_FAILED ${failed}: ${labels.join(' | ')}`,
    escaped: { line: (failure) => `  ✗ THREW: ${failure}`, label: 'threw' },
  },
};

/** The two verdicts under which both records survive: versions of one figure, and faces of one person. */
export const runVariantVerdictSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) => withEmptySeries(() => check(recorder)));
