/*
 * Turns the rulings on places into ledgers by measuring the series in force, without writing to
 * it. Each measure looks its places up by name, records them as they are now and pairs them with
 * the actions that the ruling asks for. It throws as soon as the series does not fit the ruling,
 * for instance when an overlay is missing or a sentence matches twice, so no ledger comes out of a
 * doubtful match. MEASURES ties each measure to its series and its step.
 */
import type { MeasuredPlace } from '../../../../../shared/audits/applyDrift';
import { isIdentityAnchor } from '../../../../../shared/map/frames/frameAnchors';
import { norm } from '../../../../../shared/map/movement/presenceLadder';
import { listEvents } from '../../../../db/queries/timeline/storyEvents';
import { listUnplacedRefs } from '../../../../services/map/places/locationLinks';
import { AUTHORS_SERIES } from '../../../kit/realSeries';
import { franceAnchor, type Position, rowsByName, snapshotAll } from '../placeSnapshots';
import { DIEPPE_CASTLE, FRANCE, GANGWAY_SCENE, ON_THE_SEINE, SEINE_CASTLE, VESSEL } from '../ruledNames';
import { type FirstStop, type LedgerRow, type LinkRef, type PlaceAction, refState, type SeriesLedger } from './ledger';

/** Where the author has ruled that her places stand, and how each ruling is measured on the series in force. */

type Target = Position & { reason: string };

const SEINE: Target = { ...ON_THE_SEINE, reason: 'the castle on the Seine, by Jumièges' };
const DIEPPE: Target = { lat: 49.923, lon: 1.078, reason: 'Dieppe, the nearest place the story names for that castle' };
const PRISON: Target = { lat: 48.834, lon: 2.341, reason: 'Prison de la Santé, Paris' };
const BOULEVARD: Target = { lat: 48.877, lon: 2.264, reason: 'boulevard Maillot, Neuilly' };
const AVENUE: Target = { lat: 48.876, lon: 2.299, reason: 'the lower avenue Hoche, by the Parc Monceau' };
/**
 * Spread into the action that creates the place, and its name is used again for the vessel's first
 * stop, so the two cannot disagree.
 */
const PIER = { name: 'New York (the pier)', placeKind: 'exterior', lat: 40.73, lon: -74.013 };

type Move = [code: string, name: string, target: Target];

const MOVE = '§ 1b move';
const FIRST_MOVES: Move[] = [
  [MOVE, 'The guard room', DIEPPE],
  [MOVE, 'The castle library', DIEPPE],
  [MOVE, 'The chapel', DIEPPE],
  [MOVE, SEINE_CASTLE, SEINE],
  [MOVE, 'The great gallery', SEINE],
  [MOVE, 'The postern', SEINE],
  [MOVE, 'The prison cell', PRISON],
  [`${MOVE} / R2`, DIEPPE_CASTLE, DIEPPE],
];
const KEPT = [
  'Arched bridge connecting it to the shore',
  'Admirable collection of furniture, pictures, wood carvings and faience',
];
const LATER_MOVES: Move[] = [
  ['R1', '102 Boulevard Maillot', BOULEVARD],
  ['R2', 'The castle tower', DIEPPE],
  ['R6', 'The house in the avenue', AVENUE],
  ['R7', 'Adjacent tobacco-shop on the street corner', AVENUE],
];

/** The names that the rulings need in the three series; references by their first words. */
export const RULED = {
  moved: [...FIRST_MOVES, ...LATER_MOVES].map(([, name]) => name),
  kept: KEPT,
  paths: [
    'a narrow path across the fields between two steep banks',
    'a narrow path between two steep banks (a ravine), in the fields near the castle',
  ],
  dock: 'The gangway and deck of the steamer, at the American dock',
  cellars: 'Immense cellars (formerly used for munitions and provisions)',
  keptInSecond: ['Yokohama', 'Chicago railway station', 'Allahabad'],
  adoptedInThird: 'The lighthouse',
};

const DROP_OVERLAY: PlaceAction = { kind: 'drop-overlay' };
/**
 * The snapshot is taken when the finder is made, not at each lookup, so all the places found
 * through one finder come from the same moment.
 */
const placeFinder = () => rowsByName(snapshotAll(), 'this series');

/**
 * A place that is on the France map has to be retyped there, any other gets only its position. For
 * a target of 49.923, 1.078 the result is retype-on-france or set-position with those same
 * numbers.
 */
const placeAt = ({ frameIds }: MeasuredPlace, { lat, lon }: Position): PlaceAction => ({
  kind: frameIds.includes(FRANCE) ? 'retype-on-france' : 'set-position',
  lat,
  lon,
});

function keepStored(before: MeasuredPlace): LedgerRow {
  // The ruling consists of removing the overlay, so without one there is nothing to do and its
  // premise no longer holds.
  if (!before.overlay) throw new Error(`"${before.name}" was ruled "keep stored" for its overlay row, and it has none`);
  return { before, actions: [DROP_OVERLAY], ruling: '§ 1b keep stored (the overlay row goes)' };
}

/**
 * Exactly one reference may begin with these words, after both sides are normalised. The count in
 * the message adds the first match to the rest: three matches give 2 + 1, none gives 0 + 0.
 */
