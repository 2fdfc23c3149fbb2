/*
 * Carries out the actions of one series ledger on the series in force and reports what each did.
 * Actions on places come first, then those on references, one after another in the order of the
 * ledger. All of them share one Applied object: a step that worked adds to its lines, and one that
 * could not be done adds to its refusals, so a refusal does not stop the steps after it. An
 * exception is not caught here and ends the run of actions.
 */
import type { MeasuredPlace } from '../../../../../shared/audits/applyDrift';
import { upsertVesselWaypoint } from '../../../../db/queries/map/mapFrames';
import { removePlacePositions } from '../../../../db/queries/map/mapLayout';
import { listPlaces, setPlacePosition } from '../../../../db/queries/map/mapPlaces';
import { applyVesselPositions } from '../../../../services/map/movement/vesselMovement';
import { vesselFrameByName } from '../../../../services/map/movement/vesselProposal';
import { linkLocationRefs, unlinkLocationRef } from '../../../../services/map/places/locationLinks';
import { createPlaceFromRef } from '../../../../services/map/places/placeFromRef';
import { withGraph } from '../../../kit/graph';
import type { Applied } from '../../../kit/realSeries';
import { retypeOnFrance } from '../placeSnapshots';
import type { CreateFromRef, FirstStop, LinkRef, PlaceAction, SeriesLedger } from './ledger';

/** A ledger is a file, and may have been edited. */
const unknownAction = (name: string, { kind }: { kind: string }): string =>
  `${name}: ${kind} is not an action this runner writes`;

/**
 * The place is addressed by the id it was measured with; its name serves only the report.
 */
function applyToPlace(place: MeasuredPlace, action: PlaceAction, applied: Applied): void {
  const { id, name } = place;
  if (action.kind === 'retype-on-france') retypeOnFrance(place, action, applied);
  else if (action.kind === 'drop-overlay') {
    removePlacePositions([id]);
    applied.lines.push(`${name}: overlay row removed`);
  } else if (action.kind === 'set-position' || action.kind === 'adopt-overlay') {
    // Both kinds store the coordinates that the ledger carries. Adopting an overlay differs only
    // in that the overlay row goes afterwards, its position having been copied into the ledger
    // when it was measured.
    const { lat, lon } = action;
    if (setPlacePosition(id, lat, lon)) applied.lines.push(`${name}: at ${lat}, ${lon} (provisional)`);
    else applied.refusals.push(`${name}: setPlacePosition found no row`);
    if (action.kind === 'adopt-overlay') removePlacePositions([id]);
  } else applied.refusals.push(unknownAction(name, action));
}

function link({ ref, placeName, unlinkFrom }: LinkRef, { lines, refusals }: Applied): void {
  // The earlier link is withdrawn before the new one is made, and only where the ledger names a
  // place to withdraw it from.
  if (unlinkFrom) {
    unlinkLocationRef(ref, unlinkFrom);
    lines.push(`withdrew "${ref}" → ${unlinkFrom}`);
  }
  // One reference goes in, so a successful call has exactly one entry in linked. Otherwise the
  // reasons are joined, with "not linked" standing in when there are none.
  const { linked, refused, strandedCleared } = linkLocationRefs([ref], placeName);
  if (linked.length === 1) lines.push(`linked "${ref}" → ${placeName} (stranded rows cleared: ${strandedCleared})`);
  else refusals.push(`link "${ref}": ${refused.map(({ reason }) => reason).join('; ') || 'not linked'}`);
}

async function create({ ref, name, placeKind, lat, lon }: CreateFromRef, { lines, refusals }: Applied): Promise<void> {
  const { place, linked, reason } = await withGraph((graph) =>
    createPlaceFromRef(graph, { ref, name, placeKind, lat, lon }),
  );
  // A reason can come along with a place that was made, and is then added to the success line as a
  // note. Without a place the same reason becomes the refusal.
  const note = reason ? `; note: ${reason}` : '';
  if (place)
    lines.push(`created ${name} (${place.id}) at ${place.lat}, ${place.lon}; linked ${linked.length} ref(s)${note}`);
  else refusals.push(`create "${name}": ${reason}`);
}

/**
 * Both names are resolved to ids at the time of writing, so the place may be one that an earlier
 * action of this ledger created. The waypoint's id is built from the frame and the event, which
 * gives the same stop the same id on every run.
 */
function writeStop({ vessel, eventId, placeName }: FirstStop): ReturnType<typeof upsertVesselWaypoint> {
  const [frameId, placeId] = [vesselFrameByName(vessel)?.id, listPlaces().find(({ name }) => name === placeName)?.id];
  if (!frameId) return { ok: false, reason: 'no vessel' };
  if (!placeId) return { ok: false, reason: `no place ${placeName}` };
  return upsertVesselWaypoint({ id: `vessel-waypoint:68-04:${frameId}:${eventId}`, frameId, eventId, placeId });
}

function addStop(stop: FirstStop, { lines, refusals }: Applied): void {
  const written = writeStop(stop);
  if (written.ok) {
    // The vessel's positions are worked out only after its stop has been written, as they are
    // taken for the frame of that waypoint.
    const positions = JSON.stringify(applyVesselPositions(written.waypoint.frameId));
    lines.push(`${stop.vessel}: first stop at "${stop.eventTitle}" → ${stop.placeName}; ${positions}`);
  } else refusals.push(`stop for ${stop.vessel}: ${written.reason}`);
}

/** Writes a ledger into the series in force, through the application's own writers. */
export async function applySeries({ series, rows, refActions }: SeriesLedger): Promise<Applied> {
  const applied: Applied = { lines: [], refusals: [] };
  for (const { before, actions } of rows) for (const action of actions) applyToPlace(before, action, applied);
  // Each action is awaited before the next starts. A stop can name a place that a create action
  // just before it makes, as the ledger of the main series does.
  for (const action of refActions) {
    if (action.kind === 'link-ref') link(action, applied);
    else if (action.kind === 'create-from-ref') await create(action, applied);
    else if (action.kind === 'waypoint') addStop(action, applied);
    else applied.refusals.push(unknownAction(series, action));
  }
  return applied;
}
