/*
 * Seeds a throwaway series with props and a character of the same name, then follows the props
 * through probe, plan, queue, refusal, merge and undo. The checks share one database and run in a
 * fixed order: offers and refusals are read while the seed is intact, the merge is undone by its
 * run id, and the prop table is dropped last. A second empty series holds the measured prop groups
 * and a character merge. A final scan of the renderer sources needs no series.
 */
import { isDeepStrictEqual } from 'node:util';
import { getRawDatabase } from '../../../db/database';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { getPropProfile, upsertPropProfile } from '../../../db/queries/records/propProfiles';
import { upsertVariantLink } from '../../../db/queries/records/variants/entityVariants';
import { setVariantReason } from '../../../db/queries/records/variants/variantReasons';
import { listIdentityDecisions, rollbackMerges } from '../../../services/identity/identityMerge';
import { planGroup, planMerges } from '../../../services/identity/identityPlan';
import { probeIdentity } from '../../../services/identity/identityProbe';
import { assembleIdentityQueue } from '../../../services/identity/identityQueue';
import { mergeSubject } from '../../../services/identity/mergeSubject';
import { CLOSINGS } from '../../kit/closings';
import { refusalOf } from '../../kit/failures';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { listSourceFiles, readSource } from '../../kit/sourceText';
import {
  addCitation,
  addFact,
  addMint,
  addPicture,
  addPin,
  addStamp,
  count,
  countPropReferences,
  danglingCitations,
  factsOf,
  isEverywhere,
  isNowhere,
  picturesOf,
  stampsOf,
} from '../namedRows';
import { addProps, checkMeasuredGroups, namesIn, pendingKinds, pendingWith } from './propGroups';

/**
 * `WINNER` is the canonical name that survives the merge and `LOSER` the one folded into it. A
 * character is also seeded under the losing name, to show that the merge keeps to its own kind.
 */
const [WINNER, LOSER] = ['Storm Lamp', 'Old Lamp'];

/**
 * Creates 13 prop names, the total that check 1 expects: eight in the first call, three
 * photographs, and the two lamps. A prop added here changes that number.
 */
function seed(): void {
  addProps('Lantern', 'lantern', 'Compass', 'Compass (brass)', 'Brass Key', 'Iron Key', 'Sword', 'sword');
  // The two longer names each contain the words of the short one but not those of each other, so
  // the group holds together only through "The Photograph".
  addProps('The Photograph', 'The Cabinet Photograph', 'The Maren Tolvey Photograph');
  // A human-made variant link says the two spellings are distinct on purpose. It must turn an
  // otherwise mergeable case pair into a refusal, which checks 9 and 9b look for.
  upsertVariantLink('prop', 'Sword', 'sword', 'human');
  // Keeps a character group in the queue, so checks 3 and 3b can show that props neither displace
  // characters nor take them along when the prop table is gone.
  for (const name of ['Mary Morstan', 'mary morstan']) upsertCharacterProfile({ name });

  // Leaves out the symbolism, so the merge has an empty column to fill, while the holder is set
  // and will disagree with the loser's.
  upsertPropProfile({
    name: WINNER,
    tags: ['brass', 'act-three'],
    currentHolder: 'Varnes',
    description: 'a storm lamp',
  });
  const told = { symbolism: 'the last light', description: 'a dented tin lamp' };
  upsertPropProfile({ name: LOSER, tags: ['brass', 'act-two'], currentHolder: 'Watson', ...told });
  // Both props have an origin fact but only the loser has a symbolism fact. Three prop facts
  // should thus fold to two, and the citation on the loser's origin must find a surviving fact to
  // hang on.
  addFact('pf1', 'prop', LOSER, 'symbolism', 'the last light');
  addFact('pf2', 'prop', LOSER, 'origin', 'bought in Kandahar');
  addFact('wf1', 'prop', WINNER, 'origin', 'a ship chandler');
  addCitation('pe1', 'pf1', 'the lamp guttered');
  addCitation('pe2', 'pf2', 'from Kandahar', 20);
  // Participant rows call a prop `item`, not `prop`, so a merge that looked for the subject kind
  // alone would leave this row behind.
  addStamp('ep-item', 'item', LOSER);
  upsertVariantLink('prop', LOSER, 'Old Lamp (twin)', 'human');
  setVariantReason('prop', LOSER, 'the lamp as it was before the fire', 'human');
  addPin('ev1', 'prop_function', LOSER);
  addPicture('img-p1', 'prop', LOSER, 'a.png');
  addMint([{ kind: 'prop', ref: LOSER, sourceRef: LOSER }]);

  // The character gets a fact, a stamp, a link, a pin and a picture under the same name as the
  // prop. Any update that filters by name without the kind would drag them along.
  upsertCharacterProfile({ name: LOSER, role: 'a person, not an object' });
  addFact('cf1', 'character', LOSER, 'fatalFlaw', 'pride');
  addStamp('ep-char', 'character', LOSER);
  upsertVariantLink('character', LOSER, 'Old Lamp (twin)', 'human');
  addPin('ev1', 'character_secret', LOSER);
  addPicture('img-c1', 'character', LOSER, 'c.png');
}

