import { forPurpose } from '../../ai/keptBatches';

/** What it takes to store the answers of a batch, should they arrive after a restart. */
export type AnswerPurpose =
  | { lane: 'triage'; documentId: string; bookKey: string }
  | { lane: 'extraction'; documentId: string; priorKey: string; readerModels: readonly string[]; force: boolean };

export const withPurpose = <T>(purpose: AnswerPurpose, job: () => T): T => forPurpose(() => purpose, job);
