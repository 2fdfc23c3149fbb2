/*
 * Checks movement from end to end by planting small worlds in an empty series and comparing what
 * is assembled with exact expectations. The stages of `checkOneWorld` share one series and run in
 * a fixed order, since later ones use earlier places, vessels and scenes. Names that are only
 * mentioned get a second series, because their scenes reuse ids. The counts that the first world
 * returns are handed to `loggedCheck`.
 */
import { isOnGlobe } from '../../../shared/map/movement/presenceLadder';
import {
  buildStoryClock,
  orderingConflicts,
  rateReadingPhrase,
  resolveGlide,
} from '../../../shared/timeline/glideParameter';
import type { MovementWaypoint } from '../../../shared/types/map/movement';
import { assignPlaceToFrame, upsertVesselWaypoint } from '../../db/queries/map/mapFrames';
import { getPlace } from '../../db/queries/map/mapPlaces';
import { listVariantLinks } from '../../db/queries/records/variants/entityVariants';
import { assembleMovement } from '../../services/map/movement/movementGraph';
import { joinPlaceToFrame } from '../../services/map/movement/vesselMovement';
import {
  linkLocationRef,
  listLocationLinkCandidates,
  unlinkLocationRef,
} from '../../services/map/places/locationLinks';
import { untilFirstFailure } from '../kit/firstFailure';
import { loggedCheck } from '../kit/loggedCheck';
import { withEmptySeries } from '../kit/series';
import { at, item, plantFrame, plantPlace, plantScene, who } from './movementFixtures';

const same = untilFirstFailure('MOVEMENT_SMOKE');

const movementOf = (name: string) => assembleMovement().movements.find(({ entityRef }) => entityRef === name);
const stopsOf = (name: string): MovementWaypoint[] => movementOf(name)?.waypoints ?? [];
/**
 * One line per stop, such as `1 CityA 10,10`, so that order, place and position are compared
 * together. A mover without a movement gives an empty list.
 */
const routeOf = (name: string): string[] =>
  stopsOf(name).map(({ seqIndex, placeName, lat, lon }) => `${seqIndex} ${placeName} ${lat},${lon}`);

/**
 * Scenes 3 and 4 are missing: Alice is not in the one, and the other names a place without a row.
 * It is compared again once a vessel exists.
 */
const ALICE_ROUTE = ['1 CityA 10,10', '2 CityB 20,20', '5 FogIsle null,null', '6 CityA 10,10'];

/** Answers the number of movements and that of the findings. */
function checkLadder(): number[] {
  plantPlace('CityA', [10, 10]);
  plantPlace('CityB', [20, 20]);
  plantPlace('FogIsle', [], 'feature', 'manual');
  // Planted first though last in the story, so the route proves sorting by seq index. Its two
  // settings make the ambiguous case, in which CityA is chosen.
  plantScene(6, [who('Alice'), at('CityB'), at('CityA')]);
  plantScene(1, [who('Alice'), at('CityA')]);
  plantScene(2, [who('Alice'), at('CityB')]);
  // Bob has no setting, so he gets a finding but no movement.
  plantScene(3, [who('Bob')]);
  plantScene(4, [who('Alice'), at('Atlantis')]);
  plantScene(5, [who('Alice'), at('FogIsle')]);

  const { movements, audit, seqRange } = assembleMovement();
  same('only Alice moves', movements.length, 1);
  same('her stops are in story order', routeOf('Alice'), ALICE_ROUTE);
  same('the audit has one finding of each kind', audit, {
    unlocatedPresence: [{ eventId: 's3', seqIndex: 3, entityKind: 'character', entityRef: 'Bob' }],
    ambiguousLocation: [{ eventId: 's6', chosen: 'CityA', candidates: ['CityA', 'CityB'] }],
    unresolvedPlaces: ['Atlantis'],
    unpositionedPlaces: ['FogIsle'],
    inheritedPositions: [],
  });
  same('the range is that of the stops', seqRange, { min: 1, max: 6 });
  // One movement and four findings: one each for Bob, scene 6, Atlantis and FogIsle, and none
  // inherited.
  return [movements.length, Object.values(audit).flat().length];
}

