/*
 * Plays one continuous story of creating, marking and removing map places, and after each step
 * compares what the map, the bible and the containment edges hold with what is expected. A castle
 * and one local map are seeded first, and four groups of checks then work on the same series in a
 * fixed order. Creation leaves a watchtower and a library behind, the canon checks mark that
 * library, and the removal checks need both. A group moved or left out therefore changes what the
 * later ones find.
 */
import { AUTHORED_PLACE_PREFIX, type PlaceAtPointInput } from '../../../shared/types/map/places';
import { stampSubjectCanon } from '../../db/database';
import { savedRowOf } from '../../db/queries/history/savedForms';
import { readContainment } from '../../db/queries/map/containmentEdges';
import { upsertFrame } from '../../db/queries/map/mapFrames';
import { upsertPlace } from '../../db/queries/map/mapPlaces';
import type { GraphClient } from '../../services/graph/GraphClient';
import { containLocationRef, linkLocationRef } from '../../services/map/places/locationLinks';
import { setPlaceCanonWithBible } from '../../services/map/places/mapMadeLocations';
import { createPlaceAtPoint, newPlaceStatus, removeNewPlace } from '../../services/map/places/placeAtPoint';
import { createPlaceFromRef } from '../../services/map/places/placeFromRef';
import { ESCAPES } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { countOf, is } from '../kit/verdicts';
import { addEventAt, addLocation, hasPlace, placeNamed, standingOf } from './placeFixtures';

const OPTIONS: SelfCheckOptions = {
  name: 'PLACE_AT_POINT',
  banner: 'PLACE_AT_POINT smoke — a new Location from open ground (91-01)',
  closing: { failed: ({ name, failed }) => `${name}_FAIL ${failed}`, escaped: ESCAPES.threw },
};

const [CASTLE, TOWER, LIBRARY, STAIR] = ['The Castle', 'The Watchtower', 'The Library', 'The Secret Stair'];

/**
 * The counts keep the order of this list, so two calls can be compared whole to show that a
 * refused step added or removed no row.
 */
const counts = () => ['location_profiles', 'map_places', 'map_place_frames', 'containment_edges'].map(countOf);
/**
 * An edge reads as one phrase, such as "The Library within The Castle", so that a check can look
 * for a single string.
 */
const edges = () => readContainment().edges.map((edge) => `${edge.childRef} ${edge.relation} ${edge.parentRef}`);
/**
 * The lookup by name throws once the place is gone, so this can be asked only while it is still on
 * the map.
 */
const statusOf = (name: string) => newPlaceStatus(placeNamed(name).id);

/** Whether the map and the bible hold a place to be canon. */
const canonOf = (name: string) => [!placeNamed(name).uncertain, savedRowOf('location', name)?.inCanon];

/**
 * The answer is the pair [map, bible] as read back after the write, not the value that was asked
 * for. Check 5 relies on this, because there the two halves differ.
 */
async function marked(name: string, canon: boolean) {
  await setPlaceCanonWithBible(placeNamed(name).id, canon);
  return canonOf(name);
}

/**
 * Each change is laid over an input that is otherwise valid, so the changed field alone can cause
 * the refusal. Only the beginning of the reason is compared, which leaves the rest of a message
 * free to vary. The last case depends on the link that checkCreation makes for "The Keep".
 */
const REFUSALS: [change: Partial<PlaceAtPointInput>, beginning: string][] = [
  [{ name: '  ' }, 'A place needs a name.'],
  [{ name: 'the castle' }, 'The map already has a place called “The Castle”.'],
  [{ placeKind: 'castle' }, '“castle” is not a kind of place'],
  [{ frameId: 'f-gone', frameX: 1, frameY: 1 }, 'That map no longer exists.'],
  [{ lat: null, lon: null }, 'No point on the globe was given.'],
  [{ lat: Number.NaN }, 'No point on the globe was given.'],
  [{ parentName: 'Nowhere Known' }, 'No place named “Nowhere Known” is on the map.'],
  [{ name: 'The Keep' }, '“The Keep” was not created: it is already on the map.'],
];

async function checkCreation({ ok }: Recorder, graph: GraphClient): Promise<void> {
  // The last refusal needs this link to be there already. It is made before the counts are taken,
  // so it cannot pass for something a refusal wrote.
  linkLocationRef('The Keep', CASTLE);
  const before = counts();
  const wrong: unknown[] = [];
  for (const [change, beginning] of REFUSALS) {
    const answer = await createPlaceAtPoint(graph, { name: 'Somewhere', lat: 1, lon: 1, ...change });
    // An answer without a reason counts as wrong too, since the optional call then gives
    // undefined. Whole answers are kept, so the compared list holds each unexpected one.
    if (answer.ok || !answer.reason?.startsWith(beginning)) wrong.push(answer);
  }
  ok('1. each refusal names its cause and writes nothing', ...is([wrong, counts()], [[], before]));

  // No kind is given, hence 'unknown' below. The expected "49.7,0.2 manual?" is the point, the
  // source of the position, and the question mark of a provisional place.
  const { place: tower } = await createPlaceAtPoint(graph, { name: TOWER, lat: 49.7, lon: 0.2 });
  ok(
    '2. on the globe: at the point, of no kind, and canon nowhere',
    ...is(
      [tower?.id.startsWith(AUTHORED_PLACE_PREFIX), tower?.placeKind, standingOf(TOWER), canonOf(TOWER)],
      [true, 'unknown', '49.7,0.2 manual?', [false, false]],
    ),
  );

  // The same object serves as input and as the expected frame row. No latitude or longitude goes
  // in with it, and the check expects lat to stay null.
  const point = { frameId: 'f-91', frameX: 120, frameY: 80 };
  const { reason, place } = await createPlaceAtPoint(graph, {
    name: LIBRARY,
    placeKind: 'interior',
    parentName: CASTLE,
    ...point,
  });
  ok(
    '3. on a local map: on that map alone, of the chosen kind, inside its parent',
    ...is(
      [
        reason,
        place?.placeKind,
        place?.lat,
        place?.frames,
        canonOf(LIBRARY),
        edges().includes(`${LIBRARY} within ${CASTLE}`),
      ],
      [null, 'interior', null, [{ ...point, framePositionSource: 'manual' }], [false, false], true],
    ),
  );
}

