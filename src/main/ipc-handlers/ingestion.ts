import { currentDatabasePath, hasSeries, runInSeriesContext } from '../db/database';
import { listCandidateIds, listCandidateRows } from '../db/queries/ingestion/candidateRows';
import * as candidates from '../db/queries/ingestion/candidates';
import { listSentBatches } from '../db/queries/ingestion/sentBatches';
import { assembleDraftAudit } from '../services/audits/draftAudit';
import { closeBrokenOffRuns, listRunsAsTold } from '../services/ingestion/brokenOffRuns';
import { pruneUnrelated, ruleOnCandidates } from '../services/ingestion/bulkReview';
import { detectionCounts, runChapterSpineDetection } from '../services/ingestion/chapterSpineRun';
import { seedDevCandidates } from '../services/ingestion/devSeed';
import { promotePreflight } from '../services/ingestion/promotion';
import { openCandidate } from '../services/ingestion/promotion/openCandidate';
import { prepareImport, whoFor } from '../services/ingestion/sourceAuthor';
import { listStoredTexts } from '../services/ingestion/storedTexts';
import { promoteApproved } from '../services/ingestion/tasks/promotionTask';
import { type RunContext, requireOpenSeries } from '../services/ingestion/tasks/runContext';
import { resolveGenerationForIngest, seriesInForce } from '../services/writing/runs/writingRunIngest';
import { getHandlerContext, handle, onSeriesSwitched, pinToSeries } from './frame';
import { runRoot } from './writingRuns';

/** What speaks to a provider brings its client along, which start-up shouldn't wait for. */
const readingTask = () => import('../services/ingestion/tasks/readingTask');
const corpusTasks = () => import('../services/ingestion/tasks/corpusTasks');
const lateAnswers = () => import('../services/ingestion/tasks/lateAnswers');
const runDoors = () => import('./runDoors');

const SOURCE_FILTERS = [
  { name: 'Text', extensions: ['txt', 'md', 'markdown'] },
  { name: 'HTML export (raw — see the warning)', extensions: ['html', 'htm'] },
  { name: 'All Files', extensions: ['*'] },
];

/** The given file, or one that the author picks; null when there is none that may be read. */
async function pickSource(sourcePath?: string): Promise<string | null> {
  const { window } = getHandlerContext();
  const path = sourcePath || (await window.chooseFile({ filters: SOURCE_FILTERS }));
  return path && (await (await runDoors()).admitSource(window, path)) ? path : null;
}

async function runContext(activity: Parameters<typeof requireOpenSeries>[0]): Promise<RunContext> {
  requireOpenSeries(activity);
  const pinned = pinToSeries();
  const { window, graphClient } = getHandlerContext();
  return { pinned, graph: graphClient, asks: (await runDoors()).windowAsks(window) };
}

/** Follows each opening of a series, once nothing waits for it. */
export async function takeUpBrokenOffWork(): Promise<void> {
  if (!hasSeries()) return;
  closeBrokenOffRuns();
  if (listSentBatches().length === 0) return;
  const pinned = pinToSeries();
  await (await lateAnswers()).fetchLateAnswers({ pinned, graph: getHandlerContext().graphClient });
}

export function registerIngestionChannels(): void {
  onSeriesSwitched(() => void takeUpBrokenOffWork());
  handle('ingestion:pickSource', () => pickSource());
  handle('authorship:prepareImport', async (sourcePath) => {
    requireOpenSeries('importing');
    const filePath = await pickSource(sourcePath);
    return filePath ? prepareImport(filePath) : null;
  });
  handle('documents:whoFor', whoFor);
  handle('documents:stored', () => (hasSeries() ? runInSeriesContext(currentDatabasePath(), listStoredTexts) : []));
  handle('ingestion:preflight', async (...request) => {
    const { pinned } = await runContext('ingesting');
    return pinned(async () => (await readingTask()).priceReading(...request));
  });
  handle('ingestion:runFunnel', async (sourcePath, options = {}) => {
    const context = await runContext('ingesting');
    if (options.generation) {
      const request = { ...options.generation, root: runRoot().root };
      const generation = await context.pinned(() => resolveGenerationForIngest({ ...request, ...seriesInForce() }));
      return (await readingTask()).readGeneratedProse(context, generation, options);
    }
    const filePath = sourcePath || options.documentId ? (sourcePath ?? '') : await pickSource();
    return filePath === null ? null : (await readingTask()).readSource(context, filePath, options);
  });
  handle('ingestion:consolidate', async () => {
    const context = await runContext('consolidating');
    return (await corpusTasks()).consolidateDuplicates(context);
  });
  handle('ingestion:infer', async (again) => {
    const context = await runContext('inferring');
    return (await corpusTasks()).inferCharacterDepth(context, again);
  });
  handle('ingestion:detectChapters', async () => {
    requireOpenSeries('detecting chapters');
    const summary = await pinToSeries()(runChapterSpineDetection);
    console.log(`[ingestion:detectChapters] ${detectionCounts(summary)}`);
    return summary;
  });

  handle('ingestion:listCandidates', listCandidateRows);
  handle('ingestion:listCandidateIds', listCandidateIds);
  handle('ingestion:getCandidate', openCandidate);
  handle('ingestion:updateCandidate', candidates.updateCandidate);
  handle('ingestion:updateStatus', candidates.updateCandidateStatus);
  handle('ingestion:updateStatusBulk', (ids, status) => ruleOnCandidates(Array.isArray(ids) ? ids : [], status));
  handle('ingestion:prune', pruneUnrelated);
  handle('ingestion:seedDev', seedDevCandidates);
  handle('ingestion:promotePreflight', promotePreflight);
  handle('ingestion:promote', () => promoteApproved({ graph: getHandlerContext().graphClient, pinned: pinToSeries() }));

  handle('ingestion:listRuns', listRunsAsTold);
  handle('ingestion:draftAudit', (runId) => assembleDraftAudit(runId));
}