function checkLinkedName(): void {
  const candidates = listLocationLinkCandidates().map(({ ref, linkedTo, eventCount }) => [ref, linkedTo, eventCount]);
  same('only the name without a place is offered for linking', candidates, [['Atlantis', null, 1]]);
  // The first fails because no such place exists, the second because a name cannot be linked to
  // itself. The third creates the link on which the next checks rest.
  const accepted = ['Nowhere', 'Atlantis', 'CityA'].map((place) => linkLocationRef('Atlantis', place).ok);
  same('a name is linked only to another place that exists', accepted, [false, false, true]);
  same('the link is the author’s', listVariantLinks('location'), [
    { refA: 'Atlantis', refB: 'CityA', linkedBy: 'human' },
  ]);

  const { unresolvedPlaces, inheritedPositions } = assembleMovement().audit;
  same('a linked name is resolved', unresolvedPlaces, []);
  // Index 2 is scene 4, which now stands between scenes 2 and 5.
  same('its stop keeps its name and gains a position', routeOf('Alice')[2], '4 Atlantis 10,10');
  same('the borrowing is reported', inheritedPositions, [{ placeName: 'Atlantis', inheritedFrom: 'CityA' }]);
  // Later stages expect Alice's route without scene 4, so the link must go.
  unlinkLocationRef('Atlantis', 'CityA');
  same('unlinked, it is unresolved again', assembleMovement().audit.unresolvedPlaces, ['Atlantis']);
}

function checkUnplaced(): void {
  const { unplaced, placement } = assembleMovement();
  const rows = unplaced.map(({ seqIndex, entityRef, reason, settingRef }) => [seqIndex, entityRef, reason, settingRef]);
  same('whoever is not drawn is listed once, with the reason', rows, [
    [3, 'Bob', 'no-location', ''],
    [4, 'Alice', 'no-place-row', 'Atlantis'],
    [5, 'Alice', 'row-unpositioned', 'FogIsle'],
  ]);
  // FogIsle is a stop on the route but has no coordinates, so scene 5 is filtered out here and is
  // listed above with its reason.
  const drawn = stopsOf('Alice').filter(isOnGlobe);
  same('all other stops are drawn', drawn.map(({ seqIndex }) => seqIndex).join(), '1,2,6');
  // All six scenes have a mover, but only 1, 2 and 6 put one on the globe.
  same('drawn scenes are counted', placement, { scenesWithMovers: 6, scenesPlaced: 3 });
}

/** Answers the number of the passenger's stops. */
function checkVessel(): number {
  // The cabin's own position differs from both vessel waypoints, so the expected route can come
  // only from the vessel.
  plantPlace('Cabin 7', [99, 99], 'interior', 'manual');
  plantPlace('Open Sea', [30, -40], 'other');
  plantPlace('Port', [40, -70]);
  plantFrame('Steamer', 'vessel');
  assignPlaceToFrame('Cabin 7', 'Steamer', 0, 0);
  for (const seqIndex of [10, 20]) plantScene(seqIndex, [who('Cara'), at('Cabin 7')]);
  // The waypoints hang on the events of scenes 10 and 20, which must therefore be planted first.
  upsertVesselWaypoint({ frameId: 'Steamer', eventId: 's10', placeId: 'Open Sea' });
  upsertVesselWaypoint({ frameId: 'Steamer', eventId: 's20', placeId: 'Port' });

  same('a cabin is where its vessel is', routeOf('Cara'), ['10 Cabin 7 30,-40', '20 Cabin 7 40,-70']);
  const placeIds = stopsOf('Cara').map(({ placeId }) => placeId);
  same('and stays the place of the stop', placeIds, ['Cabin 7', 'Cabin 7']);
  same('a vessel moves nobody ashore', routeOf('Alice'), ALICE_ROUTE);
  return placeIds.length;
}

