import { currentDatabasePath } from '../db/database';
import { declareAuthorship, offerReflag, resolveAuthorship, takeBackIntoCanon } from '../db/queries/facts/authorship';
import {
  ratifyFactsByIds,
  setFactCanonical,
  setFactRatified,
  setFactsCanonicalByIds,
} from '../db/queries/facts/bibleFacts';
import { listFactHistory, listFactHistoryById } from '../db/queries/facts/factHistoryEntries';
import { assembleSubjectQueue, setSubjectsCanonicalByIds } from '../db/queries/facts/subjectQueue';
import {
  assembleBibleFacts,
  assembleRatificationQueueInSlices,
  listMatchedFactIds,
  listRatificationRows,
  offerMigrationCanonPull,
} from '../services/facts/bibleFacts';
import { assembleEarlierValues, assembleRetconLedger } from '../services/facts/retconLedger';
import { notedWrite } from '../services/history/notedWrites';
import { acceptProposedFactRows } from '../services/ingestion/inference/factAcceptance';
import { getHandlerContext, handle, handleSeriesWrite, runPinnedToSeries } from './frame';

export function registerBibleChannels(): void {
  handle('bible:assembleFacts', assembleBibleFacts);
  handle('bible:ratifyFact', ({ id, ratified }) => setFactRatified(id, ratified, 'human'));
  handle('bible:setFactCanonical', ({ id, inCanon, actor }) => setFactCanonical(id, inCanon, actor));
  handle('bible:acceptProposedFact', ({ factId }) =>
    runPinnedToSeries(currentDatabasePath(), () =>
      notedWrite('accept', () => acceptProposedFactRows(getHandlerContext().graphClient, factId)),
    ),
  );
  handle('bible:assembleRatificationQueue', (filter) => assembleRatificationQueueInSlices(filter));
  handle('bible:ratificationRows', (filter) => listRatificationRows(filter));
  handle('bible:matchedFactIds', (filter) => listMatchedFactIds(filter));
  handle('bible:ratifyFactsBulk', ({ ids, ratified }) => ratifyFactsByIds(ids, ratified, 'human'));
  handle('bible:setFactsCanonicalBulk', ({ ids, inCanon, actor }) => setFactsCanonicalByIds(ids, inCanon, actor));
  handle('bible:migrationCanonOffer', offerMigrationCanonPull);
  handle('bible:assembleSubjectQueue', (filter) => assembleSubjectQueue(filter));
  handleSeriesWrite('bible:setSubjectsCanonicalBulk', ({ ids, inCanon, actor }) =>
    notedWrite('canon', () => setSubjectsCanonicalByIds(ids, inCanon, actor)),
  );
  handle('bible:supersededFor', ({ subjectKind, subjectRef }) => assembleEarlierValues(subjectKind, subjectRef));
  handle('bible:retconLedger', (filter) => assembleRetconLedger(filter));

  handle('history:factEntries', ({ kind, ref, field }) => listFactHistory(kind, ref, field));
  handle('history:factEntriesById', listFactHistoryById);

  handle('authorship:get', resolveAuthorship);
  handle('authorship:declare', declareAuthorship);
  handle('authorship:reflagOffer', offerReflag);
  handle('authorship:reflagApply', ({ ids, actor }) => setFactsCanonicalByIds(ids, false, actor));
  handle('authorship:reflagUndo', ({ ids, actor }) => takeBackIntoCanon(ids, actor));
}
