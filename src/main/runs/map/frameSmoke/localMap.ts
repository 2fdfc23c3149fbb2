/*
 * Checks local maps: what a frame shows, how a place gets and changes its point, on which maps it
 * may stand, and how a vessel carries its places. The town planted by the first check is used by
 * the next two, and the camp planted while moving points returns as a frameless place and as a
 * stop of the voyage. A point on a map and a position on the globe are separate values, so many
 * checks change the one and confirm that the other stayed. Each step reads the state back from the
 * database.
 */
import {
  assignPlaceToFrame,
  deleteFrame,
  getPlaceOnFrame,
  listFramelessPlaces,
  listPlacesInFrame,
  placeIntoFrame,
  setFrameKind,
  setPlaceFramePosition,
  setTerrainFeatures,
  upsertFrame,
  upsertVesselWaypoint,
} from '../../../db/queries/map/mapFrames';
import { getPlace, setPlaceCanon, upsertPlace } from '../../../db/queries/map/mapPlaces';
import { assembleFrame } from '../../../services/map/frames/frameGraph';
import { joinPlaceToFrame, resolveVesselPositions } from '../../../services/map/movement/vesselMovement';
import { plantPlace, plantScene } from '../movementFixtures';
import { fieldsOf, lonLatOf, namesOf, near, onGlobe, placeFields, plantOn, same, throws } from './fixtures';

const SHORE = [
  [0, 0],
  [10, 5],
  [20, 3],
];

/**
 * The fields a place shows for its one map. They read null for a place on two maps, where the
 * membership itself has to be asked.
 */
const ON_FRAME = ['frameId', 'frameX', 'frameY', 'framePositionSource'] as const;

function plantTown(): void {
  // Neither scale nor rotation is given, so the region merely shifts points by 10, 50.
  const onEarth = { anchorTx: 10, anchorTy: 50, rootLat: 50, rootLon: 10 };
  upsertFrame({ id: 'f-region', name: 'Rivenland', frameKind: 'region', ...onEarth });
  const inRegion = { parentFrameId: 'f-region', anchorTx: 2, anchorTy: 1, anchorScale: 0.1, anchorRotationDeg: 90 };
  upsertFrame({ id: 'f-town', name: 'Millbrook', frameKind: 'town', ...inRegion });
  // Gets no point on purpose: the audit must count it, and checkPositions gives it its first one.
  plantOn('f-town', 'Old Well', 'feature');
  plantOn('f-town', 'Market Square', 'landmark', [40, 60]);
  plantOn('f-town', 'North Gate', 'landmark', [5, 5]);
  setTerrainFeatures('f-town', [
    {
      id: 'tf-a-coastline',
      name: 'Mill Shore',
      featureKind: 'coastline',
      geometryType: 'LineString',
      coordinates: SHORE,
    },
    { id: 'tf-b-river', featureKind: 'river', geometryType: 'LineString', coordinates: [[7, 7]] },
  ]);
}

/** Answers the number of the town's terrain features. */
export function checkAssembly(): number {
  plantTown();
  const { frame, parentChain, places, terrainFeatures, children, audit, coordinateSpace } = assembleFrame('f-town');
  same('the town is a local map without children', [frame.id, coordinateSpace, children], ['f-town', 'local', []]);
  same('its chain begins at the root', namesOf(parentChain), ['Rivenland', 'Millbrook']);
  same('its places come by name', namesOf(places), ['Market Square', 'North Gate', 'Old Well']);
  same(
    'its terrain keeps its points',
    terrainFeatures.map(({ coordinates }) => coordinates),
    [SHORE, [[7, 7]]],
  );
  const findings = { framelessPlacesInFrame: 1, degenerateFeatures: 1, parentUnresolved: false };
  same('the audit finds the well and the river', audit, findings);
  // Scale 0.1 makes 40, 60 into 4, 6, the quarter turn gives -6, 4, the town's shift -4, 5 and the
  // region's shift 6, 55.
  near('the market on the globe', onGlobe('f-town', [40, 60]), [6, 55]);
  return terrainFeatures.length;
}

export function checkPositions(): void {
  const gate = () => placeFields('North Gate', ...ON_FRAME, 'uncertain');
  setPlaceFramePosition('North Gate', 12, 34);
  same('a move is by hand and provisional', gate(), ['f-town', 12, 34, 'manual', true]);
  // The source here belongs to the globe position and is another field than framePositionSource,
  // although both read manual.
  same('and not one on the globe', placeFields('North Gate', 'lat', 'lon', 'positionSource'), [null, null, 'manual']);
  setPlaceFramePosition('Old Well', 7, 8);
  same('a member gets its first point', placeFields('Old Well', 'frameX', 'frameY', 'uncertain'), [7, 8, true]);
  same('and leaves the audit', assembleFrame('f-town').audit.framelessPlacesInFrame, 0);
  plantOn(null, 'Nomad Camp', 'feature');
  // The first name has no place at all, the second a place without a map; both are answered with
  // null instead of an error.
  for (const id of ['Nowhere', 'Nomad Camp'])
    same(`${id} is on no frame to move on`, setPlaceFramePosition(id, 1, 1), null);

  // Canon is stored as the absence of uncertain, so switching it on and off must leave point and
  // source as they are.
  setPlaceCanon('North Gate', true);
  same('canon leaves the point alone', gate(), ['f-town', 12, 34, 'manual', false]);
  setPlaceCanon('North Gate', false);
  same('and can be taken back', gate(), ['f-town', 12, 34, 'manual', true]);
}

const ORPHAN = 'Orphan Hollow';

