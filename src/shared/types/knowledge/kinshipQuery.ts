/** What a character must be. A test applies only when it holds something. */
export interface KinshipFilter {
  gender?: string;
  occupationContains?: string;
  nameContains?: string;
}

/** A kind of tie to follow. */
export interface KinshipStep {
  /** None means any type. */
  types: string[];
  category: string | null;
  /** Whether a tie of a type that implies one of `types` counts as well. */
  followImplied: boolean;
  /** What the character that the tie leads to must be. */
  where: KinshipFilter | null;
}

/** A question with a shape: who starts, which tie they must have, and what to follow from there. */
export interface KinshipQuerySpec {
  start: KinshipFilter | null;
  startTie: KinshipStep | null;
  steps: KinshipStep[];
  /** The most paths that a step carries on; 0 for as many as usual. */
  maxPaths: number;
}

export interface KinshipHop {
  from: string;
  to: string;
  storedType: string;
  readType: string;
  /** What `from` is to `to`: "Mother". */
  term: string;
}

export interface KinshipPath {
  start: string;
  hops: KinshipHop[];
  end: string;
}

export interface KinshipMatch {
  name: string;
  /** What the tie that was asked of the start makes them, such as "Wife"; empty when none was. */
  term: string;
  paths: KinshipPath[];
}

/** Why a filter could not be decided: the text never said. */
export type KinshipUnknown = 'gender-unknown' | 'occupation-unknown';

/** Why an answer may be incomplete, and where an empty one came to its end. */
export interface KinshipAudit {
  charactersConsidered: number;
  tiesInCorpus: number;
  /** Step 0 is the start. */
  unresolved: { name: string; step: number; reason: KinshipUnknown }[];
  /** How many characters that are. */
  unresolvedCount: number;
  danglingRefs: string[];
  unregisteredTypes: string[];
  cyclesBroken: number;
  pathsTruncated: number;
  backwardSkipped: number;
  /** The paths that were left at the start and after each step, up to the one that left none. */
  funnel: number[];
}

export interface KinshipQueryResult {
  matches: KinshipMatch[];
  audit: KinshipAudit;
}
