import type { CandidateType, FieldProvenanceEntry } from './extraction';
import type { CandidateStatus, Grade } from './ingestion';

/** Approved, but of a type that no record of the bible takes. */
export const BLOCKED_STATUS = 'blocked' satisfies CandidateStatus;

/** Something proposed for the bible, which stays outside it until the author has decided. */
export interface IngestionCandidate {
  id: string;
  /** Null for what no document gave: seeded or imported. */
  documentId: string | null;
  /** The chunk that first named it. */
  sourceChunkId: string | null;
  candidateType: CandidateType;
  title: string;
  /** The fields for the record, named as the field catalogue names them. */
  payload: Record<string, unknown>;
  fieldProvenance: FieldProvenanceEntry[];
  qualityGrade: Grade;
  relevanceGrade: Grade;
  status: CandidateStatus;
  rationale: string;
  /** Set once and never cleared, so that nothing is promoted twice. */
  promotedAt: string | null;
  runId: string | null;
  createdAt: string;
  updatedAt: string;
}

export type CandidateInput = Pick<IngestionCandidate, 'candidateType' | 'qualityGrade' | 'relevanceGrade'> &
  Partial<Omit<IngestionCandidate, 'id' | 'promotedAt' | 'createdAt' | 'updatedAt'>>;

export type CandidatePatch = Partial<Pick<IngestionCandidate, 'title' | 'payload' | 'qualityGrade' | 'relevanceGrade'>>;
