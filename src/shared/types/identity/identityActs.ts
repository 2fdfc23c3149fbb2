import type { ContestClass, IdentityClass, MergeResult, MergeSubjectKind } from './identity';

/** What the author decides about names, what she is shown before, and what she is told afterwards. */

export type IdentityDecision =
  | {
      verdict: 'merge';
      subjectKind: MergeSubjectKind;
      identityClass: IdentityClass;
      canonicalRef: string;
      losingRefs: string[];
    }
  | { verdict: 'contain'; pairs: { child: string; parent: string }[] }
  | { verdict: 'reject'; subjectKind: MergeSubjectKind; identityClass: IdentityClass; members: string[]; note?: string }
  | { verdict: 'variant'; anchorRef: string; memberRefs: string[] }
  | { verdict: 'persona'; anchorRef: string; memberRefs: string[]; reason?: string };

export type DecisionOf<Verdict extends IdentityDecision['verdict']> = Extract<IdentityDecision, { verdict: Verdict }>;

export interface DecisionOutcome {
  runId: string;
  verdict: IdentityDecision['verdict'];
  /** The member that was renamed to a surviving name which no record held, or none that is canon. */
  renamedFrom: string | null;
  merge: MergeResult | null;
  /** The containments that did not exist before. */
  containmentsWritten: number;
  factsWritten: number;
  rejectionsRecorded: number;
  /** The members that were not linked to the anchor before. */
  variantsLinked: number;
  graphRebuildRequired: boolean;
}

/** Where in the story the manuscript speaks a name. */
export interface CitedRange {
  ref: string;
  citations: number;
  /** The citations inside a known scene, and those outside all. */
  resolved: number;
  unresolved: number;
  distinctEvents: number;
  firstEventId: string | null;
  lastEventId: string | null;
  firstSceneName: string | null;
  firstSeq: number | null;
  lastSeq: number | null;
}

export interface AbsorbRequest {
  keep: string;
  /** A record, or a name that the story uses and no record describes. */
  absorb: string;
  /** Which of the two names survives; the kept one unless it is said. */
  name?: string;
  /** The columns whose absorbed value replaces the kept one. */
  prefer?: string[];
}

export interface ContestedColumn {
  column: string;
  keepValue: string;
  absorbValue: string;
  klass: ContestClass;
  suggested: 'keep' | 'absorb' | null;
  why: string;
}

export interface AbsorbPreview {
  refusal: string | null;
  keepHasRow: boolean;
  absorbHasRow: boolean;
  contested: ContestedColumn[];
  fillable: { column: string; absorbValue: string }[];
  aliasesNow: string[];
  /** The survivor's aliases, for each name that may survive. */
  aliasesAfter: { keepName: string[]; absorbName: string[] };
  stamps: { keep: number; absorb: number };
  citedAt: { keep: CitedRange; absorb: CitedRange };
}

export interface AbsorbOutcome {
  runId: string;
  survivingName: string;
  aliases: string[];
  folded: MergeResult;
  /** Null when the kept name survives. */
  renamed: MergeResult | null;
  /** The preferred columns whose value changed. */
  preferred: string[];
  graphRebuildRequired: boolean;
}

export interface PromoteAliasRequest {
  name: string;
  alias: string;
}

export interface PromoteOutcome {
  runId: string;
  survivingName: string;
  aliases: string[];
  renamed: MergeResult;
  graphRebuildRequired: boolean;
}

export interface DisownRequest {
  disown: string;
  /** The record that receives the columns in `take`. */
  keep?: string;
  take?: string[];
  reason: string;
}

export interface SalvageColumn {
  column: string;
  keepValue: string;
  disownValue: string;
}

/** What goes on naming a disowned name: its places in story events, and its facts. */
export interface DisownLeftovers {
  stampsLeft: number;
  factsOrphaned: number;
}

export interface DisownPreview extends DisownLeftovers {
  refusal: string | null;
  disown: string;
  keep: string | null;
  wouldSalvage: SalvageColumn[];
  /** Every column that could be taken, whichever are. */
  offerable: SalvageColumn[];
  fieldsDiscarded: number;
}

export interface DisownOutcome extends DisownLeftovers {
  runId: string;
  disowned: string;
  keep: string | null;
  /** The taken columns whose value changed on the kept record. */
  salvaged: string[];
  graphRebuildRequired: boolean;
}

/** The answer of an act in a record's editor: its outcome under a word for it. */
export type ActResult<Word extends string, Outcome> = Record<Word, Outcome> & { graphRebuildRequired: boolean };