/**
 * Compares the full list of matching decisions with a single expected row, so a missing or
 * duplicated ledger entry fails too. A null `undoBlocked` stands for a merge that can still be
 * undone.
 */
function isUndoableMerge(kind: string, losing: string, canonical: string): boolean {
  const decisions = listIdentityDecisions().filter((row) => row.subjectKind === kind && row.losingRef === losing);
  return isDeepStrictEqual(
    decisions.map((row) => [row.verdict, row.canonicalRef, row.identityClass, row.undoBlocked]),
    [['merge', canonical, 'authored-merge', null]],
  );
}

function checkOffers({ ok }: Recorder): void {
  const props = probeIdentity().domains.find(({ domain }) => domain === 'prop_profiles.name');
  // Looks up one member per family. A name that is in no group leaves a gap in the joined text, so
  // the comparison fails instead of throwing.
  const classes = ['Lantern', 'Compass (brass)', 'The Photograph'].map(
    (name) => props?.groups.find(({ members }) => members.includes(name))?.identityClass,
  );
  ok(
    '1. probeIdentity reports prop_profiles.name, with its classes and its name-shape census',
    props?.distinctNames === 13 &&
      props.shape.total === 13 &&
      classes.join() === 'case-variant,parenthetical-suffix,near-name',
    props,
  );

  const plan = planMerges('probe');
  // Sorting puts capitals before lower case, which gives `prop:Lantern,lantern` whichever spelling
  // the planner picks as canonical.
  const planned = plan.groups.map(
    (group) => `${group.subjectKind}:${[group.canonicalRef, ...group.losingRefs].sort()}`,
  );
  ok(
    '2. ★ planMerges PROPOSES the case-variant prop pair (25-04 assertion 12, inverted by requirement)',
    planned.includes('prop:Lantern,lantern'),
    planned,
  );
  const [lantern, compass, photograph] = ['Lantern', 'Compass (brass)', 'The Photograph'].map(pendingWith);
  ok(
    '3. ★ the queue holds the prop group WITH its proposal, and props ADD rather than displace',
    lantern?.subjectKind === 'prop' &&
      namesIn(lantern).join() === 'Lantern,lantern' &&
      lantern.proposal !== null &&
      lantern.refusalClass === null &&
      pendingKinds().includes('character'),
    { kinds: pendingKinds(), lantern },
  );
  ok(
    '4. ★ a parenthetical prop group arrives as a QUESTION — no proposal, refusal class named',
    compass?.proposal === null && compass.refusalClass === 'class-not-auto',
    compass,
  );
  // "Brass Key" and "Iron Key" share a word, yet neither contains the other, so they serve as the
  // pair that must stay ungrouped.
  ok(
    '5. ★ a BRIDGED prop group is flagged and offered no proposal; the control pair is not grouped',
    photograph?.bridged === true && photograph.proposal === null && !pendingWith('Brass Key'),
    photograph,
  );
  const sword = plan.refused.find(({ subjectKind, members }) => subjectKind === 'prop' && members.includes('Sword'));
  ok(
    '9. ★ the PLANNER refuses a variant-linked prop pair `variant-linked` (21-02, on the third axis)',
    sword?.refusalClass === 'variant-linked',
    sword,
  );
}

