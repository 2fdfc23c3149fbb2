import { arcScaleOf } from '../../audits/legJudgement';
import { greatCircleKm } from '../../timeline/travelRates';
import type { FrameKind, MapPlace } from '../../types/map/map';
import { isPositioned } from './placePositions';

/** Where a place lies, as the author reads and types it. */

type Position = { lat: number; lon: number };
type MaybePositioned = Pick<MapPlace, 'lat' | 'lon'>;

const degreesText = (degrees: number, positive: string, negative: string): string =>
  `${Math.abs(degrees).toFixed(2)}° ${degrees < 0 ? negative : positive}`;

export const positionText = ({ lat, lon }: Position): string =>
  `${degreesText(lat, 'N', 'S')}, ${degreesText(lon, 'E', 'W')}`;

/** How far apart two places are; null unless both are on the globe. In degrees: the world need not be the Earth. */
export const arcText = (place: MaybePositioned, otherPlace: MaybePositioned): string | null =>
  isPositioned(place) && isPositioned(otherPlace)
    ? `${arcScaleOf(greatCircleKm(place, otherPlace)).arcDeg.toFixed(1)}° of arc`
    : null;

const FRAME_PREPOSITION: Record<FrameKind, string> = {
  region: 'in',
  town: 'in',
  battlemap: 'on',
  vessel: 'aboard',
  group: 'with',
  wardrobe: 'in',
};

export function detailFor(
  place: Pick<MapPlace, 'placeKind' | 'lat' | 'lon' | 'uncertain'>,
  memberships: readonly { name: string; kind: FrameKind }[],
): string {
  const parts = [place.placeKind, ...memberships.map(({ name, kind }) => `${FRAME_PREPOSITION[kind]} ${name}`)];
  if (!isPositioned(place)) parts.push('no coordinate yet — nothing to centre on');
  else if (place.uncertain) parts.push('approximate placement');
  return parts.join(' · ');
}

const numberIn = (text: string): number => (text.trim() === '' ? Number.NaN : Number(text));

export function readCoordinates(latitude: string, longitude: string): Position | { refusal: string } {
  const [lat, lon] = [numberIn(latitude), numberIn(longitude)];
  if (!Number.isFinite(lat) || !Number.isFinite(lon)) {
    return { refusal: 'Enter both a latitude and a longitude as numbers.' };
  }
  if (Math.abs(lat) > 90) return { refusal: `Latitude must be between −90 and 90 (got ${lat}). North is positive.` };
  if (Math.abs(lon) > 180) return { refusal: `Longitude must be between −180 and 180 (got ${lon}). East is positive.` };
  return { lat, lon };
}
