/*
 * Checks in an empty series how linked character variants show up in the knowledge graph, on the
 * timeline and in the temporal audit. The three checks run in a fixed order over one shared
 * series: the badge check creates and links the characters, the fan check plants two trial events
 * for one of them, and the audit check expects the overlap which those events cause. Results go to
 * one recorder, and the run resolves to the number that failureCountCheck returns. Moving or
 * dropping a step changes what the later ones find.
 */
import { variantBaseName, variantLabelOf } from '../../../../shared/records/variantNames';
import { coResidentOffsets } from '../../../../shared/types/timeline/timeline';
import { listEvents } from '../../../db/queries/timeline/storyEvents';
import { getTimelineLayout } from '../../../db/queries/timeline/timelineLayout';
import { assembleTemporalAudit } from '../../../services/audits/temporalAudit';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { assembleGraph } from '../../../services/knowledge/graphAssembly';
import { createCharacter } from '../../../services/records/characters/characters';
import { linkVariantPair } from '../../../services/records/characters/characterVariants';
import { createLocation } from '../../../services/records/locationGraph';
import { groupEventVariants } from '../../../services/timeline/eventVariants';
import { type Expectations, expectationsOf } from '../../kit/expectations';
import { failureCountCheck } from '../../kit/failureCountCheck';
import { withGraph } from '../../kit/graph';
import { withEmptySeries } from '../../kit/series';
import { plantScene } from '../../map/movementFixtures';
import { plantTrialRealities, REALITY_A, REALITY_B } from './trialRealities';

const [KELLOW, KELLOW_1973] = ['Thaddeus Kellow', 'Thaddeus Kellow (1973 NYC)'];
const [EGON, RETIRED] = ['Egon (the Dreadful) Varsky', 'Ruddle (retired)'];
const [PRYCE, OPERA, JERSEY] = ['Pryce', 'Pryce (opera)', 'Pryce (New Jersey)'];

/**
 * The graph is assembled once, after the characters, the location and the links are in place, and
 * the badge checks read that one snapshot. A link added below the assembly would not show in them.
 */
async function checkBadges({ equal }: Expectations, graph: GraphClient): Promise<void> {
  for (const name of [KELLOW, KELLOW_1973, EGON, RETIRED, PRYCE, OPERA, JERSEY]) await createCharacter(graph, { name });
  // The location's name ends in parentheses as a variant's does, so check 5 tests the type of the
  // node and not merely a name without a label.
  await createLocation(graph, { name: 'Lomax Street (the rebuilt one)' });
  linkVariantPair(KELLOW, KELLOW_1973, 'human');
  linkVariantPair(PRYCE, OPERA, 'human');
  // JERSEY is linked to OPERA and not to PRYCE, so check 4 can find JERSEY among the siblings of
  // PRYCE only by following the chain through OPERA.
  linkVariantPair(OPERA, JERSEY, 'human');
  const { nodes } = await assembleGraph();
  // Gives one entry for each node with that label, and null for a node without a variant. An
  // expected [null] therefore says two things: the node exists exactly once, and it has no badge.
  // A missing node would give an empty list and fail.
  const badgesOf = (name: string) => nodes.filter(({ label }) => label === name).map(({ variant }) => variant ?? null);
  const parsed = (name: string) => [variantBaseName(name), variantLabelOf(name)];

  equal('1 a parenthetical inside a name makes no variant', badgesOf(EGON), [null]);
  equal('1b nor does a trailing one without a link', badgesOf(RETIRED), [null]);
  equal('2b the bare name of a linked pair is badged too', badgesOf(KELLOW), [
    { label: '', baseName: KELLOW, siblings: [KELLOW_1973] },
  ]);
  equal('2c the other carries its label and the same base name', badgesOf(KELLOW_1973), [
    { label: '1973 NYC', baseName: KELLOW, siblings: [KELLOW] },
  ]);
  equal('3 a label is read from the end of a name', [KELLOW_1973, KELLOW].map(parsed), [
    [KELLOW, '1973 NYC'],
    [KELLOW, ''],
  ]);
  equal('3b and from nowhere else', parsed(EGON), [EGON, '']);
  equal('4 a chain of links gives all the others as siblings, sorted', badgesOf(PRYCE)[0]?.siblings, [JERSEY, OPERA]);
  // The single null also fixes the number of nodes that are not characters at one, the location
  // made above.
  equal(
    '5 only characters are badged',
    nodes.filter(({ type }) => type !== 'Character').map(({ variant }) => variant ?? null),
    [null],
  );
}