function checkRefusals({ ok }: Recorder): void {
  // Calls `planGroup` directly, since a merge need not come from the planner. The refusal in check
  // 9 alone would not cover that route.
  const pair = { canonicalRef: 'Sword', losingRefs: ['sword'], rule: 'gate:direct' };
  const threw = refusalOf(() => planGroup({ subjectKind: 'prop', identityClass: 'case-variant', ...pair })) !== '';
  ok(
    '9b. ★ and planGroup THROWS on the same pair — the guard every door goes through, prop axis',
    threw,
    `threw=${threw}`,
  );

  const nobody = 'A Prop That Does Not Exist';
  // Must fail without side effects: no profile may appear under the target name, and the losing
  // prop has to stay whole for the baseline taken next.
  const refusal = refusalOf(() => mergeSubject('prop', LOSER, nobody));
  ok(
    '14. merging into a name no prop holds is REFUSED, and the refusal names RENAME as the remedy',
    refusal.includes('that is a RENAME, not a merge') && !getPropProfile(nobody),
    refusal,
  );
}

/**
 * Checks both that the two seeded citations still exist and that none points at a fact that is
 * gone. It is used after the merge and again after the undo.
 */
const hasAllCitations = (): boolean => count('bible_fact_evidence') === 2 && danglingCitations() === 0;

function checkMergedRows({ ok }: Recorder): void {
  // Counts the character's rows under the losing name after the prop of that name was merged away.
  // Each count must still be 1, as seeded.
  const hers = [
    factsOf('character', LOSER),
    picturesOf('character', LOSER),
    count("entity_variants WHERE kind = 'character' AND ref_a = ?", LOSER),
    stampsOf('character', LOSER),
  ];
  ok(
    '6b. ★ the byte-identical CHARACTER keeps her fact, her picture, her variant link and her participant row',
    hers.every((rows) => rows === 1),
    hers,
  );
  // The union of brass, act-three and act-two, brass has three tags, since brass is not repeated.
  // The result is sorted, so the order in which the merge writes them is irrelevant.
  const winner = getPropProfile(WINNER);
  // Unpacks the conflicts stored in the ledger payload, one row per entry. The descriptions of the
  // two lamps differ as well, so the query narrows to the holder.
  const conflicts = count(
    `identity_merges, json_each(payload_json, '$.conflicts') WHERE value ->> 'column' = 'current_holder'
     AND value ->> 'canonicalValue' = 'Varnes' AND value ->> 'losingValue' = 'Watson'`,
  );
  ok(
    '7. ★ tags SET-UNION · the empty column fills · a genuine disagreement is RECORDED and canonical stands',
    winner?.tags.toSorted().join() === 'act-three,act-two,brass' &&
      winner.symbolism === 'the last light' &&
      winner.currentHolder === 'Varnes' &&
      conflicts === 1,
    { winner, conflicts },
  );
  ok(
    "8. ★ the entity_kind='item' participant FOLLOWED the merge (25-04's F2 spelling, on the merge path)",
    stampsOf('item', WINNER) === 1 && stampsOf('item', LOSER) === 0,
    stampsOf('item', WINNER),
  );
  ok(
    '10. ★ the merge writes ONE prop ledger row and listIdentityDecisions reports it as undoable',
    isUndoableMerge('prop', LOSER, WINNER),
    listIdentityDecisions(),
  );
}

function checkMergeAndUndo(recorder: Recorder): void {
  const { ok } = recorder;
  // Taken before the merge because it has two uses: it proves that there were references to move,
  // without which a later zero would mean nothing, and it is the state the undo must reproduce.
  const baseline = countPropReferences(LOSER);
  const shown = `baseline = ${JSON.stringify(baseline)}`;
  ok(
    "6a. BASELINE: the losing prop genuinely holds references in EACH of the EIGHT tables of 25-04's F1 (+25-08)",
    isEverywhere(baseline),
    shown,
  );
  console.log(`     ${shown}`);

  // The run id has to be kept, as it is what the undo further down works from.
  const { runId, merge, graphRebuildRequired } = mergeSubject('prop', LOSER, WINNER);
  const [left, propFacts] = [countPropReferences(LOSER), count("bible_facts WHERE subject_kind = 'prop'")];
  ok(
    '6. ★ ZERO rows reference the merged-away prop across ALL EIGHT tables; facts folded, citations conserved',
    isNowhere(left) && hasAllCitations() && propFacts === 2 && merge?.losersRemoved === 1,
    { left, propFacts, dangling: danglingCitations() },
  );
  checkMergedRows(recorder);
  const containments = count('location_containments') + count("bible_facts WHERE subject_kind = 'containment'");
  ok(
    '13. props reach no location-only machinery, and the merge REPORTS the graph must be rebuilt',
    containments === 0 && graphRebuildRequired,
    { containments, graphRebuildRequired },
  );
  // The compass group must still be pending, so an empty queue cannot pass as proof that the
  // merged prop is gone.
  ok(
    '12. the merged prop is not offered again (decidedNames keys prop:losing_ref)',
    !pendingWith(LOSER) && pendingWith('Compass (brass)') !== undefined,
    assembleIdentityQueue().pending.map(namesIn),
  );

  // Undoing must work in both directions: the loser gets back its holder and tags, and the winner
  // loses the symbolism that the merge had filled in.
  const { profilesRestored } = rollbackMerges(runId);
  const [restored, loser, winner] = [countPropReferences(LOSER), getPropProfile(LOSER), getPropProfile(WINNER)];
  ok(
    '11. ★ the undo restores the merged-away prop across all eight tables, with its columns and citations',
    profilesRestored === 1 &&
      isDeepStrictEqual(restored, baseline) &&
      loser?.currentHolder === 'Watson' &&
      loser.tags.includes('act-two') &&
      winner?.symbolism === '' &&
      hasAllCitations(),
    { restored, baseline, symbolism: winner?.symbolism },
  );
}

