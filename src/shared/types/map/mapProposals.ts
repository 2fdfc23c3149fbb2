import type { MapPlace } from './map';

/** Vessels and carriers that the story suggests. No proposal is stored: only what the author makes of one. */

export type VesselEvidence = 'event-ref' | 'manuscript' | 'place-decoration';

export interface VesselProposal {
  name: string;
  placeRow: MapPlace | null;
  eventIds: string[];
  eventCount: number;
  datedEventCount: number;
  /** The participants, as stored, from which the name was read. */
  refSpellings: string[];
  /** Those of them that reach a place already. */
  linkedRefs: string[];
  /** The places on the globe that take part in its events. */
  reachablePorts: string[];
  manuscriptMentions: number;
  manuscriptSample: string;
  sources: VesselEvidence[];
  /** An event has it as a character. */
  entityKindMismatch: boolean;
  alreadyPromoted: boolean;
}

/** "the steamer". */
export interface UnnamedVessel {
  ref: string;
  eventIds: string[];
  typeWord: string;
}

export interface VesselProposalReport {
  proposals: VesselProposal[];
  unnamed: UnnamedVessel[];
  sentence: string;
}

export interface VesselPromotion {
  name: string;
  ok: boolean;
  frameId: string | null;
  placeMinted: boolean;
  refsLinked: string[];
  sentence: string;
  reason: string | null;
}

export interface VesselPromotionReport {
  promoted: VesselPromotion[];
  sentence: string;
}

export const PROPOSAL_FINDING_KIND = 'carrier-proposal';

export interface SceneRef {
  eventId: string;
  title: string;
  /** On the timeline, from 1. */
  number: number;
}

/** A group stands where most of its members do; a mount goes where its driver goes. */
export type CarrierShape = 'group' | 'mount';

export interface CarrierProposal {
  id: string;
  /** Characters who move together, or a name in the scenes that no character bears. */
  kind: 'co-travel' | 'ref';
  name: string;
  members: string[];
  looksCollective: boolean;
  sceneCount: number;
  sharedMoves: number;
  firstScene: SceneRef | null;
  lastScene: SceneRef | null;
  /** The names of the other co-travel proposals that share a member. */
  overlapsWith: string[];
  state: 'approved' | 'dismissed' | 'open';
  approvedAs: CarrierShape | null;
  frameId: string | null;
}

export interface CarrierProposalReport {
  proposals: CarrierProposal[];
  sentence: string;
}

export interface CarrierApproval {
  id: string;
  as: CarrierShape;
}

export interface CarrierApprovalOutcome {
  id: string;
  ok: boolean;
  sentence: string;
  reason: string;
  frameId: string | null;
}

export interface CarrierApprovalReport {
  outcomes: CarrierApprovalOutcome[];
  sentence: string;
}

export interface CarrierUndoResult {
  ok: boolean;
  sentence: string;
  edgesRemoved: number;
  frameDeleted: boolean;
}