function refStarting(prefix: string) {
  const [only, ...others] = listUnplacedRefs().filter(({ ref }) => norm(ref).startsWith(norm(prefix)));
  if (only && others.length === 0) return only;
  throw new Error(`"${prefix}…" matches ${others.length + (only ? 1 : 0)} refs on the link list, not 1`);
}

function linkToCastle(prefix: string): LinkRef {
  const { ref, linkedTo } = refStarting(prefix);
  // A null link adds no unlinkFrom, because spreading false adds nothing. An existing link is
  // recorded twice: as the state to compare for drift, and as the link to withdraw.
  const earlier = { linkedToBefore: linkedTo, ...(linkedTo !== null && { unlinkFrom: linkedTo }) };
  return { kind: 'link-ref', ref, placeName: DIEPPE_CASTLE, ...earlier };
}

/**
 * The scene is found by its title, which must be unique, but the action keeps its id. The place it
 * names need not exist yet, as the ledger creates it one action earlier.
 */
function stopAtPier(series: string): FirstStop {
  const scenes = listEvents().filter(({ title }) => title === GANGWAY_SCENE);
  const [scene] = scenes;
  if (!scene || scenes.length > 1) throw new Error(`"${GANGWAY_SCENE}" matches ${scenes.length} scenes, not 1`);
  // A count of 0 is a valid answer and must pass; only null means that there is no such vessel.
  const waypointsBefore = refState().waypoints(VESSEL);
  if (waypointsBefore === null) throw new Error(`${series} has no vessel called ${VESSEL}`);
  const at = { eventId: scene.id, eventTitle: scene.title, placeName: PIER.name };
  return { kind: 'waypoint', vessel: VESSEL, ...at, waypointsBefore };
}

function measureMainSeriesRulings(series: string): SeriesLedger {
  const [placeCalled, franceAnchorBefore] = [placeFinder(), franceAnchor()];
  // Moves on the France map depend on its anchor, so nothing is measured while that is missing or
  // not on the identity.
  if (!franceAnchorBefore || !isIdentityAnchor(franceAnchorBefore)) {
    throw new Error(`${series}'s France map is missing or not on the identity`);
  }
  function move([code, name, target]: Move): LedgerRow {
    const before = placeCalled(name);
    // The position is written first and the overlay dropped second, and only where one was
    // measured. A move without an overlay therefore has a single action.
    const actions = [placeAt(before, target), ...(before.overlay ? [DROP_OVERLAY] : [])];
    return { before, actions, ruling: `${code}: ${target.reason}` };
  }
  return {
    series,
    rows: [...FIRST_MOVES.map(move), ...KEPT.map(placeCalled).map(keepStored), ...LATER_MOVES.map(move)],
    refActions: [
      ...RULED.paths.map(linkToCastle),
      { kind: 'create-from-ref', ref: refStarting(RULED.dock).ref, ...PIER },
      stopAtPier(series),
    ],
    franceAnchorBefore,
  };
}

/**
 * The null anchor makes seriesDrift leave the France map out of its comparison.
 */
const ofRows = (series: string, rows: LedgerRow[]): SeriesLedger => ({
  series,
  rows,
  refActions: [],
  franceAnchorBefore: null,
});

/**
 * Returns the drawn position beside the place, so that the caller has it without a further test
 * for null.
 */
function overlaidPlace(series: string, name: string) {
  const before = placeFinder()(name);
  if (!before.overlayAt) throw new Error(`${series}: "${name}" has no overlay row`);
  return { before, drawn: before.overlayAt };
}

const measureDropOverlays = (series: string): SeriesLedger =>
  ofRows(
    series,
    RULED.keptInSecond.map((name) => keepStored(overlaidPlace(series, name).before)),
  );

function measureAdoptOverlay(series: string): SeriesLedger {
  // The drawn position is copied into the action, so it outlives the overlay row that the same
  // action removes.
  const { before, drawn } = overlaidPlace(series, RULED.adoptedInThird);
  return ofRows(series, [{ before, actions: [{ kind: 'adopt-overlay', ...drawn }], ruling: '§ 1b adopt drawn' }]);
}

function measureCellars(series: string): SeriesLedger {
  const before = placeFinder()(RULED.cellars);
  const row = { before, actions: [placeAt(before, SEINE)], ruling: `REMEASURE § 6 ④ (b): ${SEINE.reason}` };
  // Unlike the other small ledgers this one records the anchor, since placeAt may choose to retype
  // on the France map.
  return { ...ofRows(series, [row]), franceAnchorBefore: franceAnchor() };
}

/**
 * The order counts: series are measured and later written in this order, and the dry run takes the
 * first entry of 'rows' as the main series when it prints the legs.
 */
export const MEASURES = {
  rows: [
    { slug: AUTHORS_SERIES.main, measure: measureMainSeriesRulings },
    { slug: AUTHORS_SERIES.second, measure: measureDropOverlays },
    { slug: AUTHORS_SERIES.third, measure: measureAdoptOverlay },
  ],
  cellars: [{ slug: AUTHORS_SERIES.main, measure: measureCellars }],
};
