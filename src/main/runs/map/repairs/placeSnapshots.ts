import type { MeasuredPlace } from '../../../../shared/audits/applyDrift';
import { getFrame, getPlaceOnFrame } from '../../../db/queries/map/mapFrames';
import { getMapLayout } from '../../../db/queries/map/mapLayout';
import { listPlaces } from '../../../db/queries/map/mapPlaces';
import { movePlaceInFrame } from '../../../services/map/frames/placeOnFrame';
import type { Applied, Check } from '../../kit/realSeries';
import { FRANCE } from './ruledNames';

/** What both repairs of the maps measure, write and read back alike, in the series in force. */

export type Snapshots = Map<string, MeasuredPlace>;
export type Position = { lat: number; lon: number };

/** By id, in the order of the names. An overlay is a point on the globe that was drawn apart from the stored one. */
export function snapshotAll(): Snapshots {
  const overlays = new Map(Object.entries(getMapLayout()));
  return new Map(
    listPlaces().map(({ id, name, lat, lon, positionSource, uncertain, frames }) => {
      const overlay = { overlay: overlays.has(id), overlayAt: overlays.get(id) ?? null };
      const frameIds = frames.map(({ frameId }) => frameId).sort();
      return [id, { id, name, lat, lon, positionSource, uncertain, ...overlay, frameIds }];
    }),
  );
}

/** A look-up by the exact name, which fails where the series, called `holder` in the message, has no such place. */
export function rowsByName(places: Snapshots, holder: string): (name: string) => MeasuredPlace {
  const byName = new Map([...places.values()].map((place) => [place.name, place]));
  return (name) => {
    const place = byName.get(name);
    if (!place) throw new Error(`the ledger names "${name}" and ${holder} has no such place`);
    return place;
  };
}

export function franceAnchor() {
  const frame = getFrame(FRANCE);
  if (!frame) return null;
  const { id, anchorTx, anchorTy, anchorScale, anchorRotationDeg } = frame;
  return { id, anchorTx, anchorTy, anchorScale, anchorRotationDeg };
}
export type FranceAnchor = NonNullable<ReturnType<typeof franceAnchor>>;

/** At the identity anchor, the position on the globe follows. */
export function retypeOnFrance({ id, name }: MeasuredPlace, { lat, lon }: Position, applied: Applied): void {
  if (movePlaceInFrame(id, lon, lat, null, FRANCE))
    applied.lines.push(`${name}: dropped on the France map at ${lat}, ${lon}`);
  else applied.refusals.push(`${name}: the France-map move was refused`);
}

export const standsProvisionallyAt = (place: MeasuredPlace | undefined, { lat, lon }: Position): boolean =>
  place?.lat === lat && place.lon === lon && place.positionSource === 'manual' && place.uncertain;

/** `where` is the beginning of the check's text. */
export function checkRetyped(place: MeasuredPlace | undefined, at: Position, where: string): Check {
  const onFrance = place && getPlaceOnFrame(place.id, FRANCE);
  return [
    standsProvisionallyAt(place, at) && onFrance?.frameX === at.lon && onFrance.frameY === at.lat,
    `${where} on the globe AND the France map, provisional`,
  ];
}

export const pointText = ({ lat, lon }: Pick<MeasuredPlace, 'lat' | 'lon'>): string =>
  lat === null || lon === null ? '—' : `${lat.toFixed(3)}, ${lon.toFixed(3)}`;