function checkJoining(): void {
  const standingOf = (placeId: string) => {
    const { lat, lon, frameId, framePositionSource, uncertain } = getPlace(placeId) ?? {};
    return [lat, lon, frameId, framePositionSource, uncertain];
  };
  // Far from the ship, so the check can tell that joining replaces the position with that of Port,
  // the vessel's last waypoint.
  plantPlace('Sun Deck', [-70, 170], 'interior', 'manual');
  same('a place joins a vessel', joinPlaceToFrame('Sun Deck', 'Steamer', 5, 5).ok, true);
  same('and takes its last known position', standingOf('Sun Deck'), [40, -70, 'Steamer', 'manual', true]);

  plantFrame('Shire', 'region');
  plantPlace('Beacon', [51, -1], 'landmark');
  same('a place joins a region', joinPlaceToFrame('Beacon', 'Shire', 3, 3).ok, true);
  // Beacon already belongs to the region, so the vessel must refuse it and leave its frame and
  // position as they were.
  const { ok, reason } = joinPlaceToFrame('Beacon', 'Steamer', 9, 9);
  same('but then no vessel', [ok, reason?.includes('belongs to that ship alone')], [false, true]);
  same('it keeps its map and its position', standingOf('Beacon'), [51, -1, 'Shire', 'manual', true]);
  same('the cabin keeps its kind', getPlace('Cabin 7')?.placeKind, 'interior');

  plantPlace('Cargo Hold', [88, 88], 'other', 'manual');
  assignPlaceToFrame('Cargo Hold', 'Steamer', 1, 1);
  // Its own id keeps scene `s20` and Cara's place in it intact. The vessel's waypoint belongs to
  // `s20`, so Dara's position at Port shows that the shared seq index is enough.
  plantScene(20, [who('Dara'), at('Cargo Hold')], { id: 'below deck' });
  same('what is aboard sails, whatever its kind', routeOf('Dara'), ['20 Cargo Hold 40,-70']);
}

/** Answers the number of the item's stops. */
function checkItem(): number {
  plantScene(30, [item('Amulet'), at('CityA')]);
  plantScene(40, [item('Amulet'), at('Port')]);
  same('an item travels', routeOf('Amulet'), ['30 CityA 10,10', '40 Port 40,-70']);
  // Bob is absent because he has no stop. The item comes last, although its name sorts before
  // Cara's.
  const movers = assembleMovement().movements.map(({ entityKind, entityRef }) => `${entityKind} ${entityRef}`);
  same('after the characters', movers, ['character Alice', 'character Cara', 'character Dara', 'item Amulet']);
  return stopsOf('Amulet').length;
}

/**
 * Date and kind go together: without a date both are null.
 */
const dated = (timeAnchor: string | null) => ({
  timeAnchor,
  anchorKind: timeAnchor ? ('absolute_date' as const) : null,
});
/**
 * Has the shape that the clock takes, with the event id that `plantScene` gives to the same seq
 * index.
 */
const point = (seqIndex: number, date: string | null) => ({
  eventId: `s${seqIndex}`,
  seqIndex,
  authored: false,
  ...dated(date),
});
/**
 * Both ends are included: 100 to 200 by 5 gives 21 values. The end is reached only if the span is
 * a multiple of the step.
 */
const steps = (from: number, to: number, step: number): number[] =>
  Array.from({ length: (to - from) / step + 1 }, (_, taken) => from + taken * step);

