import { readFileSync } from 'node:fs';
import { valueAt } from '../../../../../shared/common/unknownValues';
import type { IngestionRun } from '../../../../../shared/types/ingestion/ingestionRun';
import { getDocument } from '../../../../db/queries/facts/documents';
import { getRun } from '../../../../db/queries/ingestion/ingestionRuns';
import { listSentBatches, type SentBatch } from '../../../../db/queries/ingestion/sentBatches';
import { countIn, withCopyOfSeries } from '../../../kit/realSeries';

/** What the harvest learns of a run before it writes anything. */

export interface RunPeek extends IngestionRun {
  /** Those whose answers the application has yet to fetch. */
  sent: SentBatch[];
  candidatesOnRun: number;
  documentTitle: string | null;
}

export const peekRun = (dbPath: string, runId: string): Promise<RunPeek | null> =>
  withCopyOfSeries(dbPath, () => {
    const run = getRun(runId);
    if (!run) return null;
    const documentTitle = getDocument(run.documentId ?? '')?.title ?? null;
    const sent = listSentBatches().filter(
      ({ taskId, provider, purpose }) =>
        taskId === runId && provider === 'anthropic' && valueAt(purpose, 'lane') === 'extraction',
    );
    return { ...run, sent, documentTitle, candidatesOnRun: countIn('ingestion_candidates WHERE run_id = ?', runId) };
  });

const SUBMISSION = /extraction-submitted — batch (msgbatch_[A-Za-z0-9]+) created/g;

/** In the order of submission: the first pass, then the second look at what that was unsure of. */
export const readBatchIdsFromLog = (logPath: string): string[] => [
  ...new Set(Array.from(readFileSync(logPath, 'utf8').matchAll(SUBMISSION), ([, id = '']) => id)),
];
