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
