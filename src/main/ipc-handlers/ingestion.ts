import { currentDatabasePath, hasSeries, runInSeriesContext } from '../db/database';
import { listCandidateRows } from '../db/queries/ingestion/candidateRows';
import * as candidates from '../db/queries/ingestion/candidates';
import { listRuns } from '../db/queries/ingestion/ingestionRuns';
import { detectionCounts, runChapterSpineDetection } from '../services/ingestion/chapters/chapterSpineRun';
import { pruneUnrelated, ruleOnCandidates } from '../services/ingestion/bulkReview';
import { seedDevCandidates } from '../services/ingestion/devSeed';
import { promotePreflight } from '../services/ingestion/promotion';
import { prepareImport, whoFor } from '../services/ingestion/sourceAuthor';
import { listStoredTexts } from '../services/ingestion/storedTexts';
import { consolidateDuplicates, inferCharacterDepth } from '../services/ingestion/tasks/corpusTasks';
import { promoteApproved } from '../services/ingestion/tasks/promotionTask';
import { priceReading, readSource } from '../services/ingestion/tasks/readingTask';
import { type RunContext, requireOpenSeries } from '../services/ingestion/tasks/runContext';
import { getHandlerContext, handle, runPinnedToSeries } from './frame';
import { admitSource, windowAsks } from './runDoors';

const SOURCE_FILTERS = [
  { name: 'Text', extensions: ['txt', 'md', 'markdown'] },
  { name: 'HTML export (raw — see the warning)', extensions: ['html', 'htm'] },
  { name: 'All Files', extensions: ['*'] },
];

/** The given file, or one that the author picks; null when there is none that may be read. */
async function pickSource(given?: string): Promise<string | null> {
  const { window } = getHandlerContext();
  const path = given || (await window.chooseFile({ filters: SOURCE_FILTERS }));
  return path && (await admitSource(window, path)) ? path : null;
}

/** For a run in the series that is in force now. */
function runContext(): RunContext {
  const { window, graphClient } = getHandlerContext();
  const series = currentDatabasePath();
  return { asks: windowAsks(window), graph: graphClient, pinned: (job) => runPinnedToSeries(series, job) };
}

export function registerIngestionChannels(): void {
  handle('ingestion:pickSource', () => pickSource());
  handle('authorship:prepareImport', async (given) => {
    requireOpenSeries('importing');
    const filePath = await pickSource(given);
    return filePath ? prepareImport(filePath) : null;
  });
  handle('documents:whoFor', whoFor);
  handle('documents:stored', () => (hasSeries() ? runInSeriesContext(currentDatabasePath(), listStoredTexts) : []));
  handle('ingestion:preflight', priceReading);
  handle('ingestion:runFunnel', async (given, options = {}) => {
    requireOpenSeries('ingesting');
    const filePath = given || options.documentId ? (given ?? '') : await pickSource();
    return filePath === null ? null : readSource(runContext(), filePath, options);
  });
  handle('ingestion:consolidate', () => consolidateDuplicates(runContext()));
  handle('ingestion:infer', () => inferCharacterDepth(runContext()));
  handle('ingestion:detectChapters', async () => {
    requireOpenSeries('detecting chapters');
    const summary = await runContext().pinned(runChapterSpineDetection);
    console.log(`[ingestion:detectChapters] ${detectionCounts(summary)}`);
    return summary;
  });

  handle('ingestion:listCandidates', listCandidateRows);
  handle('ingestion:getCandidate', candidates.getCandidate);
  handle('ingestion:updateCandidate', candidates.updateCandidate);
  handle('ingestion:updateStatus', candidates.updateCandidateStatus);
  handle('ingestion:updateStatusBulk', (ids, status) => ruleOnCandidates(Array.isArray(ids) ? ids : [], status));
  handle('ingestion:prune', pruneUnrelated);
  handle('ingestion:seedDev', seedDevCandidates);
  handle('ingestion:promotePreflight', promotePreflight);
  handle('ingestion:promote', () => promoteApproved(runContext()));

  handle('ingestion:listRuns', () => listRuns());
}
