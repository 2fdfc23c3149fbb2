/*
 * Reads a series back after its ledger has been applied and turns every row and reference action
 * into checks, each a verdict with a sentence. It looks at the stored state and not at what the
 * writers reported, so a write that claimed success but did not hold shows up here. It must run
 * while the same series is still in force.
 */
import type { MeasuredPlace } from '../../../../../shared/audits/applyDrift';
import { listVesselWaypoints } from '../../../../db/queries/map/mapFrames';
import { listPlaces } from '../../../../db/queries/map/mapPlaces';
import { vesselFrameByName } from '../../../../services/map/movement/vesselProposal';
import { type Check, type ReadBack, readBackOf } from '../../../kit/realSeries';
import { checkRetyped, snapshotAll, standsProvisionallyAt } from '../placeSnapshots';
import {
  type CreateFromRef,
  type FirstStop,
  type LedgerRow,
  type LinkRef,
  refState,
  type SeriesLedger,
} from './ledger';

/**
 * One row can give several checks: those of its actions, and one more for the overlay, which no
 * kind of action is meant to leave behind.
 */
function checkRow({ before, actions }: LedgerRow, now: MeasuredPlace | undefined): Check[] {
  const { name } = before;
  const ofActions = actions.flatMap((action): Check[] => {
    if (action.kind === 'drop-overlay') {
      const isUnmoved = now?.lat === before.lat && now.lon === before.lon;
      // The old position is expected to stand only when dropping the overlay was the sole action.
      // After a move the same row has a new position, which the check of that move covers.
      return actions.length === 1 ? [[isUnmoved, `${name}: stored position unchanged`]] : [];
    }
    const where = `${name}: ${action.lat}, ${action.lon}`;
    if (action.kind === 'retype-on-france') return [checkRetyped(now, action, where)];
    return [[standsProvisionallyAt(now, action), `${where}, manual, provisional`]];
  });
  return [...ofActions, [!now?.overlay, `${name}: no overlay row`]];
}

function checkLink({ ref, placeName }: LinkRef): Check {
  const linkedTo = refState().linkedTo(ref);
  // Three failing answers are kept apart in the message: undefined is "unlisted", null is
  // "unlinked", and a name is the place it is linked to instead.
  const answer = linkedTo === undefined ? 'unlisted' : (linkedTo ?? 'unlinked');
  return [linkedTo === placeName, `"${ref.slice(0, 50)}…" linked to ${placeName} (the link list says: ${answer})`];
}

function checkCreated({ name, lat, lon }: CreateFromRef): Check {
  // Looked up by its exact name, since the ledger was written before the place had an id.
  const place = listPlaces().find((one) => one.name === name);
  return [
    place?.lat === lat && place.lon === lon && place.placeKind === 'exterior' && place.positionSource === 'manual',
    `${name}: exists, exterior, at ${lat}, ${lon}`,
  ];
}

function checkStop({ vessel, eventId, eventTitle, placeName }: FirstStop): Check {
  const frame = vesselFrameByName(vessel);
  // The second element is taken only to prove that there is no other stop. A missing vessel gives
  // an empty list and so fails the check.
  const [stop, another] = frame ? listVesselWaypoints(frame.id) : [];
  return [
    stop?.eventId === eventId && stop.placeName === placeName && !another,
    `${vessel}: one stop, "${eventTitle}" at ${placeName}`,
  ];
}

export function postCheck({ rows, refActions }: SeriesLedger): ReadBack {
  // One snapshot serves all the rows and the closing count of overlays, which is reported as
  // information and not as a check.
  const places = snapshotAll();
  const ofRefs = refActions.map((action) => {
    if (action.kind === 'link-ref') return checkLink(action);
    return action.kind === 'waypoint' ? checkStop(action) : checkCreated(action);
  });
  return readBackOf(
    [...rows.flatMap((row) => checkRow(row, places.get(row.before.id))), ...ofRefs],
    `overlay rows on live places: ${[...places.values()].filter(({ overlay }) => overlay).length}`,
  );
}
