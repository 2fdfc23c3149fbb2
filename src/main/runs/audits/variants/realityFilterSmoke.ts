/*
 * Seeds a few characters and scenes, assembles the variant roll-up from the database once, and
 * compares it with two tables of cases. The first table checks how links become groups with titles
 * and labels, the second which refs a choice of reality hides. Both are built in full from the
 * same roll-up before the first case is compared. The temporal audit runs last on the same rows
 * and must still find the one overlap that the two trial scenes cause.
 */
import { isHiddenInReality, orderedPair } from '../../../../shared/records/variantGroups';
import { composeSceneVariantTitle, groupTitle } from '../../../../shared/records/variantNames';
import type { VariantGroup, VariantMember, VariantRollUp } from '../../../../shared/types/records/variants';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { upsertVariantLink } from '../../../db/queries/records/variants/entityVariants';
import { assembleTemporalAudit } from '../../../services/audits/temporalAudit';
import { assembleVariantRollUp } from '../../../services/audits/variantRollUp';
import { type Expectations, expectationsOf } from '../../kit/expectations';
import { failureCountCheck } from '../../kit/failureCountCheck';
import { withEmptySeries } from '../../kit/series';
import { plantScene } from '../../map/movementFixtures';
import { plantTrialRealities, REALITY_A, REALITY_B } from './trialRealities';

const [VARNES, NYC, SHE] = ['Aldric Varnes', 'Aldric Varnes (1973 NYC)', 'Aldric Varnes (she)'];
const [TOLVEY, OPERA] = ['Maren Tolvey', 'Maren Tolvey (the opera years)'];
/**
 * Has a label like a variant but is never linked, which shows that links make a group and names
 * alone don't.
 */
const RETIRED = 'Watson (retired)';
const UNLINKED = [RETIRED, 'John Watson', 'Mary Morstan'];
const CHARACTERS = [VARNES, NYC, SHE, TOLVEY, OPERA, ...UNLINKED];
const ARRIVAL = 'authored:arrival';
const SCENES = [REALITY_A, REALITY_B, ARRIVAL];

function seed(): void {
  for (const name of CHARACTERS) upsertCharacterProfile({ name });
  // VARNES and SHE are linked only by way of NYC, so a group of three can come only from following
  // links through a shared member. With the TOLVEY pair that makes three links but two figures.
  for (const pair of [orderedPair(VARNES, NYC), orderedPair(NYC, SHE), orderedPair(TOLVEY, OPERA)]) {
    upsertVariantLink('character', ...pair, 'human');
  }
  plantTrialRealities(VARNES, 'Tallow Street');
  // Gets no link, so it stands for a scene that every reality shares.
  plantScene(10, [], { id: ARRIVAL, title: 'Varnes arrives' });
}

/**
 * Throws when no group holds the ref. As the tables are built before any case is compared, a
 * missing group stops the run there, with the ref in the message, instead of failing a single
 * case.
 */
function groupWith(groups: readonly VariantGroup[], ref: string): VariantGroup {
  const group = groups.find(({ members }) => members.some((member) => member.ref === ref));
  if (!group) throw new Error(`"${ref}" is in no group.`);
  return group;
}

/**
 * Reads one field off every member, group by group in member order, so the result can be compared
 * with a plain list.
 */
const each = <Key extends keyof VariantMember>(key: Key, ...groups: VariantGroup[]): VariantMember[Key][] =>
  groups.flatMap(({ members }) => members.map((member) => member[key]));

// biome-ignore format: a table reads best with one line a row
function rollUpCases({ figures, scenes }: VariantRollUp): [label: string, found: unknown, expected: unknown][] {
  const [varnes, trial] = [groupWith(figures, VARNES), groupWith(scenes, REALITY_A)];
  // Spans both axes. A ref that sits in two groups stands twice here but once in the Set, so the
  // lists of 1g would differ in length.
  const refs = each('ref', ...figures, ...scenes);
  // The expected lists put the base figure first. In 1i the number in the title is one more than
  // the siblings that exist: 1 sibling gives reality 2, and 2 give reality 3.
  return [
    ['1  ★ the roll-up reports TWO figures — not the THREE links behind them', figures.length, 2],
    ['1b the Varnes figure holds exactly the three expected variants', each('ref', varnes), [VARNES, NYC, SHE]],
    ['1c ★ THREE variants from TWO links — the transitive closure, and the number a link count reports as 2', varnes.members.length, 3],
    ['1d the second figure holds two, so "how many figures" is not trivially one', each('ref', groupWith(figures, TOLVEY)), [TOLVEY, OPERA]],
    ['1e ONE scene group, holding both realities of the trial', [scenes.length, trial.members.length], [1, 2]],
    ['1f a scene member reads as its TITLE — an opaque id tells the author nothing (CONTEXT Q2 stays open)', each('display', trial), ['The trial', 'The trial (acquitted)']],
    ['1g ★ the groups PARTITION the refs — no figure or scene appears in two groups', refs, [...new Set(refs)]],
    ["1h ★ composeSceneVariantTitle puts the author's label on the title, via the shared composer", composeSceneVariantTitle('The trial', 'acquitted', 1), 'The trial (acquitted)'],
    ['1i ★ no label ⇒ a DISTINCT fallback per sibling — the old "(variant)" made every reality read alike', [1, 2].map((siblings) => composeSceneVariantTitle('The trial', '', siblings)), ['The trial (reality 2)', 'The trial (reality 3)']],
    ['1j a variant OF a variant is a SIBLING, not a nesting — the shared base-name rule, inherited free', composeSceneVariantTitle('The trial (acquitted)', 'hung jury', 2), 'The trial (hung jury)'],
    ['1k the roll-up READS the convention back — the second reality is labelled “acquitted”', each('label', trial), ['', 'acquitted']],
    ['2  ★ "Watson (retired)" — a TRAILING parenthetical in NO link — is in no group at all', refs.includes(RETIRED), false],
    ["2b ★ the BARE base figure IS a member, with label '' — a real state, not a missing one", varnes.members.find(({ ref }) => ref === VARNES)?.label, ''],
    ['2c the labels come off the names of the members the LINK produced', each('label', varnes), ['', '1973 NYC', 'she']],
    ['2d ★ groupTitle names the group after its BASE figure — hand-written literal', [groupTitle([NYC, VARNES, SHE]), varnes.title], [VARNES, VARNES]],
    ['2e and it falls back to the stripped base when EVERY member carries a label', groupTitle([NYC, SHE]), VARNES],
    ['2f every member exists, so `missing` is a measured fact rather than a default', each('missing', ...figures).includes(true), false],
  ];
}

