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

/** What the review list shows of a candidate, and filters it by. */
export type CandidateRow = Pick<
  IngestionCandidate,
  'id' | 'candidateType' | 'title' | 'status' | 'qualityGrade' | 'relevanceGrade' | 'promotedAt' | 'runId'
>;

export interface CandidateQuery {
  /** The `next` of the part before. */
  after?: number;
  /** The `asOf` of the first part of an earlier listing: only what was added or changed since. */
  changedSince?: string;
}

/** A part of the candidates, in the order in which they were stored. */
export interface CandidateListing {
  rows: CandidateRow[];
  /** Null for the last part. */
  next: number | null;
  /** Of all candidates. Whoever holds more after taking in the changes holds deleted ones, and lists all again. */
  total: number;
  asOf: string;
}
