import type { VesselWaypoint } from '../../types/map/map';
import type { ReadingClass } from '../../types/timeline/storyClock';
import type { LegReading, ReadingSlot, StatedRate, VoyageLeg } from '../../types/timeline/voyage';
import { readingWordOf } from '../glideParameter';
import { HOUR_MS, parseAnchor } from '../timeAnchors';
import {
  defaultRateFor,
  greatCircleKm,
  isMeasurableLeg,
  MIN_LEG_KM,
  RATE_KMH,
  rateToKmh,
  solveTriangle,
} from '../travelRates';

export const inKnots = (kmh: number): string => `${(kmh / RATE_KMH.knots.kmh).toFixed(1)} knots`;

const wholeKm = (distanceKm: number): string => `${Math.round(distanceKm).toLocaleString()} km`;

const absent = (reason: string): ReadingSlot => ({ present: false, absent: { reason } });

const present = (kmh: number, readingClass: ReadingClass, detail: string): ReadingSlot => ({
  present: true,
  reading: { kmh, readingClass, label: readingWordOf(readingClass), detail },
});

export const legsFromWaypoints = (
  frame: { id: string; name: string },
  waypoints: readonly VesselWaypoint[],
  anchorOf: (eventId: string) => string | null | undefined,
  guessed: ReadonlySet<string> = new Set(),
): VoyageLeg[] =>
  waypoints.flatMap((to, at) => {
    const from = waypoints[at - 1];
    if (!from) return [];
    return {
      frameId: frame.id,
      frameName: frame.name,
      fromWaypointId: from.id,
      toWaypointId: to.id,
      fromEventId: from.eventId,
      toEventId: to.eventId,
      fromSeqIndex: from.seqIndex,
      toSeqIndex: to.seqIndex,
      fromPlaceName: from.placeName,
      toPlaceName: to.placeName,
      fromLat: from.lat,
      fromLon: from.lon,
      toLat: to.lat,
      toLon: to.lon,
      isGuess: guessed.has(from.placeId) || guessed.has(to.placeId),
      fromAnchor: anchorOf(from.eventId) ?? null,
      toAnchor: anchorOf(to.eventId) ?? null,
    };
  });

/** The slowest rate that the scenes of a leg state. */
export function pickStatedRate(rates: readonly StatedRate[], fromSeq: number, toSeq: number): StatedRate | null {
  const kmhOf = ({ magnitude, unit }: StatedRate) => rateToKmh(magnitude, unit) ?? Number.MAX_VALUE;
  const [slowest = null] = rates
    .filter(({ seqIndex }) => seqIndex >= Math.min(fromSeq, toSeq) && seqIndex <= Math.max(fromSeq, toSeq))
    .sort((one, other) => kmhOf(one) - kmhOf(other) || one.seqIndex - other.seqIndex);
  return slowest;
}

type Distance = Pick<LegReading, 'distanceKm' | 'distanceAbsent' | 'belowFloor'>;

function measureDistance(leg: VoyageLeg): Distance {
  const { fromLat, fromLon, toLat, toLon, isGuess, fromPlaceName, toPlaceName } = leg;
  const unmeasured = (reason: string) => ({ distanceKm: null, distanceAbsent: { reason }, belowFloor: false });
  if (fromLat === null || fromLon === null) {
    return unmeasured(
      `${fromPlaceName} carries no position on the globe, so the distance cannot be measured. That is a real answer — a starship between worlds is not at a latitude.`,
    );
  }
  if (toLat === null || toLon === null) {
    return unmeasured(`${toPlaceName} carries no position on the globe, so the distance cannot be measured.`);
  }
  if (isGuess) return unmeasured('How far apart they lie is only a guess, so the distance cannot be measured.');
  const distanceKm = greatCircleKm({ lat: fromLat, lon: fromLon }, { lat: toLat, lon: toLon });
  return { distanceKm, distanceAbsent: null, belowFloor: !isMeasurableLeg(distanceKm) };
}

