import type { RateUnit } from '../types/timeline/storyClock';

export const EARTH_RADIUS_KM = 6371.0088;
const DEG = Math.PI / 180;
/** Across a shorter distance a rate has no meaning. */
export const MIN_LEG_KM = 1;
/** Two readings may differ by this fraction of the smaller one and still be loose description. */
export const RATE_DISAGREEMENT_TOLERANCE = 0.5;

export interface RateConversion {
  kmh: number;
  certainty: 'exact' | 'chosen';
  note: string;
}

export const RATE_KMH: Record<RateUnit, RateConversion> = {
  knots: {
    kmh: 1.852,
    certainty: 'exact',
    note: 'One knot is one nautical mile per hour, and the nautical mile has been exactly 1852 m by international definition since 1929.',
  },
  mph: { kmh: 1.609344, certainty: 'exact', note: 'The international mile has been exactly 1609.344 m since 1959.' },
  leagues_per_hour: {
    kmh: 5.556,
    certainty: 'chosen',
    note: 'Read as the MARINE league (3 nautical miles). A land league is 4.828 km and the French lieue about 4 km — the prose does not say which, so this reading is a choice, not a fact.',
  },
};

export interface DefaultRate {
  kmh: number;
  typeWord: string;
  /** The rate holds for one period of history only. */
  eraDependent: boolean;
  basis: string;
}

const craft = (typeWord: string, rate: number, unit: RateUnit, basis: string, { eraDependent = false } = {}) => ({
  kmh: rate * RATE_KMH[unit].kmh,
  typeWord,
  eraDependent,
  basis,
});

const STEAMER = 'An ocean-going steamer of the screw era makes about 10 knots in service.';
const EXPRESS =
  'ASSUMES THE AGE OF STEAM: a 19th-century express averages about 30 mph including stops. A modern service is four times this.';

/** Null for a word that names a category and no craft. */
export const DEFAULT_RATE_KMH = {
  steamship: craft('steamship', 10, 'knots', STEAMER),
  steamer: craft('steamer', 10, 'knots', STEAMER),
  packet: craft('packet', 10, 'knots', 'A mail packet runs to a schedule at about 10 knots.'),
  schooner: craft('schooner', 8, 'knots', 'Fore-and-aft rig, about 8 knots — bounded by hull speed, not by period.'),
  brig: craft('brig', 7, 'knots', 'Square rig on two masts, about 7 knots — bounded by hull speed, not by period.'),
  sloop: craft('sloop', 7, 'knots', 'Single-masted, about 7 knots — bounded by hull speed, not by period.'),
  yacht: craft('yacht', 8, 'knots', 'A private sailing yacht, about 8 knots — bounded by hull speed, not by period.'),
  train: craft('train', 30, 'mph', EXPRESS, { eraDependent: true }),
  locomotive: craft('locomotive', 30, 'mph', EXPRESS, { eraDependent: true }),
  sledge: craft('sledge', 12, 'mph', 'A horse- or wind-drawn sledge over snow, about 12 mph.'),
  ship: null,
  vessel: null,
  boat: null,
} satisfies Record<string, DefaultRate | null>;

const DEFAULT_RATES = new Map<string, DefaultRate | null>(Object.entries(DEFAULT_RATE_KMH));

export const defaultRateFor = (typeWord: string): DefaultRate | null =>
  DEFAULT_RATES.get(typeWord.trim().toLowerCase()) ?? null;

export interface Position {
  lat: number;
  lon: number;
}

export function greatCircleKm(from: Position, to: Position): number {
  const haversine = (degrees: number) => Math.sin((degrees * DEG) / 2) ** 2;
  const h =
    haversine(to.lat - from.lat) + Math.cos(from.lat * DEG) * Math.cos(to.lat * DEG) * haversine(to.lon - from.lon);
  return 2 * EARTH_RADIUS_KM * Math.asin(Math.min(1, Math.sqrt(h)));
}

/** By how many hours the clocks at the second longitude are behind those at the first. In the east they aren't. */
export const hoursBehind = (lon: number, other: number): number => Math.max(0, (lon - other) / 15);

export const isMeasurableLeg = (distanceKm: number): boolean => Number.isFinite(distanceKm) && distanceKm >= MIN_LEG_KM;

const isKnown = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value) && value > 0;

export interface Triangle {
  distanceKm: number;
  rateKmh: number;
  hours: number;
}

export type TriangleSolution =
  (Triangle & { ok: true; derived: 'time' | 'rate' | 'distance' }) | { ok: false; reason: string };

/** The third of distance, rate and time from exactly two. */
export function solveTriangle({ distanceKm, rateKmh, hours }: Partial<Triangle>): TriangleSolution {
  const sides = [distanceKm, rateKmh, hours].filter(isKnown).length;
  if (sides === 3) {
    const reason =
      'All three sides are known, so there is nothing to solve — this leg is over-determined and its readings must be compared, not collapsed.';
    return { ok: false, reason };
  }
  if (isKnown(distanceKm) && isKnown(rateKmh)) {
    return { ok: true, distanceKm, rateKmh, hours: distanceKm / rateKmh, derived: 'time' };
  }
  if (isKnown(distanceKm) && isKnown(hours)) {
    return { ok: true, distanceKm, rateKmh: distanceKm / hours, hours, derived: 'rate' };
  }
  if (isKnown(rateKmh) && isKnown(hours)) {
    return { ok: true, distanceKm: rateKmh * hours, rateKmh, hours, derived: 'distance' };
  }
  const reason =
    sides === 0
      ? 'No side of the triangle is known. Nothing can be inferred.'
      : 'Only one side of the triangle is known. Two are needed, and guessing the second would invent the answer.';
  return { ok: false, reason };
}

export const rateToKmh = (magnitude: number, unit: RateUnit): number | null =>
  Object.hasOwn(RATE_KMH, unit) && isKnown(magnitude) ? magnitude * RATE_KMH[unit].kmh : null;

export function normalizeRateUnit(unitWords: string): RateUnit | null {
  const words = unitWords.trim().toLowerCase().replace(/\s+/g, ' ');
  if (words.startsWith('knot')) return 'knots';
  if (/^(?:miles (?:an|per) hour|mph)$/.test(words)) return 'mph';
  return /^leagues (?:an|per) hour$/.test(words) ? 'leagues_per_hour' : null;
}

/** As a fraction of the smaller rate. */
export const rateDisagreement = (oneKmh: number, otherKmh: number): number =>
  isKnown(oneKmh) && isKnown(otherKmh) ? Math.abs(oneKmh - otherKmh) / Math.min(oneKmh, otherKmh) : 0;
