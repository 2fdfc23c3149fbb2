import type { FieldSpec } from '../../facts/bibleFields';
import type { FactConfidence } from '../facts/bible';
import type { BibleFact } from '../facts/facts';

export interface DossierPassage {
  /** Its place in the dossier, from 0: the only way in which a model can cite it. */
  index: number;
  quote: string;
}

/** What a model is shown of one character. */
export interface InferenceDossier {
  subjectRef: string;
  known: Record<string, string>;
  dialog: string[];
  passages: DossierPassage[];
  /** Empty and not ratified: the only fields that may be filled. */
  inferableFields: Pick<FieldSpec, 'field' | 'description'>[];
}

export interface InferredField {
  field: string;
  value: string;
  confidence: FactConfidence;
  reasoning: string;
  /** At least one. Whether the dossier has such a passage is not yet tested. */
  passageIndices: number[];
}

export interface InferenceProposal {
  subjectRef: string;
  fields: InferredField[];
  /** The request failed, or its answer was cut off or unreadable: the model declined nothing. */
  unanswered?: true;
}

export interface InferenceResult {
  subjectsConsidered: number;
  subjectsSkippedThinEvidence: number;
  subjectsSkippedNothingToInfer: number;
  subjectsSkippedNoSubject: number;
  /** A model has answered about them, and the book has said nothing new of them since. */
  subjectsSkippedUnchanged: number;
  /** With at least one fact written. */
  subjectsInferred: number;
  /** Of the characters that the model was asked about, how many it gave a usable answer for. */
  coverage: { read: number; sent: number };
  fieldsProposed: number;
  factsWritten: number;
  /** Offered, and left out of an answer that did arrive. */
  fieldsDeclined: number;
  /** Not open to inference, or without a single passage behind it. */
  fieldsRejectedNotEmpty: number;
  /** Cited numbers that name no passage. */
  citationsDropped: number;
  passagesUnverifiable: number;
  errors: string[];
}

export type FactAcceptance =
  | { accepted: false; reason: string }
  /** `supersededValue` is what the record held before, empty for nothing. */
  | { accepted: true; fact: BibleFact; supersededValue: string };
