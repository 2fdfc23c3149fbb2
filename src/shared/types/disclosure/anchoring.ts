import type { DisclosureEventKind, PositionRung, ReaderProfile } from './disclosure';

/**
 * What the two passes report that turn a secret's record into disclosures. The headless run writes these records to
 * files, so the names of their fields and their order are a format.
 */

/** The skipped counts are of listed names, the knowers are distinct names. */
export interface MembershipConversionReport {
  converted: number;
  skippedNoFact: number;
  skippedNoDocument: number;
  skippedAuthoredStands: number;
  knowersResolved: number;
  knowersUnresolved: number;
  unresolvedSample: string[];
  unresolvedTruncated: boolean;
  secretsExamined: number;
}

/** Two wordings of the same question, kept side by side so that their answers can be compared. */
export type AnchorArm = 'control' | 'treatment';

export type LocatedVia = 'strict' | 'recovered' | 'elided';
export type AbsentClass = 'invented' | 'typography' | 'outside-window';
export type RungTally = Record<PositionRung, number>;

/** The rules and settings of a pass. Its numbers compare only with those of a pass that had the same. */
export interface AnchorSeamBuild {
  revision: number;
  recovery: boolean;
  arm: AnchorArm;
  reader: ReaderProfile;
  lookback: number;
  /** Empty for a pass without a model. */
  model: string;
  temperature: number | null;
}

/** Words of a model that the window it was shown doesn't hold. */
export interface AnchorRefusal {
  secretName: string;
  eventKind: DisclosureEventKind;
  documentId: string;
  windowStart: number;
  windowEnd: number;
  /** 0 is the citation's window. */
  walkIndex: number;
  windowsRemaining: number;
  klass: AbsentClass;
  returned: string;
}

/** A value is one sentence of a secret; an ask is one value put to the model, over however many windows. */
export interface ProseAnchorReport {
  seam: AnchorSeamBuild;
  valuesExamined: number;
  anchored: number;
  anchoredExposed: number;
  anchoredRecognized: number;
  /** The elided ones included. */
  anchoredViaRecovery: number;
  anchoredViaElision: number;
  rungTally: RungTally;
  skippedNoFact: number;
  skippedNoDocument: number;
  skippedNoQuote: number;
  skippedQuoteAbsent: number;
  absentInvented: number;
  absentTypography: number;
  absentOutsideWindow: number;
  refusals: AnchorRefusal[];
  skippedAmbiguous: number;
  skippedAuthoredStands: number;
  askedResolver: number;
  refusedSample: string[];
  refusedTruncated: boolean;
  secretsExamined: number;
}

export interface AnchorProgress
  extends Pick<
    ProseAnchorReport,
    'anchored' | `anchored${'Exposed' | 'Recognized'}` | 'skippedQuoteAbsent' | AbsentCounter
  > {
  asked: number;
  secretName: string;
}

export type AbsentCounter = 'absentInvented' | 'absentTypography' | 'absentOutsideWindow';

export interface AnchorVerdict {
  answered: number;
  /** The share of the asks whose words were refused. */
  rate: number;
  /** Asks were made, and none returned words. */
  isVoid: boolean;
  failed: boolean;
}

/** What the windows behind a refusal would have yielded. */
export interface CounterfactualRecord {
  secretName: string;
  eventKind: DisclosureEventKind;
  documentId: string;
  committedWalkIndex: number;
  windowsRemaining: number;
  committedClass: AbsentClass;
  windowsAsked: number;
  outcome: 'located' | 'ambiguous' | 'fabricated' | 'silent' | 'error';
  locatedAtWalkIndex: number | null;
  locatedVia: LocatedVia | null;
  furtherClasses: AbsentClass[];
  error: string | null;
}
