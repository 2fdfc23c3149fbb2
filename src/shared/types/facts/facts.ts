import type { BibleSubjectKind, EvidenceLocator, FactConfidence, FactOrigin, Provenance } from './bible';

/** A passage behind a fact or behind a replaced value. Its span counts code points of the document. */
export interface QuotedPassage {
  documentId: string | null;
  chunkId: string | null;
  candidateId: string | null;
  quote: string;
  charStart: number | null;
  charEnd: number | null;
  locator: EvidenceLocator;
}

export interface FactEvidence extends QuotedPassage {
  id: string;
  factId: string;
  /** Its text only repeats what another had said of the value. */
  isRepeat: boolean;
  createdAt: string;
}

/** One value of one field of a subject, with its source. */
export interface BibleFact {
  id: string;
  subjectKind: BibleSubjectKind;
  subjectRef: string;
  field: string;
  assertedValue: string;
  origin: FactOrigin;
  confidence: FactConfidence;
  reasoning: string;
  /** A person has confirmed this reading of the source; says nothing about canon. */
  ratified: boolean;
  ratifiedBy: string | null;
  ratifiedAt: string | null;
  /** The value holds in the official world; says nothing about ratification. */
  inCanon: boolean;
  canonSetAt: string | null;
  canonSetBy: string | null;
  /** The passages that state the value. */
  evidence: FactEvidence[];
  /** The passages that don't: what a tool was reading, and claims that wait for a person. */
  context: FactEvidence[];
  /** Whether the subject's record says otherwise by now; null when that can't be told, or nobody has looked. */
  stale: boolean | null;
  createdAt: string;
  updatedAt: string;
}

/** A fact as one change left it. */
export interface FactHistoryEntry extends Provenance {
  id: string;
  factId: string;
  subjectKind: string;
  subjectRef: string;
  field: string;
  act: string;
  at: string;
  /** The parts of the fact that differ from before, by column name; passages count as `citations`. */
  changed: string[];
  value: string;
  origin: FactOrigin;
  confidence: FactConfidence;
  reasoning: string;
  ratified: boolean;
  ratifiedBy: string | null;
  inCanon: boolean;
  canonSetBy: string | null;
  citations: QuotedPassage[];
}

export type OriginCounts = Record<FactOrigin, number>;

/** What a person made of a claim that no passage bears out, where that took the fact's support away. */
export type WithdrawnSupport = 'set_aside' | 'set_aside_wrong';

/** A fact as its subject's record shows it. */
export interface SupportedFact extends BibleFact {
  supportWithdrawn: WithdrawnSupport | null;
}

export interface BibleFactsView {
  subjectKind: string;
  subjectRef: string;
  facts: SupportedFact[];
  byOrigin: OriginCounts;
  unratifiedCount: number;
  staleCount: number;
  uncheckableCount: number;
  contextCount: number;
  canonicalCount: number;
  nonCanonicalCount: number;
  supportWithdrawnCount: number;
  supportRejectedCount: number;
}

export interface RatificationFilter {
  subjectKind?: BibleSubjectKind;
  origin?: FactOrigin;
  /** Unratified when absent. */
  ratifiedState?: 'unratified' | 'ratified' | 'all';
  canonState?: 'proposal' | 'canon' | 'all';
  /** A part of the subject's name or of the field's. */
  query?: string;
  support?: 'any' | 'no-citation';
}

export interface RatificationRow
  extends Pick<
    BibleFact,
    | 'id'
    | 'subjectKind'
    | 'subjectRef'
    | 'field'
    | 'assertedValue'
    | 'origin'
    | 'confidence'
    | 'ratified'
    | 'ratifiedBy'
    | 'ratifiedAt'
    | 'inCanon'
    | 'stale'
    | 'reasoning'
  > {
  supportWithdrawn: WithdrawnSupport | null;
  /** The first passage that states the value in the book's own words. */
  quote: string | null;
  evidenceCount: number;
  contextCount: number;
}

/** The counts cover every match; the rows stop at the display cap. */
export interface RatificationQueue {
  filter: RatificationFilter;
  totalMatching: number;
  rows: RatificationRow[];
  displayCap: number;
  byOrigin: OriginCounts;
  unratifiedCount: number;
  nonCanonicalCount: number;
  noCitationCount: number;
  staleCountDisplayed: number;
  /** Facts that matched but whose subject has no record any more. */
  setAside: { total: number; byKind: Record<string, number> };
}

/** Facts that stand in canon only because they were born there, and rest on no citation. */
export interface MigrationCanonOffer {
  count: number;
  ids: string[];
  /** How many of them a chapter brief shows. */
  briefVisibleCount: number;
  /** How many subjects a chapter brief could then say nothing about. */
  subjectsEmptied: number;
  /** How many a person has ruled on already. */
  guardExcluded: number;
}