async function checkCanon({ ok }: Recorder): Promise<void> {
  // Marking on gives [true, true] and marking off gives [false, false], so the flattened list
  // reads true, true, false, false. The library ends provisional.
  const marks = [...(await marked(LIBRARY, true)), ...(await marked(LIBRARY, false))];
  ok('4. map and bible are marked canon and provisional together', ...is(marks, [true, true, false, false]));
  // The bible's mark is set to false first, so that it would show if marking the map changed it.
  // The castle was seeded in both tables directly, and only its map half is expected to turn true.
  stampSubjectCanon('location', CASTLE, false, 'promotion:create');
  ok('5. a location that was not made on the map keeps its standing', ...is(await marked(CASTLE, true), [true, false]));
}

async function checkRemoval({ ok }: Recorder, graph: GraphClient): Promise<void> {
  // This one event is what makes the tower "in use"; the expected reason counts it.
  addEventAt(1, TOWER);
  const before = counts();
  const inUse = `“${TOWER}” is in use: 1 event takes place here.`;
  const removal = await removeNewPlace(graph, placeNamed(TOWER).id);
  // Marked only after the attempt on the tower, so that the library's refusal can rest on its
  // canon mark alone.
  await marked(LIBRARY, true);
  ok(
    '6. a place that is in use, or canon, stays',
    ...is(
      [statusOf(TOWER), removal, counts(), statusOf(LIBRARY).reason],
      [
        { removable: false, reason: inUse },
        { ok: false, reason: inUse },
        before,
        `“${LIBRARY}” is canon. Mark it as provisional first.`,
      ],
    ),
  );
  // Check 7 removes the library, which is refused while it is canon.
  await marked(LIBRARY, false);

  await createPlaceAtPoint(graph, { name: STAIR, lat: 49.8, lon: 0.3 });
  // The sentence is the setting of an event and is then linked to the stair, so the stair is held
  // by a link and not by an event that names it.
  addEventAt(2, 'a narrow stair behind the panelling');
  linkLocationRef('a narrow stair behind the panelling', STAIR);
  const linked = `“${STAIR}” is in use: 1 setting sentence is linked to it.`;
  ok('6b. so does one that words are linked to', ...is(statusOf(STAIR), { removable: false, reason: linked }));

  // A second child of the castle gives check 7 something that must survive: the library's edge has
  // to go while this one stays. The library was the only place put on a local map, hence the
  // expected frame count of 0.
  containLocationRef(STAIR, CASTLE);
  // Read before the removal, because the lookup by name would throw afterwards.
  const { removable } = statusOf(LIBRARY);
  const removed = await removeNewPlace(graph, placeNamed(LIBRARY).id);
  ok(
    '7. a free one goes from map, frame, containment and bible, and nothing else does',
    ...is(
      [removable, removed.ok, hasPlace(LIBRARY), savedRowOf('location', LIBRARY), countOf('map_place_frames'), edges()],
      [true, true, false, null, 0, [`${STAIR} within ${CASTLE}`]],
    ),
  );
}

async function checkFromWords({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const made = await createPlaceFromRef(graph, {
    ref: 'a cliff above the sea',
    name: 'The Cliff',
    lat: 49.7,
    lon: 0.19,
  });
  // The elements of the array are evaluated from left to right, so the first pair is read before
  // the mark is written and the second after it.
  ok(
    '8. a place made from words begins provisional too, and one mark confirms both',
    ...is([made.ok, canonOf('The Cliff'), await marked('The Cliff', true)], [true, [false, false], [true, true]]),
  );
}

export const runPlaceAtPointSmoke = (): Promise<number> =>
  selfCheck(OPTIONS, (recorder) =>
    withEmptySeries(() =>
      withGraph(async (graph) => {
        // The castle gets a bible row here and a map row below, without createPlaceAtPoint, which
        // is what check 5 needs.
        addLocation(CASTLE);
        upsertPlace({
          id: 'authored:place:castle',
          name: CASTLE,
          placeKind: 'landmark',
          lat: 49.9,
          lon: 1.1,
          uncertain: true,
        });
        // This map has to exist before the checks start, since a frame id that is not known is one
        // of the refusals.
        upsertFrame({ id: 'f-91', name: 'Castle grounds', frameKind: 'region' });
        await checkCreation(recorder, graph);
        await checkCanon(recorder);
        await checkRemoval(recorder, graph);
        await checkFromWords(recorder, graph);
      }),
    ),
  );