/**
 * Each row holds the positions put in and the offsets expected. Offsets are centred on zero and
 * one apart: three items at 5 get -1, 0 and 1, and the pair in check 11 gets -0.5 and 0.5. An item
 * alone at its position still has an entry, which is 0.
 */
const FANS: [label: string, positions: Record<string, number>, offsets: Record<string, number>][] = [
  ['6 items that stand alone stay where they are', { a: 1, b: 2, c: 3 }, { a: 0, b: 0, c: 0 }],
  ['7 three at one position spread around it', { x: 5, y: 5, z: 5, lonely: 9 }, { x: -1, y: 0, z: 1, lonely: 0 }],
  ['8 in whatever order they come', { lonely: 9, z: 5, x: 5, y: 5 }, { x: -1, y: 0, z: 1, lonely: 0 }],
  ['9 only equal positions are shared', { p: 5, q: 5.0001 }, { p: 0, q: 0 }],
];

function checkFan({ equal }: Expectations): void {
  for (const [label, positions, offsets] of FANS) {
    // Object.entries keeps the order in which these keys were written, so row 8 really hands over
    // lonely, z, x, y and shows that the offsets do not depend on it.
    const items = Object.entries(positions).map(([id, pos]) => ({ id, pos }));
    equal(label, Object.fromEntries(coResidentOffsets(items)), offsets);
  }
  // The trial is planted for KELLOW, whom checkBadges created, and its two events land at position
  // 30.
  plantTrialRealities(KELLOW, 'Lomax Street');
  // The arrival is the control. It sits alone at 31, so it must stay out of the group in check 10.
  plantScene(31, [], { id: 'authored:the-arrival', title: 'The arrival' });
  equal('10 the two trials are one group, and the arrival is in none', groupEventVariants(), [[REALITY_A, REALITY_B]]);
  equal('10b a title carries its label as a name does', variantLabelOf('The trial (acquitted)'), 'acquitted');

  // Read before the offsets are computed and compared with a second read in check 11. If computing
  // the fan had moved or changed an event, the two lists would differ. The layout must be empty
  // for the same reason.
  const events = listEvents();
  const items = events.map(({ id, seqIndex }) => ({ id, pos: seqIndex }));
  const offsets = coResidentOffsets(items);
  equal(
    '11 the two are drawn apart, and nothing is written',
    [offsets.get(REALITY_A), offsets.get(REALITY_B), listEvents(), getTimelineLayout()],
    [-0.5, 0.5, events, {}],
  );
  equal(
    '11b they still share their position',
    items.map(({ pos }) => pos),
    [30, 30, 31],
  );
}

/**
 * Needs the events from checkFan. The whole list of findings is compared, so an additional finding
 * of another kind fails the check just as a missing overlap does.
 */
function checkAudit({ equal }: Expectations): void {
  const { findings, counts } = assembleTemporalAudit();
  // Printed ahead of the comparison, so the figures are in the output whichever way the check
  // goes.
  console.log(`
  📊 AC-7 MEASUREMENT — the UNMODIFIED temporal auditor, after everything 23-03 does:
     findings=${findings.length}  counts=${JSON.stringify(counts)}
     ⇒ 23-01 measured presence-overlap = 1 per variant pair. Unchanged means this plan drew a
       picture and did not touch the model.`);
  equal(
    '12 the temporal audit still reports the one overlap of the pair',
    findings.map(({ id, crossVariant }) => [id, crossVariant?.cause]),
    [[`presence-overlap|${KELLOW}|${REALITY_A}`, 'variant-events']],
  );
}

export const runVariantSurfacesSmoke = (): Promise<number> =>
  failureCountCheck(
    {
      name: 'VARIANT_SURFACES',
      banner: '\nVARIANT_SURFACES — the badge comes from the link; the fan is a drawing (23-03)\n',
    },
    (recorder) =>
      withEmptySeries(async () => {
        const expect = expectationsOf(recorder);
        // Awaited before the other two checks, because they build on the characters created in
        // here and would otherwise start on a series still being filled.
        await withGraph((graph) => checkBadges(expect, graph));
        checkFan(expect);
        checkAudit(expect);
      }),
  );
