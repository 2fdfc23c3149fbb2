import { listEventAnnotations } from '../../../db/queries/audits/eventAnnotations';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { upsertLocationProfile } from '../../../db/queries/records/locationProfiles';
import { upsertPropProfile } from '../../../db/queries/records/propProfiles';
import { getEvent } from '../../../db/queries/timeline/storyEvents';
import { assembleGatherCatalog } from '../../../services/audits/gatherCatalog';
import { rollbackMerges } from '../../../services/identity/identityMerge';
import { mergeSubject } from '../../../services/identity/mergeSubject';
import { renameSubject } from '../../../services/identity/rename';
import { updateEvent } from '../../../services/timeline/eventAuthoring';
import { assembleTimeline } from '../../../services/timeline/timelineGraph';
import { CLOSINGS } from '../../kit/closings';
import { type Expectations, expectationsOf } from '../../kit/expectations';
import { refusalOf } from '../../kit/failures';
import { selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { countOf } from '../../kit/verdicts';
import { at, item, plantScene, who } from '../../map/movementFixtures';
import { pin, pinsOf, unpin } from './pins';

const [OLD, NEW, LOSER, WINNER] = ['The Lantern', 'The Storm Lantern', 'Old Lamp', 'Storm Lamp'];
const [FUNCTION, SYMBOL] = ['It is how they find the body in the cellar.', 'Her father, still watching.'];
const AT_BOTH_SCENES = ['prop_function@ev1', 'prop_function@ev2'];

function seed(): void {
  for (const prop of [
    { name: OLD, narrativeFunction: FUNCTION, symbolism: SYMBOL, propType: 'light source' },
    { name: 'The Ring', symbolism: 'A promise nobody kept.' },
    { name: 'The Stone', propType: 'a rock', description: 'grey, fist-sized' },
    { name: WINNER, narrativeFunction: 'It lights the quay.' },
    { name: LOSER, narrativeFunction: 'It lit the quay, before the fire.' },
  ]) {
    upsertPropProfile(prop);
  }
  upsertCharacterProfile({
    name: OLD,
    secrets: 'The person who took that name is not who they claim.',
    runningThreads: 'Still looking for the cellar.',
  });
  upsertLocationProfile({ name: 'The Cellar', storySignificance: 'Where it ends.' });
  plantScene(1, [item(OLD), who(OLD)], { id: 'ev1', title: 'The cellar door' });
  plantScene(2, [item(WINNER)], { id: 'ev2', title: 'The quay' });
}

const kindsOf = (name: string): string[] =>
  assembleGatherCatalog().flatMap(({ kind, ref }) => (ref === name ? [kind] : []));

function checkCatalogue({ equal }: Expectations): void {
  const catalogue = assembleGatherCatalog();
  equal(
    '1. ★ a prop carrying narrativeFunction AND symbolism yields TWO items, each from its OWN field',
    catalogue.filter(({ kind, ref }) => ref === OLD && kind.startsWith('prop_')),
    [
      { kind: 'prop_function', ref: OLD, label: 'The Lantern — function', snippet: FUNCTION },
      { kind: 'prop_symbolism', ref: OLD, label: 'The Lantern — symbol', snippet: SYMBOL },
    ],
  );
  equal('2. a prop carrying symbolism ALONE yields exactly one item, and it is prop_symbolism', kindsOf('The Ring'), [
    'prop_symbolism',
  ]);
  equal(
    "3. a prop carrying neither field yields ZERO items (presence is event_participants' job, not this)",
    kindsOf('The Stone'),
    [],
  );
  equal(
    '4. the four older sources are untouched and the catalog is still sorted by (kind, ref)',
    catalogue.map(({ kind, ref }) => `${kind} ${ref}`),
    [
      `character_secret ${OLD}`,
      `character_thread ${OLD}`,
      'location_lore The Cellar',
      ...[LOSER, WINNER, OLD].map((name) => `prop_function ${name}`),
      ...[OLD, 'The Ring'].map((name) => `prop_symbolism ${name}`),
    ],
  );
}

function checkPinning({ equal }: Expectations): void {
  const bibleRows = () => ['bible_facts', 'bible_fact_evidence', 'superseded_records', 'search_index'].map(countOf);
  const before = bibleRows();
  pin('ev1', 'prop_function', OLD);
  pin('ev1', 'prop_symbolism', OLD);
  const first = pinsOf(OLD).length;
  pin('ev1', 'prop_function', OLD);
  const again = pinsOf(OLD).length;
  unpin('ev1', 'prop_function', OLD);
  equal(
    '5. two kinds pin independently, a re-pin is a no-op, and unpinning one leaves the other standing',
    [first, again, pinsOf(OLD)],
    [2, 2, ['prop_symbolism@ev1']],
  );
  equal(
    '13. attaching and detaching a pin writes NO fact, NO citation, NO archive record and NO FTS row',
    bibleRows(),
    before,
  );
  equal(
    "6. ★ the prop item ref EQUALS the scene's 'item' participant entityRef — Suggested reaches props free",
    assembleTimeline().events.map(({ participants }) =>
      participants.flatMap(({ entityKind, entityRef }) => (entityKind === 'item' ? kindsOf(entityRef) : [])),
    ),
    [['character_secret', 'character_thread', 'prop_function', 'prop_symbolism'], ['prop_function']],
  );
}

const pinsOfOtherKinds = () => listEventAnnotations().filter(({ kind }) => !kind.startsWith('prop_'));

function checkRename({ equal }: Expectations): void {
  pin('ev1', 'prop_function', OLD);
  pin('ev2', 'prop_symbolism', OLD);
  unpin('ev1', 'prop_symbolism', OLD);
  pin('ev1', 'character_secret', OLD);
  pin('ev1', 'character_thread', OLD);
  pin('ev1', 'location_lore', 'The Cellar');
  const [own, others] = [pinsOf(OLD), pinsOfOtherKinds()];
  const { runId } = renameSubject('prop', OLD, NEW);
  const oldAndNew = (kind: string) => [OLD, NEW].map((name) => pinsOf(name).filter((one) => one.startsWith(kind)));
  equal(
    '7. ★ the rename re-homes the prop_function pin, and no prop_function pin remains at the old name',
    oldAndNew('prop_function'),
    [[], ['prop_function@ev1']],
  );
  equal(
    "11. ★ the rename re-homes the prop_symbolism pin too — the kindValue is the GatherKind, not 'prop'",
    oldAndNew('prop_symbolism'),
    [[], ['prop_symbolism@ev2']],
  );
  equal('8. the CHARACTER pins at the byte-identical ref string are untouched (no axis bleed)', pinsOf(OLD), [
    'character_secret@ev1',
    'character_thread@ev1',
  ]);
  equal(
    "12. no other kind's pins moved: every non-prop pin is byte-unchanged after the rename",
    pinsOfOtherKinds(),
    others,
  );
  rollbackMerges(runId, OLD);
  equal(
    '10. the per-decision undo restores both prop pins exactly, and leaves nothing at the new name',
    [OLD, NEW].map(pinsOf),
    [own, []],
  );
}

function checkMerge({ equal }: Expectations): void {
  const others = pinsOfOtherKinds();
  pin('ev2', 'prop_function', WINNER);
  pin('ev2', 'prop_function', LOSER);
  pin('ev1', 'prop_function', LOSER);
  const { runId } = mergeSubject('prop', LOSER, WINNER);
  equal(
    '9. ★ the merge COLLAPSES the (event_id, kind, ref) collision — no throw, one surviving row per scene',
    [LOSER, WINNER].map(pinsOf),
    [[], AT_BOTH_SCENES],
  );
  equal(
    '9d. ★ the merge destroyed ONLY the genuinely colliding pin — no non-colliding pin was deleted',
    [LOSER, WINNER].flatMap(pinsOf).length,
    2,
  );
  rollbackMerges(runId);
  equal("10b. the merge undo restores the loser's collapsed pin AND its rewritten one", [LOSER, WINNER].map(pinsOf), [
    AT_BOTH_SCENES,
    ['prop_function@ev2'],
  ]);
  equal('12b. every non-prop pin is STILL byte-unchanged after the merge and its undo', pinsOfOtherKinds(), others);
}

function checkDerivedScene({ equal }: Expectations): void {
  const [id, dangling] = ['ev-derived', at("221B Baker Street (Varnes's rooms)", 'present')];
  plantScene(3, [dangling], { id, title: 'A derived scene' });
  updateEvent(id, { participants: [dangling, item(WINNER)] });
  equal(
    "14. ★ an 'item' participant can be added to a DERIVED scene carrying a dangling location ref",
    new Set(getEvent(id)?.participants),
    new Set([dangling, item(WINNER)]),
  );
  const stranger = 'A Prop That Does Not Exist';
  const refusal = refusalOf(() => updateEvent(id, { participants: [dangling, item(stranger)] }));
  equal(
    "14b. a NEW participant naming nothing in the bible is STILL refused (19-06's invariant intact)",
    [refusal.includes(`no item "${stranger}"`), new Set(getEvent(id)?.participants)],
    [true, new Set([dangling, item(WINNER)])],
  );
}

function checkLateCollision({ equal }: Expectations): void {
  const [tin, brass] = ['Tin Cup', 'Brass Cup'];
  upsertPropProfile({ name: tin, narrativeFunction: 'It holds the last of the water.' });
  upsertPropProfile({ name: brass, narrativeFunction: 'It holds the wine.' });
  pin('ev1', 'prop_function', tin);
  pin('ev2', 'prop_function', brass);
  pin('ev2', 'prop_function', tin);
  const { runId } = mergeSubject('prop', tin, brass);
  equal(
    '9b. ★ the collision COLLAPSES with the colliding row LAST in the batch too (order-independent)',
    [tin, brass].map(pinsOf),
    [[], AT_BOTH_SCENES],
  );
  rollbackMerges(runId);
  equal(
    "9c. and its undo restores both of the loser's pins without disturbing the winner's",
    [tin, brass].map(pinsOf),
    [AT_BOTH_SCENES, ['prop_function@ev2']],
  );
}

const SECTIONS = [checkCatalogue, checkPinning, checkRename, checkMerge, checkDerivedScene, checkLateCollision];

export const runPropGatherSmoke = (): Promise<0 | 1> =>
  selfCheck(
    {
      name: 'PROP_GATHER',
      banner: 'PROP_GATHER smoke — a prop is pinnable to a scene, and the pin survives its name moving (25-08)',
      closing: CLOSINGS.failureList,
    },
    (recorder) =>
      withEmptySeries(() => {
        seed();
        for (const check of SECTIONS) check(expectationsOf(recorder));
      }),
  );
