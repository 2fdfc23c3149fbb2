import type { CarriedBy } from '../map/movement';
import type { ParticipantKind, StoryEvent } from './timeline';

/** What the timeline page draws. */

export interface TrackAppearance {
  eventId: string;
  seqIndex: number;
  role: string | null;
  /** Only where the event doesn't list the participant, and a carrier brought it there. */
  carriedBy?: Pick<CarriedBy, 'frameId' | 'frameName'>;
}

/** One participant from event to event. Names that are spelled differently have a track each. */
export interface TimelineTrack {
  entityKind: ParticipantKind;
  entityRef: string;
  /** What the reader calls a character whose name comes later. */
  knownName?: string | undefined;
  appearances: TrackAppearance[];
}

/** Takes part in an event under a name that the bible doesn't know. */
interface DanglingParticipant {
  eventId: string;
  entityKind: ParticipantKind;
  entityRef: string;
}

export interface AssembledTimeline {
  events: StoryEvent[];
  tracks: TimelineTrack[];
  audit: { uncertainCount: number; danglingParticipants: DanglingParticipant[] };
}

export type ParticipantOptions = Record<ParticipantKind, string[]>;
