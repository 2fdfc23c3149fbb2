import { messageOf } from '../../../../../shared/common/unknownValues';
import type { ChunkExtraction } from '../../../../../shared/types/ingestion/extraction';
import { claudeClient } from '../../../../services/ai/providerClients';
import { betterOf, toExtraction } from '../../../../services/lanes/extraction';

export interface BatchReport {
  batchId: string;
  /** The provider's word, or "unknown" when it gave none. */
  status: string;
  succeeded: number;
  errored: number;
  processing: number;
  /** The entries that were read, also those of requests that failed. */
  harvested: number;
  problem?: string;
}

export interface Harvest {
  reports: BatchReport[];
  /** The best answer to each chunk. */
  answers: ChunkExtraction[];
}

/** Asks no model: it reads what batches have answered already. It never submits, cancels or deletes one. */
export async function readBatches(batchIds: readonly string[]): Promise<Harvest> {
  const { batches } = claudeClient().messages;
  const answers = new Map<string, ChunkExtraction>();
  const reports: BatchReport[] = [];

  async function readBatch(report: BatchReport): Promise<void> {
    const { processing_status: status, request_counts: counts } = await batches.retrieve(report.batchId);
    const { succeeded = 0, errored = 0, processing = 0 } = { ...counts };
    Object.assign(report, { status, succeeded, errored, processing });
    if (status !== 'ended') {
      report.problem = `still ${status} — ${processing} request(s) unfinished; nothing to harvest yet`;
      return;
    }
    for await (const entry of await batches.results(report.batchId)) {
      const answer = toExtraction(entry);
      answers.set(answer.id, betterOf(answer, answers.get(answer.id)));
      report.harvested += 1;
    }
  }

  for (const batchId of batchIds) {
    const report: BatchReport = { batchId, status: 'unknown', succeeded: 0, errored: 0, processing: 0, harvested: 0 };
    reports.push(report);
    await readBatch(report).catch((failure: unknown) => {
      report.problem = messageOf(failure);
    });
  }
  return { reports, answers: [...answers.values()] };
}
