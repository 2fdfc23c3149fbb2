import { isNothingThere } from '../../../shared/facts/fieldValues';
import type { HistoryKind, RecordSave } from '../../../shared/types/facts/history';
import { inTransaction } from '../../db/database';
import { deleteFactsByIds, listFactsForSubject } from '../../db/queries/facts/bibleFacts';
import { byActor } from '../../db/queries/facts/factHistory';
import { listFactHistoryById } from '../../db/queries/facts/factHistoryEntries';
import { getRecordSave, latestRecordSave, listRecordSaves } from '../../db/queries/history/recordSaves';
import type { GraphClient } from '../graph/GraphClient';
import { RESTORE_WRITERS } from './recordWriters';
import { tellMerges } from './restoredLists';
import { planRestore } from './restorePlan';

/**
 * A field that nobody had filled at the save is open to readings again, as it was then. One that somebody but the author
 * has filled since stays closed: she would get back what she has just sent away.
 */
function reopenFields(kind: HistoryKind, ref: string, saveId: string, restoredFields: readonly string[]): void {
  const saves = listRecordSaves(kind, ref);
  const place = saves.findIndex(({ id }) => id === saveId);
  const [save, ...laterSaves] = saves.slice(place);
  const filledByOthers = laterSaves.filter(({ who }) => who !== 'author').flatMap(({ changedFields }) => changedFields);
  const wasMadeSince = (factId: string): boolean => {
    const [first] = listFactHistoryById(factId);
    return save !== undefined && first?.act === 'created' && first.at >= save.savedAt;
  };
  const factIds = listFactsForSubject(kind, ref)
    .filter(({ field, origin, assertedValue }) => {
      const isCleared = origin === 'authored' && isNothingThere(assertedValue);
      return isCleared && restoredFields.includes(field) && !filledByOthers.includes(field);
    })
    .map(({ id }) => id)
    .filter(wasMadeSince);
  deleteFactsByIds(factIds, byActor('human', 'restored'));
}

/** Puts a record back to one of its saves, and answers the save that this is. Null when nothing differed. */
export async function restoreSave(
  graph: GraphClient,
  kind: HistoryKind,
  ref: string,
  saveId: string,
  mediaRoot?: string,
): Promise<RecordSave | null> {
  const { data, edits, images, preview } = planRestore(kind, ref, saveId, mediaRoot);
  if (preview.changes.length === 0) return null;
  const lastSave = latestRecordSave(kind, ref);
  const hasOtherPictures = preview.changes.some(({ field }) => field === 'images');
  const graphUpdate = RESTORE_WRITERS[kind](graph, ref, { data, edits, images: hasOtherPictures ? images : undefined });
  // Committed by now. After the wait for the graph, another save may be the newest.
  const newest = latestRecordSave(kind, ref);
  const restoredSave = newest?.source === 'restored' && newest.id !== lastSave?.id ? newest : null;
  const save = getRecordSave(saveId);
  if (restoredSave && save) inTransaction(() => tellMerges(save, ref));
  reopenFields(
    kind,
    ref,
    saveId,
    preview.changes.map(({ field }) => field),
  );
  await graphUpdate;
  return restoredSave;
}
