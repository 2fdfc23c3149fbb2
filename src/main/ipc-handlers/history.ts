/*
 * Shows a record's history and brings earlier states or deleted records back. Each channel that
 * takes a kind first has it checked by historyKind. Previews are plain requests; the three that
 * restore or put back are series writes, wrapped in logged so that a refusal leaves a trace and
 * still reaches the page.
 */
import { type HistoryKind, isHistoryKind } from '../../shared/types/facts/history';
import { currentDatabasePath } from '../db/database';
import { failureMessage } from '../services/app/failureMessage';
import { createLogger } from '../services/app/logger';
import { listDeletedRecords, readRecordHistory } from '../services/history/readHistory';
import { putBackDisowned } from '../services/identity/putBackDisowned';
import { mediaRootFor } from '../services/pictures/mediaStore';
import { bringBack, previewBringBack } from '../services/restore/bringBack';
import { restoreSave } from '../services/restore/restore';
import { previewRestore } from '../services/restore/restorePlan';
import { getHandlerContext, handle, handleSeriesWrite } from './frame';
import { withRebuild } from './identity';

const log = createLogger('IPC');

/**
 * Worked out anew at each use, because it follows the series in force. A write pinned to one
 * series thus gets that series' media, even if the author has opened another.
 */
const mediaRoot = (): string => mediaRootFor(currentDatabasePath());

/**
 * Narrows the page's text to a HistoryKind, and throws with the channel's name when the kind has
 * no history.
 */
function historyKind(channel: string, kind: string): HistoryKind {
  if (!isHistoryKind(kind)) throw new Error(`${channel} — "${kind}" has no History`);
  return kind;
}

/** Logs why a write was refused, and refuses it all the same. */
async function logged<T>(act: string, write: () => Promise<T>): Promise<T> {
  try {
    // The await is needed: returning the bare promise would let a rejection slip past the catch,
    // and nothing would be logged.
    return await write();
  } catch (failure) {
    log.warn(`${act} — refused: ${failureMessage(failure)}`);
    throw failure;
  }
}

export function registerHistoryChannels(): void {
  handle('history:listFor', ({ kind, ref }) => readRecordHistory(historyKind('history:listFor', kind), ref));

  handle('history:restorePreview', ({ kind, ref, saveId }) => {
    const preview = previewRestore(historyKind('history:restorePreview', kind), ref, saveId, mediaRoot());
    // Only field names reach the log, not their contents: changes to title and notes appear as
    // [title,notes].
    const fields = preview.changes.map(({ field }) => field).join();
    log.info(`history:restorePreview ${kind} "${ref}" save=${saveId} changes=[${fields}]`);
    return preview;
  });

  // The kind is checked before the start is logged, so a start line means the kind was accepted. A
  // start line without a "wrote" line after it points to a refused or unfinished restore.
  handleSeriesWrite('history:restore', ({ kind, ref, saveId }) => {
    const recordKind = historyKind('history:restore', kind);
    const act = `history:restore ${kind} "${ref}"`;
    log.info(`${act} save=${saveId} — start`);
    return logged(act, async () => {
      const save = await restoreSave(getHandlerContext().graphClient, recordKind, ref, saveId, mediaRoot());
      // A restore may end without a save; the log then says NOTHING and the page receives that
      // empty result.
      log.info(`${act} — wrote ${save ? `${save.source} [${save.changedFields.join()}]` : 'NOTHING'}`);
      return save;
    });
  });

  handle('history:listDeleted', () => {
    const deleted = listDeletedRecords();
    log.info(`history:listDeleted — ${deleted.length} (${deleted.filter(({ disowned }) => disowned).length} disowned)`);
    return deleted;
  });

  handle('history:bringBackPreview', ({ kind, ref }) =>
    previewBringBack(historyKind('history:bringBackPreview', kind), ref, mediaRoot()),
  );

  handleSeriesWrite('history:bringBack', ({ kind, ref }) => {
    const recordKind = historyKind('history:bringBack', kind);
    const act = `history:bringBack ${kind} "${ref}"`;
    // The context and the media root are fetched inside the function, so a failure there is logged
    // like one from bringBack itself.
    return logged(act, async () => {
      const name = await bringBack(getHandlerContext().graphClient, recordKind, ref, mediaRoot());
      log.info(`${act} — back as "${name}"`);
      return name;
    });
  });

  handleSeriesWrite('history:putBackProposed', ({ kind, ref }) => {
    const recordKind = historyKind('history:putBackProposed', kind);
    const act = `history:putBackProposed ${kind} "${ref}"`;
    return logged(act, async () => {
      // putBackDisowned is called within the logged function, so its failure is caught too,
      // whether it comes from the call or from the rebuild.
      const { name } = await withRebuild(putBackDisowned(recordKind, ref));
      log.info(`${act} — back as proposed (non-canon)`);
      return name;
    });
  });
}
