import type Anthropic from '@anthropic-ai/sdk';
import type { ModelTiers } from '../../../../shared/ai/constants';
import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import { runClaudeBatch } from '../../ai/anthropic/claudeBatch';
import { modelTiers, resolveApiKey } from '../../ai/apiKey';
import type { BatchJob } from '../../ai/batchRun';
import { runGeminiBatch } from '../../ai/gemini/geminiBatch';
import type { LaneProgress } from '../../ai/laneProgress';
import { claudeClient } from '../../ai/providerClients';
import { requireGeminiKey } from '../laneRequest';
import { toExtraction, toGeminiExtraction } from './answer';
import { ChunkExtractor, type ExtractionPass } from './passes';

abstract class BatchExtractor extends ChunkExtractor {
  protected async runBatch<Row>(
    { model, asks, progress }: ExtractionPass,
    send: (job: BatchJob<Row>) => Promise<Row[]>,
    readRow: (row: Row) => ChunkExtraction,
  ): Promise<ChunkExtraction[]> {
    progress.onModel?.(model);
    const extractions = new Map<Row, ChunkExtraction>();
    const rows = await send({
      label: 'extraction',
      model,
      asks,
      progress,
      narration: { subject: 'batch', noun: 'request', submitted: 'extraction-submitted', polling: 'polling' },
      onRows(ended) {
        for (const row of ended) {
          const extraction = readRow(row);
          extractions.set(row, extraction);
          // Another batch or the second pass may yet fail.
          if (!extraction.failed) progress.onChunkExtracted?.(extraction);
        }
      },
    });
    return rows.map((row) => extractions.get(row) ?? readRow(row));
  }

  protected reportSkippedEscalation(model: string, progress: LaneProgress): void {
    progress.onProgress?.(
      'extract',
      `escalation skipped — your stronger tier is the same model (${model}), so a second pass would ask the same model the same question and be billed again`,
    );
  }
}

export class SonnetBatchExtractor extends BatchExtractor {
  protected readonly provider = 'anthropic';

  constructor(
    private readonly client: Anthropic = claudeClient(),
    private readonly runTiers: ModelTiers = modelTiers('anthropic'),
  ) {
    super();
  }

  get extractionModel(): string {
    return this.runTiers.extraction;
  }

  get escalationModel(): string {
    return this.runTiers.escalation;
  }

  protected tiers(): ModelTiers {
    return this.runTiers;
  }

  protected runPass(pass: ExtractionPass): Promise<ChunkExtraction[]> {
    return this.runBatch(pass, (job) => runClaudeBatch(this.client, job), toExtraction);
  }
}

export class GeminiBatchExtractor extends BatchExtractor {
  protected readonly provider = 'google';

  constructor(
    private readonly apiKey: string | null = resolveApiKey('google'),
    private readonly runTiers?: ModelTiers,
  ) {
    super();
  }

  protected tiers(): ModelTiers {
    return this.runTiers ?? modelTiers('google');
  }

  protected runPass(pass: ExtractionPass): Promise<ChunkExtraction[]> {
    const apiKey = requireGeminiKey(this.apiKey);
    const displayName = `extract ${pass.book.title}`;
    return this.runBatch(pass, (job) => runGeminiBatch(apiKey, { ...job, displayName }), toGeminiExtraction);
  }
}
