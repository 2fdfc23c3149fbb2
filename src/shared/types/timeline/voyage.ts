import type { RateUnit, ReadingClass } from './storyClock';

/** Two consecutive waypoints of one vessel. The dates are those of their events. */
export interface VoyageLeg {
  frameId: string;
  frameName: string;
  fromWaypointId: string;
  toWaypointId: string;
  fromEventId: string;
  toEventId: string;
  fromSeqIndex: number;
  toSeqIndex: number;
  fromPlaceName: string;
  toPlaceName: string;
  fromLat: number | null;
  fromLon: number | null;
  toLat: number | null;
  toLon: number | null;
  /** Where an end lies was made up. */
  isGuess?: boolean;
  fromAnchor: string | null;
  toAnchor: string | null;
}

export interface RateReading {
  kmh: number;
  readingClass: ReadingClass;
  label: string;
  /** Where the number comes from. */
  detail: string;
}

/** A reading that can't be given is a reason, never a zero. */
export type ReadingSlot = { present: true; reading: RateReading } | { present: false; absent: { reason: string } };

export interface LegReading {
  leg: VoyageLeg;
  /** The word for the kind of craft, where one is known. */
  typeWord: string | null;
  distanceKm: number | null;
  distanceAbsent: { reason: string } | null;
  belowFloor: boolean;
  /** Measured from the distance and the dates. */
  impliedRate: ReadingSlot;
  statedRate: ReadingSlot;
  /** Assumed from the kind of craft. */
  defaultRate: ReadingSlot;
  claimedHours: number | null;
  sentence: string;
}

export interface StatedRate {
  magnitude: number;
  unit: RateUnit;
  quote: string;
  /** Of the scene that states it. */
  seqIndex: number;
}

export type LegTimeSolution =
  | { ok: true; target: 'to' | 'from'; eventId: string; timeAnchor: string; hours: number; basis: RateReading }
  | { ok: false; reason: string };

export interface VoyageReport {
  legs: number;
  /** Each leg is exactly one of these three. */
  measurable: number;
  belowFloor: number;
  unpositioned: number;
  withImplied: number;
  withStated: number;
  withDefault: number;
  solved: number;
  contradictions: number;
  /** A date that was worked out is shown and not stored, so this stays 0. */
  rowsWritten: number;
}

export interface RateContradiction {
  id: string;
  kind: 'rate-contradiction';
  title: string;
  detail: string;
  eventId: string;
  relatedEventId: string;
  crossVariant: null;
}

/** The stretch of the story that a leg covers, with the best reading it has. */
export interface VoyageSpan {
  frameId: string;
  frameName: string;
  fromSeqIndex: number;
  toSeqIndex: number;
  readingClass: ReadingClass;
}

export interface CrossReading {
  frameId: string;
  word: string;
  title: string;
}

export interface VoyageLegs {
  readings: LegReading[];
  report: VoyageReport;
}
