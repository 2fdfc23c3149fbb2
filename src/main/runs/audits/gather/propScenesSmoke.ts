import { PARTICIPANT_KIND } from '../../../../shared/identity/nameSites';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { upsertLocationProfile } from '../../../db/queries/records/locationProfiles';
import { upsertPropProfile } from '../../../db/queries/records/propProfiles';
import { assembleScenesFor } from '../../../services/audits/gatherCatalog';
import { CLOSINGS } from '../../kit/closings';
import { type Recorder, sameIn, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { countOf } from '../../kit/verdicts';
import { item, plantScene, who } from '../../map/movementFixtures';
import { pin } from './pins';

const [PROP, HELEN, CELLAR] = ['The Lantern', 'Helen Stoner', 'The Cellar'];
const AUTHORED = { eventId: 'authored:scene-1', title: 'A scene the author wrote', seqIndex: 1 };
const DERIVED = { eventId: 'derived:sceneprofile:the-cellar-door', title: 'The cellar door', seqIndex: 2 };
const PRUNED = 'derived:sceneprofile:pruned';

function seed(): void {
  upsertPropProfile({
    name: PROP,
    narrativeFunction: 'It is how they find the body.',
    symbolism: 'Her father, still watching.',
  });
  upsertCharacterProfile({ name: HELEN, secrets: 'She has not said who sent her.' });
  upsertLocationProfile({ name: CELLAR, storySignificance: 'Where it ends.' });
  plantScene(DERIVED.seqIndex, [item(PROP), who(HELEN)], { id: DERIVED.eventId, title: DERIVED.title });
  plantScene(AUTHORED.seqIndex, [item(PROP)], { id: AUTHORED.eventId, title: AUTHORED.title });
  pin(DERIVED.eventId, 'prop_symbolism', PROP);
  pin(AUTHORED.eventId, 'prop_function', PROP);
  pin(AUTHORED.eventId, 'character_secret', HELEN);
  pin(AUTHORED.eventId, 'location_lore', CELLAR);
  pin(AUTHORED.eventId, 'character_thread', PROP);
}

const pinAt = (scene: typeof AUTHORED, kind: string) => ({ kind, ...scene, sceneMissing: false });

function checkScenes(recorder: Recorder): void {
  const same = sameIn(recorder);
  const [prop, helen] = [assembleScenesFor('prop', PROP), assembleScenesFor('character', HELEN)];
  same(
    '1. the prop answers with exactly its two pins — a character_thread at the SAME ref string is excluded',
    prop.pins.map(({ kind }) => kind).sort(),
    ['prop_function', 'prop_symbolism'],
  );
  same('2. pins carry the scene title + seqIndex and are ordered by seqIndex then id', prop.pins, [
    pinAt(AUTHORED, 'prop_function'),
    pinAt(DERIVED, 'prop_symbolism'),
  ]);
  same(
    "3. ★ presence is found via PARTICIPANT_KIND — the prop is stamped 'item', and both scenes are reported",
    prop.presentAt.map(({ volatile, ...scene }) => scene),
    [AUTHORED, DERIVED],
  );
  same(
    '4. ★ a PROP presence is durable on any scene (49-04 Q1); a CHARACTER on the same derived scene is still volatile; no pin carries the flag',
    [
      [...prop.presentAt, ...helen.presentAt].map(({ volatile }) => volatile),
      prop.pins.some((one) => 'volatile' in one),
    ],
    [[false, false, true], false],
  );
  same(
    '5. an unknown ref returns empty lists and does not throw',
    assembleScenesFor('prop', 'A Prop That Does Not Exist'),
    { pins: [], presentAt: [] },
  );
  same('6. ★ a CHARACTER gets her own pin and her own presence, matched on the character spelling', helen, {
    pins: [pinAt(AUTHORED, 'character_secret')],
    presentAt: [{ ...DERIVED, volatile: true }],
  });
  same(
    '7. ★ a LOCATION gets its lore pin and an EMPTY presence list — pins and presence are independent',
    assembleScenesFor('location', CELLAR),
    { pins: [pinAt(AUTHORED, 'location_lore')], presentAt: [] },
  );

  pin(PRUNED, 'prop_function', PROP);
  const { pins } = assembleScenesFor('prop', PROP);
  same(
    '8. a pin whose scene no longer exists is REPORTED with sceneMissing, sorted LAST, seqIndex null',
    pins.slice(2).map(({ eventId, sceneMissing, seqIndex }) => [eventId, sceneMissing, seqIndex]),
    [[PRUNED, true, null]],
  );
  same(
    "8b. the orphan's title falls back to the event id, so the row is identifiable rather than blank",
    pins[2]?.title,
    PRUNED,
  );
  same('9. PARTICIPANT_KIND declares all three kinds, and only prop is re-spelled', PARTICIPANT_KIND, {
    character: 'character',
    location: 'location',
    prop: 'item',
  });
  same(
    '10. the read is read-only — annotations, participants and events are unchanged in count',
    ['event_annotations', 'event_participants', 'story_events'].map(countOf),
    [6, 3, 2],
  );
}

export const runPropScenesSmoke = (): Promise<0 | 1> =>
  selfCheck(
    {
      name: 'PROP_SCENES',
      banner: 'PROP_SCENES smoke — the scenes a subject belongs to, and the two lifetimes (25-09)',
      closing: CLOSINGS.failureList,
    },
    (recorder) =>
      withEmptySeries(() => {
        seed();
        checkScenes(recorder);
      }),
  );
