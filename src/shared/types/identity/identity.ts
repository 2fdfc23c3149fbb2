import type { BibleSubjectKind } from '../facts/bible';

/** The records whose names can be merged, in the order in which plans and the queue list them. */
export const MERGE_SUBJECT_KINDS = ['character', 'location', 'prop'] as const satisfies readonly BibleSubjectKind[];
export type MergeSubjectKind = (typeof MERGE_SUBJECT_KINDS)[number];

/** The ways in which two names are found to be alike, the closest first. */
export const FOUND_CLASSES = ['case-variant', 'parenthetical-suffix', 'near-name', 'phonetic-variant'] as const;
export type FoundClass = (typeof FOUND_CLASSES)[number];

/** Why two names were decided on together: they were found alike, or the author said so. */
export type IdentityClass =
  FoundClass | 'authored-rename' | 'authored-merge' | 'authored-absorb' | 'authored-disown' | 'variant' | 'persona';

export type PhoneticReach = 'standard' | 'wide';

export interface PhoneticSettings {
  maxEdits: number;
  minPrefix: number;
  minTokenLen: number;
}

/** The one word in which two names differ, in lower case. */
export interface PhoneticTokenDiff {
  from: string;
  to: string;
}

export interface IdentityGroup {
  identityClass: FoundClass;
  members: string[];
  /** Holds together only through a shorter name, as Mara Voss and Mara Quill do through Mara. */
  bridged: boolean;
}

export const CONTEST_CLASSES = ['array', 'json-in-text', 'null-in-prose', 'subsumption', 'hedged', 'genuine'] as const;
export type ContestClass = (typeof CONTEST_CLASSES)[number];

/** What kind of disagreement several values of one field are, and which to keep where that follows. */
export interface ContestVerdict {
  klass: ContestClass;
  resolvedIndex: number | null;
  dropped: string[];
  why: string;
}

export type MergeRefusalClass =
  | 'persona-linked'
  | 'variant-linked'
  | 'ambiguous'
  | 'bridge-adjacent'
  | 'bridged'
  | 'class-not-auto'
  | 'no-unique-canonical';

interface RefusedGroup extends IdentityGroup {
  subjectKind: MergeSubjectKind;
  refusalClass: MergeRefusalClass;
  reason: string;
}

export interface QueueProposal {
  canonicalRef: string;
  losingRefs: string[];
  rule: string;
}

export interface MergeGroupRequest extends QueueProposal {
  subjectKind: MergeSubjectKind;
  identityClass: IdentityClass;
}

export interface FactMovePlan {
  field: string;
  losingFactId: string;
  /** The fact that is expected to receive the evidence; null when this one moves whole. */
  winningFactId: string | null;
  evidenceRows: number;
}

export interface ColumnConflict {
  column: string;
  canonicalValue: string;
  losingValue: string;
}

export interface SiteCount {
  table: string;
  column: string;
  shape: string;
  rows: number;
  collisions: number;
}

/** All that a merge is carried out by. `columnConflicts` are kept under the losing names. */
export interface FoldPlan extends MergeGroupRequest {
  columnConflicts: Record<string, ColumnConflict[]>;
}

/** What one merge would do, to be read beforehand. `facts` are kept under the losing names too. */
export interface GroupPlan extends FoldPlan {
  facts: Record<string, FactMovePlan[]>;
  sites: SiteCount[];
  selfContainments: string[];
  duplicateContainments: string[];
  mapPlacesResidue: string[];
}

export interface MergePlan {
  runId: string;
  groups: GroupPlan[];
  refused: RefusedGroup[];
  missingTables: string[];
}

export interface NameWeight {
  facts: number;
  evidence: number;
  citations: number;
  context: number;
}

export interface CanonicalChoice {
  canonical: string;
  rule: string;
}

export interface IdentityQueueMember extends Omit<NameWeight, 'evidence'> {
  name: string;
}

export interface IdentityQueueGroup {
  key: string;
  subjectKind: MergeSubjectKind;
  identityClass: FoundClass;
  bridged: boolean;
  /** The names that nobody has decided on. Key, refusal and proposal are those of the whole group. */
  members: IdentityQueueMember[];
  phoneticDiffs: PhoneticTokenDiff[];
  refusalClass: MergeRefusalClass | null;
  reason: string;
  proposal: QueueProposal | null;
}

export interface IdentityQueue {
  pending: IdentityQueueGroup[];
  decided: number;
  missingTables: string[];
}

export const VERDICTS = ['merge', 'contain', 'reject', 'variant', 'disown', 'persona'] as const;
export type Verdict = (typeof VERDICTS)[number];

export type DecidedBy = 'tool' | 'human';

/** A decision as the list of decisions shows it. A series file may hold a verdict that this version doesn't know. */
export interface IdentityDecisionRow {
  runId: string;
  subjectKind: MergeSubjectKind;
  losingRef: string;
  canonicalRef: string;
  identityClass: string;
  verdict: string;
  decidedBy: string;
  rule: string;
  createdAt: string;
  /** Why it can't be undone as things stand: on its own, or with its run where that is how it is undone. */
  undoBlocked: string | null;
  /** It is half of one act of the author's, and is undone with the other half. */
  undoneWithRun: boolean;
}

export interface MergeResult {
  runId: string;
  merges: number;
  losersRemoved: number;
  factsRenamed: number;
  factsMergedEvidence: number;
  citationsReparented: number;
  citationsLost: number;
  rowsRewritten: number;
  rowsDeleted: number;
  graphRebuildRequired: boolean;
}

/** All three are 0 after a clean merge. */
export interface MergeCheck {
  losersRemaining: number;
  danglingEvidence: number;
  selfContainments: number;
}

export interface RollbackResult {
  runId: string;
  mergesUndone: number;
  profilesRestored: number;
  factsRestored: number;
  citationsReturned: number;
  rowsRestored: number;
  graphRebuildRequired: boolean;
}

/** How many decisions are listed at first, and how many more at each press. */
export const DECISIONS_SHOWN = 100;
