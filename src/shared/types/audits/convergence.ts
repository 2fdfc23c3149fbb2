import type { CanonVerdict, ConvergingFigure, MintedEntry } from '../records/variants';
import type { ParticipantKind } from '../timeline/timeline';

/** A scene in which versions meet, from which everyone who was in the room comes out as a new version. */

export interface MintOptions {
  /** Whether each new version begins with its participant's fields; it does unless this says no. */
  copyFields?: boolean;
}

export interface UnmintedParticipant {
  entityKind: ParticipantKind;
  entityRef: string;
  reason: string;
}

export interface ConvergenceMint {
  mintId: string;
  sourceEventId: string;
  variantEventId: string;
  minted: MintedEntry[];
  /** Versions that an earlier mint has made. */
  reused: MintedEntry[];
  skipped: UnmintedParticipant[];
  /** Those whose new name belongs to a record that is no version of theirs. */
  declined: UnmintedParticipant[];
  verdict: CanonVerdict;
  reasonsRecorded: number;
  label: string;
  convergences: ConvergingFigure[];
}

export interface MintUndoReport {
  mintId: string;
  sourceEventId: string;
  rowsRemoved: number;
  linksRemoved: number;
  /** The facts stay, so that a removed record can be brought back whole. */
  factsRemoved: 0;
  sceneRemoved: boolean;
  /** What the author has worked on since: versions, and the scene that was made with them. */
  retained: { kind: string; ref: string; reason: string }[];
  graphRebuildRequired: boolean;
}
