import type { StoryClockPoint } from './timeline';

/** How a rate or a story time is known. The three are shown side by side and never averaged. */
export const CLASS_ORDER = ['measurement', 'claim', 'assumption'] as const;
export type ReadingClass = (typeof CLASS_ORDER)[number];

export type GlideTimeSource = 'stated' | 'authored' | 'solved' | 'interpolated' | 'none';
export type GlideBasis = 'story-time' | 'scene-order';

export type ClockEvent = Omit<StoryClockPoint, 'authored'> & { authored?: boolean };

export interface StoryTime {
  /** Milliseconds since 1970, UTC. */
  t: number;
  source: GlideTimeSource;
}

export interface ClockPoint extends StoryTime {
  seqIndex: number;
}

export interface StoryClock {
  /** In story order. */
  points: ClockPoint[];
  /** For each point, the first one since which time has not run backwards. */
  forwardSince: number[];
  byEvent: Map<string, StoryTime>;
  empty: boolean;
}

export interface GlideStop {
  eventId: string;
  seqIndex: number;
}

export interface GlideResult {
  /** How much of the way lies behind, from 0 to 1. */
  t: number;
  basis: GlideBasis;
  source: GlideTimeSource;
  readingClass: ReadingClass | null;
  note: string;
  elapsedHours: number | null;
}

/** An event that is dated earlier than the dated event before it. */
export interface OrderingConflict {
  eventId: string;
  relatedEventId: string;
}

export type RateUnit = 'knots' | 'mph' | 'leagues_per_hour';

/** The prose is read for a day and a month; a year only ever comes from the author. */
export interface DateValue {
  month: number;
  day: number;
  year: number | null;
}

interface Clue<Kind, Value> {
  kind: Kind;
  text: string;
  /** In code points; the end is exclusive. */
  charStart: number;
  charEnd: number;
  value: Value;
}

export type DateClue = Clue<'date', DateValue>;
export type RateClue = Clue<'rate', { magnitude: number; unit: RateUnit }>;
export type DurationClue = Clue<'duration', { magnitude: number; unit: 'days' | 'hours' }>;
export type ClockClue = DateClue | RateClue | DurationClue;

export type DateClass = 'ownNow' | 'narrated' | 'counterfactual' | 'scheduled' | 'deadline' | 'historical' | 'lookBack';

export type ClueTally = Record<ClockClue['kind'], number>;

interface ReportedEvent {
  eventId: string;
  title: string;
}

export interface ClockReport {
  found: ClueTally;
  /** Inside a scene, and outside every scene. */
  resolved: ClueTally;
  unresolved: ClueTally;
  eventsDated: number;
  eventsDurationed: number;
  rowsWritten: number;
  storyYear: number | null;
  set: (ReportedEvent & { was: string | null; anchor: string })[];
  cleared: (ReportedEvent & { was: string | null; why: string[] })[];
  keptAuthors: (ReportedEvent & { anchor: string | null; clockWould: string | null })[];
  /** Scenes that stand on a day which the calendar doesn't have. */
  impossible: (ReportedEvent & { why: string })[];
}

/** Two sources that make one event: it holds the values of `kept`. */
export interface DeriveCollision {
  id: string;
  kept: string;
  displaced: string;
}

export interface TimelineDeriveSummary {
  scenes: number;
  sceneProfiles: number;
  settingsMatched: number;
  settingsUnmatched: number;
  payoffs: number;
  escalations: number;
  eventsUpserted: number;
  participantsStamped: number;
  eventsPruned: number;
  eventsCollided: number;
  collisions: DeriveCollision[];
  collisionsOmitted: number;
}
