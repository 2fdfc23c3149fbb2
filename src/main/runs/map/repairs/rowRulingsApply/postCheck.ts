/*
 * Reads the repaired series back and turns the ledger's promises into checks, each a verdict with
 * its text. Checks over the whole series come first, then the rows by their actions, then the
 * vessel and those aboard it. It reads the database and not the writers' answers, so it has to run
 * after the ledger is applied. A separate measure lists where the globe and the France map
 * disagree, and can be taken before and after.
 */
import { type MeasuredPlace, outsideFrance } from '../../../../../shared/audits/applyDrift';
import { isIdentityAnchor } from '../../../../../shared/map/frames/frameAnchors';
import { greatCircleKm } from '../../../../../shared/timeline/travelRates';
import { listPlaceIdsInFrame, listPlacesInFrame } from '../../../../db/queries/map/mapFrames';
import { getMapLayout } from '../../../../db/queries/map/mapLayout';
import { vesselFrameByName } from '../../../../services/map/movement/vesselProposal';
import { type Check, type ReadBack, readBackOf, when } from '../../../kit/realSeries';
import { checkRetyped, franceAnchor, pointText, snapshotAll } from '../placeSnapshots';
import { FRANCE } from '../ruledNames';
import { does, type Ledger, type LedgerRow } from './ledger';

/** A place that is cleared and then retyped is judged by where it lands. */
const checkRow = (row: LedgerRow, now: MeasuredPlace | undefined): Check[] =>
  row.actions.flatMap((action): Check[] => {
    const { name } = row.before;
    if (action.kind === 'retype-on-france')
      return [checkRetyped(now, action, `${name}: at ${action.lat}, ${action.lon}`)];
    // Boarded rows are left to `checkAboard` and retyped ones to the check above, so a clear is
    // judged here only when nothing else settles where the place ends.
    if (action.kind !== 'clear' || does(row, 'board') || does(row, 'retype-on-france')) return [];
    // A vanished place fails too, as undefined is not null.
    return [[now?.lat === null && !now.overlay, `${name}: cleared, no overlay row`]];
  });

export function postCheck({ rows, vessel }: Ledger): ReadBack {
  const [places, anchor, frame] = [snapshotAll(), franceAnchor(), vesselFrameByName(vessel)];
  const outside = [...places.values()].filter(({ lat, lon }) => outsideFrance(lat, lon)).map(({ name }) => name);
  // Without a frame the boarded rows are not checked one by one; the missing frame itself is the
  // failure.
  const aboard = frame ? listPlaceIdsInFrame(frame.id) : [];
  const checkAboard = ({ before: { id, name } }: LedgerRow): Check => [
    aboard.includes(id) && places.get(id)?.lat === null,
    `${name}: aboard ${vessel}, no position (no stops)`,
  ];
  return readBackOf(
    [
      [
        outside.length === 0,
        `positioned rows outside France: ${outside.length}${outside.length > 0 ? ` (${outside.join('; ')})` : ''}`,
      ],
      [anchor !== null && isIdentityAnchor(anchor), 'France: the anchor is the identity'],
      ...rows.flatMap((row) => checkRow(row, places.get(row.before.id))),
      [frame !== null, `${vessel}: a vessel frame`],
      ...rows.filter((row) => frame && does(row, 'board')).map(checkAboard),
    ],
    ...when(frame, `aboard ${vessel}: ${aboard.length} places`),
    `overlay rows: ${Object.keys(getMapLayout()).length}`,
    `positioned rows: ${[...places.values()].filter(({ lat }) => lat !== null).length}`,
  );
}

/** The places that stand a kilometre or more apart on the globe and on the France map, the farthest first. */
export const franceDisagreements = (): string[] =>
  listPlacesInFrame(FRANCE)
    .flatMap(({ name, positionSource, lat, lon, frameX, frameY }) => {
      if (lat === null || lon === null || frameX === null || frameY === null) return [];
      // The map's x is taken as longitude and its y as latitude, so x 2.253, y 48.849 reads as
      // latitude 48.849, longitude 2.253.
      const onFrance = { lat: frameY, lon: frameX };
      const where = `${name} (${positionSource}): globe ${pointText({ lat, lon })} · France map ${pointText(onFrance)}`;
      // Stays unrounded for the filter and the sort: 0.6 km is left out, though it would print as
      // 1 km.
      return { km: greatCircleKm({ lat, lon }, onFrance), where };
    })
    .filter(({ km }) => km >= 1)
    .sort((one, other) => other.km - one.km)
    .map(({ km, where }) => `${Math.round(km)} km · ${where}`);
