/**
 * A repair of map data measures first, and applies once the author has approved its ledger. She may have edited the
 * series in between: these list what has moved, a sentence each, and a repair that hears of any writes nothing.
 */

interface Point {
  lat: number;
  lon: number;
}

/** The names of its fields are keys of the ledger's file. */
export interface MeasuredPlace {
  id: string;
  name: string;
  lat: number | null;
  lon: number | null;
  positionSource: string;
  uncertain: boolean;
  overlay: boolean;
  /** Left out, the point wasn't measured and isn't compared. */
  overlayAt?: Point | null;
  /** Sorted. */
  frameIds: string[];
}

export type RefAction =
  | { kind: 'link-ref'; ref: string; placeName: string; linkedToBefore: string | null }
  | { kind: 'create-from-ref'; ref: string; name: string }
  | {
      kind: 'waypoint';
      vessel: string;
      eventId: string;
      eventTitle: string;
      placeName: string;
      waypointsBefore: number;
    };

export interface LiveRefState {
  /** The name of its place; null for a reference that is listed and unlinked, undefined for one that isn't listed. */
  linkedTo(ref: string): string | null | undefined;
  placeExists(name: string): boolean;
  eventExists(id: string): boolean;
  /** Null when there is no such vessel. */
  waypoints(vessel: string): number | null;
}

const ANCHOR_NUMBERS = ['anchorTx', 'anchorTy', 'anchorScale', 'anchorRotationDeg'] as const;
type MapAnchor = Record<(typeof ANCHOR_NUMBERS)[number], number | null>;

export interface PlaceLedger {
  franceAnchorBefore: MapAnchor & { id: string };
  rows: { before: MeasuredPlace }[];
}

const FRANCE_BOX = { south: 41, north: 51.5, west: -5.5, east: 10 };

export const outsideFrance = (lat: number | null, lon: number | null): boolean =>
  lat !== null &&
  lon !== null &&
  (lat < FRANCE_BOX.south || lat > FRANCE_BOX.north || lon < FRANCE_BOX.west || lon > FRANCE_BOX.east);

/** A number is written so that it reads back the same: two that differ never look alike. */
const coordinates = ({ lat, lon }: Pick<MeasuredPlace, 'lat' | 'lon'>): string => `${lat ?? null}, ${lon ?? null}`;

export function rowDrift(placeBefore: MeasuredPlace, live?: MeasuredPlace | null): string[] {
  if (!live) return [`${placeBefore.name}: the row is gone`];
  const change = (what: string, textOf: (row: MeasuredPlace) => unknown): string[] =>
    textOf(placeBefore) === textOf(live) ? [] : [`${what} ${textOf(placeBefore)} → ${textOf(live)}`];
  return [
    ...(placeBefore.name === live.name ? [] : [`renamed to ${live.name}`]),
    ...change('position', coordinates),
    ...change('source', (row) => row.positionSource),
    ...change('provisional', (row) => row.uncertain),
    ...change('overlay row', (row) => row.overlay),
    ...(placeBefore.overlayAt === undefined
      ? []
      : change('overlay point', ({ overlayAt }) => (overlayAt ? coordinates(overlayAt) : 'none'))),
    ...change('maps', (row) => `[${row.frameIds.join(', ')}]`),
  ].map((sentence) => `${placeBefore.name}: ${sentence}`);
}

const unlisted = (ref: string): string => `ref "${ref}": no longer on the link list`;

function* actionDrift(action: RefAction, live: LiveRefState, created: ReadonlySet<string>): Generator<string> {
  if (action.kind === 'link-ref') {
    const [link, oldLink] = [live.linkedTo(action.ref), action.linkedToBefore ?? null];
    if (link === undefined) yield unlisted(action.ref);
    else if (link !== oldLink) yield `ref "${action.ref}": linked to ${link ?? 'nothing'}, was ${oldLink ?? 'nothing'}`;
    if (!live.placeExists(action.placeName)) yield `link target "${action.placeName}": no such place`;
  } else if (action.kind === 'create-from-ref') {
    if (live.placeExists(action.name)) yield `create "${action.name}": a place with that name already exists`;
    if (live.linkedTo(action.ref) === undefined) yield unlisted(action.ref);
  } else if (action.kind === 'waypoint') {
    const { vessel, placeName, waypointsBefore } = action;
    const stops = live.waypoints(vessel);
    if (stops === null) yield `vessel "${vessel}": gone`;
    else if (stops !== waypointsBefore) yield `vessel "${vessel}": ${stops} stops, was ${waypointsBefore}`;
    if (!live.eventExists(action.eventId)) yield `scene "${action.eventTitle}": gone`;
    if (!created.has(placeName) && !live.placeExists(placeName)) yield `stop "${placeName}": no such place`;
  }
}

/** Actions of other kinds, which a ledger may hold too, are passed over. */
export function refDrift(actions: readonly RefAction[], live: LiveRefState): string[] {
  const created = new Set(actions.flatMap((action) => (action.kind === 'create-from-ref' ? action.name : [])));
  return actions.flatMap((action) => [...actionDrift(action, live, created)]);
}

function anchorDrift(anchorBefore: PlaceLedger['franceAnchorBefore'], live?: MapAnchor | null): string[] {
  if (!live) return [`the France map (${anchorBefore.id}) is gone`];
  const hasMoved = ANCHOR_NUMBERS.some((number) => anchorBefore[number] !== live[number]);
  return hasMoved ? ['the France map: its anchor has changed since the ledger was measured'] : [];
}

export const ledgerDrift = (
  { franceAnchorBefore, rows }: PlaceLedger,
  live: ReadonlyMap<string, MeasuredPlace>,
  liveAnchor?: MapAnchor | null,
): string[] => [
  ...anchorDrift(franceAnchorBefore, liveAnchor),
  ...rows.flatMap(({ before }) => rowDrift(before, live.get(before.id))),
];
