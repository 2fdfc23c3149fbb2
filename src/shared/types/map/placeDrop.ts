import type { UnplacedMover } from './movement';

/** A mover that the globe can't draw, dragged onto one of its dots. */
export interface PlaceDropInput extends UnplacedMover {
  /** The names of the places under the dot. */
  placeCandidates: string[];
}

/** A record of the bible that the drop would create. */
export interface PlaceDropMint {
  kind: 'location' | 'character';
  name: string;
}

/** One thing that the drop may mean. */
export interface PlaceDropArm {
  id: 'link-ref' | 'create-scene' | 'add-to-source';
  label: string;
  consequence: string;
  /** It survives the next derivation of the timeline. */
  durable: boolean;
  /** Of "create-scene": what to say once the event editor has saved. */
  afterSave?: string;
}

export interface PlaceDropPreview {
  placeCandidates: string[];
  /** The author has to choose one of the places, and the page asks again with that. */
  ambiguous: boolean;
  mints: PlaceDropMint[];
  arms: PlaceDropArm[];
  proposedTitle: string;
  refusal: string | null;
}

export interface PlaceDropCommit extends PlaceDropInput {
  placeName: string;
  arm: PlaceDropArm['id'];
  title: string;
}

export interface PlaceDropOutcome {
  ok: boolean;
  minted: PlaceDropMint[];
  /** The event that was changed. */
  eventId: string | null;
  durable: boolean;
  /** What to say after a success. */
  outcome: string;
  reason?: string;
}