/**
 * Has to be the last check in its series, because dropping the table leaves nothing for the other
 * prop checks to read.
 */
function checkWithoutProps({ ok }: Recorder): void {
  getRawDatabase().exec('DROP TABLE prop_profiles');
  // Declared outside the callback so the kinds can be examined afterwards. If the queue throws,
  // the list stays empty and the test for characters fails as well.
  let kinds: string[] = [];
  const threw = refusalOf(() => {
    kinds = pendingKinds();
    planMerges('degraded');
    probeIdentity();
  });
  ok(
    '3b. a corpus with NO prop_profiles table yields no prop groups and does not throw (ombrevale-trilogy)',
    threw === '' && !kinds.includes('prop') && kinds.includes('character'),
    { threw, kinds },
  );
}

/**
 * Covers the same merge call for characters. The one fact starts on the misspelt name, so finding
 * one on the kept name shows that it moved.
 */
function checkCharacters({ ok }: Recorder): void {
  const [misspelt, kept] = ['Maryline Marie Creu', 'Marilyn Marie Creu'];
  for (const name of [misspelt, kept]) upsertCharacterProfile({ name });
  addFact('mc1', 'character', misspelt, 'fatalFlaw', 'certainty');
  const { merge } = mergeSubject('character', misspelt, kept);
  ok(
    '23. ★ mergeSubject on the CHARACTER axis folds the row, moves its facts, and ledgers it as undoable',
    merge?.losersRemoved === 1 &&
      count('character_profiles WHERE name = ?', misspelt) === 0 &&
      factsOf('character', kept) === 1 &&
      isUndoableMerge('character', misspelt, kept),
    { merge, decisions: listIdentityDecisions() },
  );
}

function checkPageSources({ ok }: Recorder): void {
  let [files, offenders]: [string[], string[]] = [[], []];
  const threw = refusalOf(() => {
    files = listSourceFiles().filter((file) => file.startsWith('renderer/'));
    offenders = files.filter((file) => readSource(file).includes('mergeCharacters'));
  });
  // An empty file list would contain no offenders, so the scan counts only if it ran without error
  // and found at least one renderer file.
  const scanned = threw === '' && files.length > 0;
  ok(
    '24. ★ no RENDERER file calls the ledger-less writing:mergeCharacters (comment-stripped drift scan)',
    scanned && offenders.length === 0,
    `scanned=${Number(scanned)} src/renderer ${offenders.join(', ')}`,
  );
}

const OPTIONS: SelfCheckOptions = {
  name: 'PROP_IDENTITY',
  banner: 'PROP_IDENTITY smoke — props enter the identity queue, and the refusal becomes an offer (25-05)',
  closing: CLOSINGS.failureList,
};

export const runPropIdentitySmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, async (recorder) => {
    // Awaited so that the second series starts only after this one has ended with its prop table
    // dropped.
    await withEmptySeries(() => {
      seed();
      checkOffers(recorder);
      checkRefusals(recorder);
      checkMergeAndUndo(recorder);
      checkWithoutProps(recorder);
    });
    // The measured groups need their own empty series because check 19 counts every prop card. The
    // lamps, keys and compasses of the first seed would upset that count.
    await withEmptySeries(() => {
      checkMeasuredGroups(recorder);
      checkCharacters(recorder);
    });
    checkPageSources(recorder);
  });