/**
 * Returns the refs that the rule hides, in the order they came in. `selection` maps the key of a
 * group to the ref chosen in it.
 */
const hiddenSet = (refs: string[], groups: VariantGroup[], selection: Record<string, string>): string[] =>
  refs.filter((ref) => isHiddenInReality(ref, groups, selection));

// biome-ignore format: a table reads best with one line a row
function filterCases({ figures, scenes }: VariantRollUp): [label: string, hidden: string[], expected: string[]][] {
  // Taken from the assembled group and not written out, so the cases don't depend on how a key is
  // formed.
  const { key } = groupWith(figures, VARNES);
  const [nycPick, aPick] = [{ [key]: NYC }, { [groupWith(scenes, REALITY_A).key]: REALITY_A }];
  // Gives the same selection to both axes, characters first. A key of the other axis matches no
  // group and does nothing, so both picks together hide VARNES and SHE among the figures and
  // REALITY_B among the scenes.
  const onBothAxes = (selection: Record<string, string>) => [...hiddenSet(CHARACTERS, figures, selection), ...hiddenSet(SCENES, scenes, selection)];
  // A pick works within its own group: with NYC chosen, VARNES and SHE go, while the TOLVEY pair
  // stays because its key isn't in the selection. In 4b the pick names no member, and hiding
  // everyone but the chosen one would then empty the group, so such a pick must hide nothing.
  return [
    ['3  ★ choosing one Varnes hides exactly the OTHER TWO Varneses', hiddenSet(CHARACTERS, figures, nycPick), [VARNES, SHE]],
    ['3b ★ Watson, Mary and "Watson (retired)" are NOT hidden — they exist in every reality', hiddenSet(UNLINKED, figures, nycPick), []],
    ['3c ★ the UNCHOSEN figure keeps BOTH its variants — a choice is per-group, never global', hiddenSet([TOLVEY, OPERA], figures, nycPick), []],
    ['3d the SAME rule over the OTHER axis: one reality of the scene hides its twin', hiddenSet(SCENES, scenes, aPick), [REALITY_B]],
    ['3e ★ the scene with no variants is never hidden — it happens in every reality', hiddenSet([ARRIVAL], scenes, aPick), []],
    ['3f "All realities" is the empty selection, and it hides NOTHING', onBothAxes({}), []],
    ['3g ONE selection drives BOTH axes — each surface filters the axis it draws', onBothAxes({ ...nycPick, ...aPick }), [VARNES, SHE, REALITY_B]],
    ['4  a key matching no group is inert', onBothAxes({ 'Some Other Corpus Figure': 'Whoever (v2)' }), []],
    ['4b ★ a key that DOES match, naming a ref that is not one of its members, is inert too', onBothAxes({ [key]: 'Aldric Varnes (deleted)' }), []],
    ['4c an empty group list is inert under any selection', hiddenSet(CHARACTERS, [], nycPick), []],
  ];
}

/**
 * Both trial scenes stand at 30 and put Varnes in The Old Bailey and in Tallow Street, which is
 * the one overlap expected. The audit takes no selection, so a choice of reality can't lower the
 * count.
 */
function checkAudit({ ok }: Expectations): void {
  const { findings, counts } = assembleTemporalAudit();
  ok(
    '8  ★ the UNMODIFIED temporal auditor still reports exactly 1 presence-overlap — the number Phase 24 inherits, now checked a THIRD time',
    counts['presence-overlap'] === 1,
    counts,
  );
  console.log('\n  📊 AC-8 — the baseline, unchanged by the existence of a filter:');
  console.log(`     findings=${findings.length}  counts=${JSON.stringify(counts)}\n`);
}

export const runRealityFilterSmoke = (): Promise<number> =>
  failureCountCheck(
    { name: 'REALITY_FILTER', banner: '\nREALITY_FILTER — how many Varneses, and which one is on screen (23-05)\n' },
    (recorder) =>
      withEmptySeries(() => {
        const expect = expectationsOf(recorder);
        // Has to come before the roll-up, which reads its groups from the database.
        seed();
        const rollUp = assembleVariantRollUp();
        for (const [label, found, expected] of [...rollUpCases(rollUp), ...filterCases(rollUp)]) {
          expect.equal(label, found, expected);
        }
        checkAudit(expect);
      }),
  );
