import type { BibleSubjectKind } from '../facts/bible';

/** Two versions of one subject, or two faces of one person. The smaller name stands first. */
export interface VariantLink {
  refA: string;
  refB: string;
  linkedBy: string;
}

/** The author's answer about two names that might be one; it links nothing. */
export interface VariantRuling {
  refA: string;
  refB: string;
  ruling: string;
  reason: string;
  ruledBy: string;
  updatedAt: string;
}

/** Why a version is not the other one, in the author's words. */
export interface VariantReason {
  reason: string;
  recordedBy: string;
  updatedAt: string;
}

/** The records that can stand in several realities of the story. */
export type VariantKind = Extract<BibleSubjectKind, 'character' | 'location' | 'prop'>;

/** What a link says: two versions of one record or of one scene, or two faces of one person. */
export type VariantAxis = VariantKind | 'event' | 'persona';

export interface VariantOptions {
  /** Begins with what the other version says of itself, as the author's word. */
  copyFields: boolean;
  reason?: string;
  /** Whether the copied facts are canon; they are unless it says no. */
  inCanon?: boolean;
}

export interface VariantCreation {
  /** The name of the new record. */
  key: string;
  copiedFields: number;
  /** Lists that were copied too, which no fact can state. */
  skippedArrayFields: number;
  reasonRecorded: boolean;
  writtenFactIds: string[];
}

/** Somebody who is in a scene more than once, each time from another reality. */
export interface ConvergingFigure {
  figure: string;
  members: string[];
}

/** A version that a meeting made or found, and the participant it stands for. */
export interface MintedEntry {
  kind: string;
  ref: string;
  sourceRef: string;
}

/** What became of a scene in which versions met. */
export interface VariantMint {
  sourceEventId: string;
  mintId: string;
  variantEventId: string;
  minted: MintedEntry[];
  inCanon: boolean;
  canonWhy: string;
  label: string;
  actor: string;
  createdAt: string;
  updatedAt: string;
}

export interface VariantMember {
  ref: string;
  display: string;
  /** What stands in parentheses behind the name. */
  label: string;
  /** The record is gone, and the link to it is still there. */
  missing: boolean;
}

/** One subject with all its versions. */
export interface VariantGroup {
  /** The first member. The page keeps its choice of a reality under it. */
  key: string;
  title: string;
  members: VariantMember[];
}

export interface VariantRollUp {
  figures: VariantGroup[];
  scenes: VariantGroup[];
  places: VariantGroup[];
  props: VariantGroup[];
}

/** Whether the versions that a meeting makes are canon. */
export interface CanonVerdict {
  inCanon: boolean;
  why: string;
  authorshipDeclared: boolean;
}
