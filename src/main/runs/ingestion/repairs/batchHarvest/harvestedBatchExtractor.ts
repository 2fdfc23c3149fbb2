import type Anthropic from '@anthropic-ai/sdk';
import { messageOf } from '../../../../../shared/common/unknownValues';
import type { ChunkExtraction } from '../../../../../shared/types/ingestion/extraction';
import type { LaneProgress } from '../../../../services/ai/laneProgress';
import { claudeClient } from '../../../../services/ai/providerClients';
import type { Extractor } from '../../../../services/ingestion/reading/extraction';
import { betterOf, emptyExtraction, toExtraction } from '../../../../services/lanes/extraction';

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

/** Asks no model: it reads what batches have answered already. It never submits, cancels or deletes one. */
export class HarvestedBatchExtractor implements Extractor {
  readonly reports: BatchReport[] = [];

  constructor(
    private readonly batchIds: readonly string[],
    private readonly client: Anthropic = claudeClient(),
  ) {}

  /** A chunk that no batch has answered says nothing, and so keeps the proposals it has. */
  async extract(
    chunks: readonly { id: string }[],
    _book?: unknown,
    _known?: unknown,
    _prior?: unknown,
    progress: LaneProgress = {},
  ): Promise<ChunkExtraction[]> {
    const answers = new Map<string, ChunkExtraction>();
    for (const batchId of this.batchIds) {
      const report: BatchReport = { batchId, status: 'unknown', succeeded: 0, errored: 0, processing: 0, harvested: 0 };
      this.reports.push(report);
      try {
        await this.readBatch(report, answers, progress);
      } catch (failure) {
        report.problem = messageOf(failure);
      }
    }
    return chunks.map(({ id }) => answers.get(id) ?? emptyExtraction(id));
  }

  private async readBatch(report: BatchReport, answers: Map<string, ChunkExtraction>, { onProgress }: LaneProgress) {
    const { batchId } = report;
    const { batches } = this.client.messages;
    const { processing_status: status, request_counts: counts } = await batches.retrieve(batchId);
    const { succeeded = 0, errored = 0, processing = 0 } = { ...counts };
    Object.assign(report, { status, succeeded, errored, processing });
    if (status !== 'ended') {
      report.problem = `still ${status} — ${processing} request(s) unfinished; nothing to harvest yet`;
      return onProgress?.('harvest', `batch ${batchId} ${status} — skipped`, batchId);
    }
    for await (const entry of await batches.results(batchId)) {
      const answer = toExtraction(entry);
      answers.set(answer.id, betterOf(answer, answers.get(answer.id)));
      report.harvested += 1;
    }
    onProgress?.('harvest', `batch ${batchId} — harvested ${report.harvested} result(s)`, batchId);
  }
}
