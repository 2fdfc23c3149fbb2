/*
 * Detects chapters, approves what is pending and promotes the queue, in that order, and ends with
 * 0 even when the promotion lists errors, which are printed.
 */
import { runChapterSpineDetection } from '../../../services/ingestion/chapterSpineRun';
import { printLines, repairSeries } from '../../kit/realSeries';
import { approveAllPending } from '../kit/seeds';
import { errorLines, promotedText, promoteQueue } from './promotionSteps';

/** What a series yields when its chapters are detected and everything that was read is accepted. */
export const runPromoteSeries = (dbPath: string): Promise<0> =>
  repairSeries(dbPath, {}, async () => {
    const { documentsScanned, documentsWithSpine, chaptersCreated, chaptersUpdated } = await runChapterSpineDetection();
    // The approval takes place while the second line is being built. It has to stay ahead of
    // promoteQueue, which promotes what is approved.
    printLines([
      `PROMOTE_SERIES chapters: scanned=${documentsScanned} withSpine=${documentsWithSpine} created=${chaptersCreated} updated=${chaptersUpdated}`,
      `PROMOTE_SERIES approved ${approveAllPending()} pending candidate(s)`,
    ]);
    const summary = await promoteQueue();
    printLines([
      `PROMOTE_SERIES promoted ${promotedText(summary)}`,
      ...errorLines('PROMOTE_SERIES first errors', summary, 8),
    ]);
    return 0 as const;
  });