/** `hours` are those from the first date to the second, and null unless both can be read. */
function measuredRate(leg: VoyageLeg, { distanceKm, belowFloor }: Distance, hours: number | null): ReadingSlot {
  if (distanceKm === null) return absent('No distance, so no rate can be measured.');
  if (belowFloor) {
    return absent(
      `The two stops are ${distanceKm.toFixed(2)} km apart, below the ${MIN_LEG_KM} km floor. A rate across a distance that small is a number with a unit and no meaning.`,
    );
  }
  if (hours === null)
    return absent('Both ends of the leg would need an absolute date before a rate could be measured.');
  if (hours <= 0) return absent('The two dates do not run forwards, so no elapsed time can be measured from them.');
  const solved = solveTriangle({ distanceKm, hours });
  if (!solved.ok) return absent(solved.reason);
  const detail = `${wholeKm(distanceKm)} between ${leg.fromPlaceName} and ${leg.toPlaceName}, over the ${(hours / 24).toFixed(1)} days the corpus' own dates claim (${leg.fromAnchor} → ${leg.toAnchor}).`;
  return present(solved.rateKmh, 'measurement', detail);
}

function claimedRate(stated: StatedRate | null): ReadingSlot {
  if (!stated) return absent('The prose states no rate of travel anywhere inside this leg.');
  const kmh = rateToKmh(stated.magnitude, stated.unit);
  if (kmh === null) return absent(`The prose states a rate this reader cannot convert: "${stated.quote}".`);
  const { certainty, note } = RATE_KMH[stated.unit];
  const warning = certainty === 'chosen' ? ` \u26a0\ufe0f ${note}` : '';
  return present(kmh, 'claim', `The manuscript says so, at scene ${stated.seqIndex}: "${stated.quote}".${warning}`);
}

function assumedRate(frameName: string, typeWord: string | null): ReadingSlot {
  if (!typeWord) {
    return absent(`Nothing in "${frameName}" names a kind of craft, so there is no type to assume a rate from.`);
  }
  const rate = defaultRateFor(typeWord);
  return rate
    ? present(rate.kmh, 'assumption', `From the word "${rate.typeWord}". ${rate.basis}`)
    : absent(`"${typeWord}" names a category rather than a craft, so no rate can honestly be assumed from it.`);
}

/** Measured before stated before assumed. */
export const presentRates = ({ impliedRate, statedRate, defaultRate }: Omit<LegReading, 'sentence'>) =>
  [impliedRate, statedRate, defaultRate].flatMap((slot) => (slot.present ? slot.reading : []));

function composeSentence(reading: Omit<LegReading, 'sentence'>): string {
  const { leg, distanceKm, distanceAbsent, belowFloor } = reading;
  const passage = `${leg.fromPlaceName} → ${leg.toPlaceName}:`;
  if (distanceKm === null) return `${passage} ${distanceAbsent?.reason ?? 'no distance.'}`;
  if (belowFloor) {
    return `${passage} ${distanceKm.toFixed(2)} km — below the ${MIN_LEG_KM} km floor, so no rate is reported for it.`;
  }
  const rates = presentRates(reading).map(({ kmh, label }) => `${inKnots(kmh)} ${label}`);
  return `${passage} ${wholeKm(distanceKm)} · ${rates.join(' · ') || 'no rate reading available'}.`;
}

export function readLeg(
  leg: VoyageLeg,
  { stated = null, vesselTypeWord = null }: { stated?: StatedRate | null; vesselTypeWord?: string | null } = {},
): LegReading {
  const distance = measureDistance(leg);
  const [departure, arrival] = [parseAnchor(leg.fromAnchor), parseAnchor(leg.toAnchor)];
  const hours = departure === null || arrival === null ? null : (arrival - departure) / HOUR_MS;
  const reading = {
    leg,
    typeWord: vesselTypeWord,
    ...distance,
    impliedRate: measuredRate(leg, distance, hours),
    statedRate: claimedRate(stated),
    defaultRate: assumedRate(leg.frameName, vesselTypeWord),
    claimedHours: hours !== null && hours > 0 ? hours : null,
  };
  return { ...reading, sentence: composeSentence(reading) };
}
