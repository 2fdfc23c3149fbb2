import { findingId } from '../../identity/findingIds';
import type {
  LegReading,
  LegTimeSolution,
  RateContradiction,
  RateReading,
  VoyageReport,
} from '../../types/timeline/voyage';
import { HOUR_MS, hasTimeOfDay, parseAnchor, toIsoDay } from '../timeAnchors';
import { MIN_LEG_KM, RATE_DISAGREEMENT_TOLERANCE, rateDisagreement, solveTriangle } from '../travelRates';
import { inKnots, presentRates } from './readLeg';

export const chooseRate = (reading: LegReading): RateReading | null => presentRates(reading)[0] ?? null;

const refused = (reason: string): LegTimeSolution => ({ ok: false, reason });

/** The missing date of a leg that is dated at one end. */
export function solveLegTime(reading: LegReading): LegTimeSolution {
  const { leg, distanceKm, belowFloor } = reading;
  if (distanceKm === null) return refused('No distance, so no elapsed time can be computed.');
  if (belowFloor) return refused(`Below the ${MIN_LEG_KM} km floor — no rate is reported for this leg.`);
  const [departure, arrival] = [parseAnchor(leg.fromAnchor), parseAnchor(leg.toAnchor)];
  if (departure !== null && arrival !== null) {
    return refused(
      'Both ends already carry a stated date. This leg is over-determined — its readings are compared, not replaced.',
    );
  }
  const datedEnd = departure ?? arrival;
  if (datedEnd === null) {
    return refused(
      leg.fromAnchor || leg.toAnchor
        ? 'The only date on this leg has no year, so nothing can be counted forward from it.'
        : 'Neither end carries a stated date, so there is no anchor to count from.',
    );
  }
  const basis = chooseRate(reading);
  if (!basis) return refused('No rate reading of any kind is available for this leg.');
  const solved = solveTriangle({ distanceKm, rateKmh: basis.kmh });
  if (!solved.ok) return solved;
  const { hours } = solved;
  const target = departure === null ? 'from' : 'to';
  const timeAnchor = toIsoDay(datedEnd + (target === 'to' ? hours : -hours) * HOUR_MS);
  if (timeAnchor === null) return refused('The missing date of this leg lies beyond the end of the calendar.');
  return { ok: true, target, eventId: leg[`${target}EventId`], timeAnchor, hours, basis };
}

const percent = (fraction: number): string => `${(fraction * 100).toFixed(0)}%`;

/** They wait at stations, and no line is straight: whoever moves for three hours a day takes eight times as long. */
const OVERLAND = ['train', 'locomotive', 'sledge'];
const LONGEST_OVERLAND = 8;

/** Whether the dates leave the time that the stated rate takes. A day without an hour lasts until its end. */
function couldHaveGoneAt(statedKmh: number, { leg, typeWord, distanceKm, claimedHours }: LegReading): boolean {
  const [hours, claimed] = [(distanceKm ?? 0) / statedKmh, claimedHours ?? 0];
  const most = hasTimeOfDay(leg.toAnchor) ? claimed : claimed + 24;
  const longest = OVERLAND.includes(typeWord ?? '') ? hours * LONGEST_OVERLAND : hours;
  return hours <= most && claimed <= longest;
}

/** One finding when the measured and the stated rate are too far apart. Its id outlasts a renumbering of the story. */
export function legFindings(reading: LegReading): RateContradiction[] {
  const { leg, impliedRate, statedRate } = reading;
  if (!impliedRate.present || !statedRate.present) return [];
  const [measured, stated] = [impliedRate.reading, statedRate.reading];
  const ratio = rateDisagreement(measured.kmh, stated.kmh);
  if (ratio <= RATE_DISAGREEMENT_TOLERANCE || couldHaveGoneAt(stated.kmh, reading)) return [];
  return [
    {
      id: findingId('rate-contradiction', leg.fromEventId, leg.toEventId),
      kind: 'rate-contradiction',
      title: `${leg.frameName}: ${leg.fromPlaceName} → ${leg.toPlaceName} cannot have gone at the stated rate`,
      detail: `The distance and the corpus' own dates MEASURE ${inKnots(measured.kmh)}; the prose STATES ${inKnots(stated.kmh)} — ${percent(ratio)} apart, past the ${percent(RATE_DISAGREEMENT_TOLERANCE)} this audit treats as loose description. The measurement is ${measured.detail} The claim is ${stated.detail}`,
      eventId: leg.toEventId,
      relatedEventId: leg.fromEventId,
      crossVariant: null,
    },
  ];
}

export function summarise(readings: readonly LegReading[]): VoyageReport {
  const count = (holds: (reading: LegReading) => boolean) => readings.filter(holds).length;
  return {
    legs: readings.length,
    measurable: count(({ distanceKm, belowFloor }) => distanceKm !== null && !belowFloor),
    belowFloor: count(({ belowFloor }) => belowFloor),
    unpositioned: count(({ distanceKm }) => distanceKm === null),
    withImplied: count(({ impliedRate }) => impliedRate.present),
    withStated: count(({ statedRate }) => statedRate.present),
    withDefault: count(({ defaultRate }) => defaultRate.present),
    solved: count((reading) => solveLegTime(reading).ok),
    contradictions: readings.flatMap(legFindings).length,
    rowsWritten: 0,
  };
}
