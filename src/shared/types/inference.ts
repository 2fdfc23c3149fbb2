import type { FieldSpec } from '../facts/bibleFields';
import type { FactConfidence } from './bible';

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