function checkClock(): void {
  const [start, between, end] = [point(100, '1872-10-02'), point(110, null), point(200, '1872-11-01')];
  for (const { seqIndex, timeAnchor } of [start, between, end]) {
    // Eve has no role at all and must still count as present, or there would be no stops to
    // compare.
    plantScene(seqIndex, [who('Eve', null), at(timeAnchor ? 'CityA' : 'CityB')], dated(timeAnchor));
  }
  const points = stopsOf('Eve').map(({ eventId, seqIndex, timeAnchor, anchorKind }) => ({
    eventId,
    seqIndex,
    timeAnchor,
    anchorKind,
    authored: false,
  }));
  same('a stop has the date of its event', points, [start, between, end]);
  const clock = buildStoryClock(points);
  // The arrival at 110 is undated. It lies between the dated stops at 100 and 200, and the clock
  // is expected to find story time for it all the same.
  same('dated stops glide by story time', resolveGlide(clock, start, between, 105).basis, 'story-time');
  for (const seqIndex of steps(100, 200, 5)) {
    const { readingClass } = resolveGlide(clock, start, end, seqIndex);
    const isRead = readingClass === 'assumption' || readingClass === 'claim';
    // At each fifth index, both ends included, the reading must be an assumption or a claim and
    // must have a phrase to show.
    same(`the glide at ${seqIndex} says how it is known`, isRead && rateReadingPhrase([readingClass]) !== null, true);
  }

  const inverted = [point(10, '1872-12-21'), point(20, '1872-10-30')] as const;
  same('dates that run backwards conflict', orderingConflicts([...inverted]).length, 1);
  // The later scene has the earlier date, so the clock cannot order them. Index 15 lies halfway
  // from 10 to 20, hence 0.5.
  const { basis, t } = resolveGlide(buildStoryClock([...inverted]), ...inverted, 15);
  same('and glide by scene order', [basis, t], ['scene-order', 0.5]);

  const undated = [point(10, null), point(20, null)] as const;
  // Without any date there is neither a reading class nor a phrase, at the ends as well as between
  // them.
  for (const seqIndex of steps(10, 20, 1)) {
    const { readingClass } = resolveGlide(buildStoryClock([...undated]), ...undated, seqIndex);
    same('an undated glide claims nothing', [readingClass, rateReadingPhrase([readingClass])], [null, null]);
  }
}

function checkNamedOnly(): void {
  plantPlace('Gangway', [40.7, -74], 'landmark');
  plantPlace('Castle', [49.4, 0.8], 'landmark');
  plantScene(10, [who('Fay'), at('Gangway')]);
  // Fay is in the cast of this scene as mentioned, so her route must pass from 10 to 30, while
  // Gil, present in the same scene, gets his stop.
  plantScene(20, [who('Fay', 'mentioned'), who('Gil'), at('Castle')]);
  plantScene(30, [who('Fay'), at('Castle')]);
  same('who is only named is not there', routeOf('Fay'), ['10 Gangway 40.7,-74', '30 Castle 49.4,0.8']);
  same('who names her is', routeOf('Gil'), ['20 Castle 49.4,0.8']);
}

/** Each stage goes on with what those before it have left. Answers what the last line counts. */
function checkOneWorld(): number[] {
  // The vessel stage plants Steamer and Port, which joining and the item's route need. The
  // unplaced stage counts scenes and so must run before more are planted.
  const ladderCounts = checkLadder();
  checkLinkedName();
  checkUnplaced();
  const passengerStops = checkVessel();
  checkJoining();
  const itemStops = checkItem();
  checkClock();
  // With all checks passed these are 1 movement, 4 findings, 2 passenger stops and 2 item stops.
  return [...ladderCounts, passengerStops, itemStops];
}

export const runMovementSmoke = (): Promise<0 | 1> =>
  loggedCheck('MOVEMENT_SMOKE', 'MovementSmoke', async () => {
    // The counts are kept until the second world has passed too, so a failure there still fails
    // the run.
    const counts = await withEmptySeries(checkOneWorld);
    await withEmptySeries(checkNamedOnly);
    return counts;
  });
