import type { CandidateType } from './extraction';
import type { TriageType, TriageWorth } from './ingestion';

export interface TriageSummary {
  total: number;
  /** Sent to the classifier. */
  escalated: number;
  /** By the stage that gave the final label. */
  stageHeuristic: number;
  stageLlm: number;
  byType: Record<TriageType, number>;
  byWorth: Record<TriageWorth, number>;
  reused: number;
  /** Of those, graded before book keys were recorded. */
  reusedLegacy: number;
}

export interface ExtractionSummary {
  /** Reused ones included. */
  worthyChunks: number;
  /** Items before merging. */
  extracted: number;
  /** Asked or replayed. */
  chunksSubmitted: number;
  /** Only this tells a reading that failed from a text that held nothing. */
  chunksFailed: number;
  candidatesCreated: number;
  /** Items folded into another of the same identity. */
  merged: number;
  fieldsUnioned: number;
  valueConflicts: number;
  byType: Record<CandidateType, number>;
  chunksReused: number;
  chunksReplayed: number;
  /** Everything is read afresh, and not because another model made the stored reading. */
  priorChanged: boolean;
}

/** What one reading of a source came to. */
export interface FunnelSummary {
  documentId: string;
  isNew: boolean;
  chunks: number;
  tables: number;
  sourceFormat: 'markdown' | 'html';
  tablesPadded: number;
  tablesFellBack: number;
  triage: TriageSummary;
  extraction: ExtractionSummary;
  /** What steered the model: the bible, or while there is none the names that wait for review. */
  priorSource: 'bible' | 'quarantine';
  priorEntries: number;
  entitiesOmitted: number;
  connectionsTied: number;
  connectionTargets: number;
  connectionPairsOmitted: number;
  termsHeld: number;
  termTargets: number;
  termsOmitted: number;
  quoteOnlyTargets: number;
}
