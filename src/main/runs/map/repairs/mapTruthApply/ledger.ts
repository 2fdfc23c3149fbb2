/*
 * Defines the ledger that passes from measuring to applying, and tells how far a series has moved
 * away from it. A ledger keeps the measured state beside the actions, and seriesDrift compares
 * that state with the series in force. It also renders the ledger as Markdown for reading. The
 * ledger travels through a JSON file, so its parts have to be plain data.
 */
import {
  type LiveRefState,
  ledgerDrift,
  type MeasuredPlace,
  type RefAction,
  refDrift,
  rowDrift,
} from '../../../../../shared/audits/applyDrift';
import { norm } from '../../../../../shared/map/movement/presenceLadder';
import { listVesselWaypoints } from '../../../../db/queries/map/mapFrames';
import { listPlaceNames } from '../../../../db/queries/map/mapPlaces';
import { listEvents } from '../../../../db/queries/timeline/storyEvents';
import { vesselFrameByName } from '../../../../services/map/movement/vesselProposal';
import { listUnplacedRefs } from '../../../../services/map/places/locationLinks';
import { tableRow } from '../../../kit/realSeries';
import { type FranceAnchor, franceAnchor, type Position, pointText, snapshotAll } from '../placeSnapshots';

/**
 * Dropping an overlay is the one action without a position, so the others can be read for lat and
 * lon once it has been ruled out.
 */
export type PlaceAction =
  ({ kind: 'set-position' | 'retype-on-france' | 'adopt-overlay' } & Position) | { kind: 'drop-overlay' };

type OfKind<Kind> = Extract<RefAction, { kind: Kind }>;
export type LinkRef = OfKind<'link-ref'> & { unlinkFrom?: string };
export type CreateFromRef = OfKind<'create-from-ref'> & Position & { placeKind: string };
export type FirstStop = OfKind<'waypoint'>;

/**
 * The row keeps the place as it was before the actions. Drift is measured against it, and the
 * later check finds the place again by its id.
 */
export interface LedgerRow {
  before: MeasuredPlace;
  actions: PlaceAction[];
  ruling: string;
}

export interface SeriesLedger {
  series: string;
  rows: LedgerRow[];
  refActions: (LinkRef | CreateFromRef | FirstStop)[];
  /** Null where nothing depends on that map. */
  franceAnchorBefore: FranceAnchor | null;
}

export interface Ledger {
  measuredAt: string;
  series: SeriesLedger[];
}

/** What the actions on references depend on, as the series in force has it. */
export function refState(): LiveRefState {
  // Keys are normalised here and again on lookup. A missing key gives undefined, for a reference
  // not on the list, while a listed one without a link gives null; the callers tell the two apart.
  const links = new Map(listUnplacedRefs().map(({ ref, linkedTo }) => [norm(ref), linkedTo]));
  const [places, events] = [new Set(listPlaceNames().map(norm)), new Set(listEvents().map(({ id }) => id))];
  return {
    linkedTo: (ref) => links.get(norm(ref)),
    placeExists: (name) => places.has(norm(name)),
    eventExists: (id) => events.has(id),
    waypoints(vessel) {
      const frame = vesselFrameByName(vessel);
      // A missing vessel is passed on as it is, which keeps it apart from a vessel that has 0
      // stops.
      return frame && listVesselWaypoints(frame.id).length;
    },
  };
}

/**
 * An empty list means that the series still matches the ledger. A place that has gone reaches
 * rowDrift as undefined. The anchor is compared only where the ledger recorded one, and with an
 * empty list of rows, because the rows have already been compared one by one.
 */
export function seriesDrift({ series, rows, refActions, franceAnchorBefore }: SeriesLedger): string[] {
  const places = snapshotAll();
  return [
    ...rows.flatMap(({ before }) => rowDrift(before, places.get(before.id))),
    ...(franceAnchorBefore ? ledgerDrift({ franceAnchorBefore, rows: [] }, places, franceAnchor()) : []),
    ...refDrift(refActions, refState()),
  ].map((line) => `${series}: ${line}`);
}

/**
 * A move to Dieppe reads "set-position 49.923, 1.078"; a dropped overlay has no coordinates to
 * show.
 */
const actionText = (action: PlaceAction): string =>
  action.kind === 'drop-overlay' ? action.kind : `${action.kind} ${action.lat}, ${action.lon}`;

/**
 * Several actions are joined with arrows in the order in which they are applied. The overlay cell
 * stays empty when the place has none.
 */
const rowLine = ({ before, actions, ruling }: LedgerRow): string =>
  tableRow([
    ...[before.name, `${pointText(before)} (${before.positionSource})`],
    ...[before.overlayAt ? pointText(before.overlayAt) : '', actions.map(actionText).join(' → '), ruling],
  ]);

export const ledgerMarkdown = ({ measuredAt, series: ledgers }: Ledger): string =>
  [
    `# 68-04 ledger, measured ${measuredAt}`,
    '',
    ...ledgers.flatMap(({ series, rows, refActions }) => [
      ...[`## ${series}`, '', '| on screen | stored | overlay | does | ruling |', '|---|---|---|---|---|'],
      ...rows.map(rowLine),
      ...refActions.map((action) => `| — | | | ${JSON.stringify(action)} | § 3 |`),
      '',
    ]),
  ].join('\n');
