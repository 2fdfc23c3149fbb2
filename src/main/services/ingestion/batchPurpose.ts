import type { SentBatch } from '../../db/queries/ingestion/sentBatches';
import { forPurpose } from '../ai/keptBatches';
import type { CandidateCluster } from './consolidation/clusters';
import type { CitedDossier } from './inference/inferenceDossier';

/**
 * What it takes to store the answers of a batch, should they arrive after a restart. The author may have gone on working
 * since it was sent, so what the passes asked about is kept as it was, each under the key of its request.
 */
export type AnswerPurpose =
  | { lane: 'triage'; documentId: string; bookKey: string }
  | { lane: 'extraction'; documentId: string; priorKey: string; readerModels: readonly string[]; force: boolean }
  | { lane: 'consolidation'; clusters: readonly CandidateCluster[] }
  | { lane: 'inference'; dossiers: Record<string, CitedDossier> };

/**
 * Runs a job, and notes for each batch that it sends what the answers are for. A big job sends several, and a purpose that holds what was
 * asked about is given the keys of each.
 */
export const withPurpose = <T>(
  purpose: AnswerPurpose | ((keys: ReadonlySet<string>) => AnswerPurpose),
  job: () => T,
): T => forPurpose((keys) => (typeof purpose === 'function' ? purpose(new Set(keys)) : purpose), job);

export const purposesOf = <Lane extends AnswerPurpose['lane']>(batches: readonly SentBatch[], lane: Lane) =>
  batches
    .map(({ purpose }) => purpose as AnswerPurpose)
    .filter((purpose): purpose is Extract<AnswerPurpose, { lane: Lane }> => purpose.lane === lane);