/**
 * Without a frame id this asks for places on no map, with one for places that could still join
 * that map.
 */
const isOffered = (name: string, frameId?: string): boolean => namesOf(listFramelessPlaces(frameId)).includes(name);
const pointOn = (frameId: string) => fieldsOf(getPlaceOnFrame(ORPHAN, frameId), 'frameX', 'frameY');
const framesOfOrphan = () => getPlace(ORPHAN)?.frames.map(({ frameId }) => frameId);

export function checkMembership(): void {
  // The derived globe position is there to show that joining a map does not touch it.
  upsertPlace({ id: ORPHAN, name: ORPHAN, placeKind: 'feature', lat: 12, lon: 34, positionSource: 'derived' });
  const timesInTown = () => listPlacesInFrame('f-town').filter(({ id }) => id === ORPHAN).length;
  same('the frameless places come by name', namesOf(listFramelessPlaces()), ['Nomad Camp', ORPHAN]);
  same('and are not in the town', timesInTown(), 0);

  const joined = placeIntoFrame(ORPHAN, 'f-town', 21, 43);
  same('joining is by hand', fieldsOf(joined, ...ON_FRAME, 'uncertain'), ['f-town', 21, 43, 'manual', true]);
  same('and leaves the globe alone', placeFields(ORPHAN, 'lat', 'lon', 'positionSource'), [12, 34, 'derived']);
  // Joining the same map twice moves the point to 5, 6 and keeps a single membership.
  placeIntoFrame(ORPHAN, 'f-town', 5, 6);
  same('joining again moves the one member', [isOffered(ORPHAN), timesInTown(), pointOn('f-town')], [false, 1, [5, 6]]);
  same('a place that does not exist joins nothing', placeIntoFrame('Nowhere', 'f-town', 0, 0), null);

  upsertFrame({ id: 'f-extra', name: 'Second Map', frameKind: 'region' });
  placeIntoFrame(ORPHAN, 'f-extra', 1, 1);
  same('a place stands on two maps', framesOfOrphan(), ['f-extra', 'f-town']);
  // With two memberships there is no single point to show, so the fields of the place itself stay
  // empty.
  same('and shows neither by itself', placeFields(ORPHAN, ...ON_FRAME), [null, null, null, null]);
  same('only other maps offer it', [isOffered(ORPHAN, 'f-extra'), isOffered(ORPHAN, 'f-region')], [false, true]);
  // Without a map id the move would be ambiguous, so it is refused with null; the next call names
  // the map and leaves the town's 5, 6 alone.
  same('a move has to name its map', setPlaceFramePosition(ORPHAN, 9, 9), null);
  setPlaceFramePosition(ORPHAN, 2, 3, 'f-extra');
  same('and is on that one only', [...pointOn('f-extra'), ...pointOn('f-town')], [2, 3, 5, 6]);
  same('a deleted map releases it', fieldsOf(deleteFrame('f-extra'), 'deleted', 'placesReleased'), [true, 1]);
  same('and it stays on the other', [framesOfOrphan(), pointOn('f-town')], [['f-town'], [5, 6]]);

  upsertFrame({ id: 'f-skiff', name: 'Skiff', frameKind: 'vessel' });
  plantOn(null, 'Bilge', 'interior');
  // A vessel excludes other maps in both directions: the orphan in the town cannot board, and the
  // bilge, once aboard, can neither join the town nor is offered to it.
  same('a place on a map boards no vessel', placeIntoFrame(ORPHAN, 'f-skiff', 0, 0), null);
  same('one on none does', placeIntoFrame('Bilge', 'f-skiff', 0, 0)?.frameId, 'f-skiff');
  const ashore = [placeIntoFrame('Bilge', 'f-town', 0, 0), assignPlaceToFrame('Bilge', 'f-town')];
  same('and then joins no other map', [...ashore, isOffered('Bilge', 'f-town')], [null, false, false]);
  // checkVoyage expects no vessel at its start, so the skiff has to go.
  deleteFrame('f-skiff');
}

/** A map that turns out to be a ship takes its places along. */
export function checkVoyage(): void {
  // Gives one state for each vessel, hence an empty list while there is none.
  const stateAt = (seqIndex: number) => resolveVesselPositions(seqIndex).map(({ state }) => state);
  upsertFrame({ id: 'f-raft', name: 'Raft', frameKind: 'battlemap' });
  throws('an unknown kind', () => setFrameKind('f-raft', 'boat'), 'is not a kind of map frame');
  same('only a vessel has a position in the story', stateAt(1), []);
  setFrameKind('f-raft', 'vessel');
  same('a new vessel has no voyage', stateAt(1), ['no-waypoints']);

  plantPlace('Harbour', [43, 5]);
  for (const [seqIndex, placeId] of [
    [2, 'Nomad Camp'],
    [3, 'Harbour'],
  ] as const) {
    plantScene(seqIndex, []);
    upsertVesselWaypoint({ frameId: 'f-raft', eventId: `s${seqIndex}`, placeId });
  }
  same('it is where its last stop is', [1, 2, 3].flatMap(stateAt), [
    'before-first-waypoint',
    'no-globe-position',
    'positioned',
  ]);
  plantOn(null, 'Drifter Rock', 'feature');
  joinPlaceToFrame('Drifter Rock', 'f-raft', 1, 1);
  // The harbour was planted latitude first as 43, 5 and is read longitude first. The rock takes
  // the raft's position; its own 1, 1 on the raft adds no offset.
  same('what boards it is there too', lonLatOf('Drifter Rock'), [5, 43]);
}
