import { subjectQueueId } from '../../../shared/facts/subjectQueueId';
import {
  type DeletedRecord,
  type HistoryKind,
  isHistoryKind,
  type RecordHistory,
} from '../../../shared/types/facts/history';
import { hasSeries } from '../../db/database';
import { listLatestDeletedNotes, listRecordSaves } from '../../db/queries/history/recordSaves';
import { fieldsOf, savedNameOf } from '../../db/queries/history/savedChanges';
import { recordExists, savedRowOf } from '../../db/queries/history/savedForms';
import { disownedRuns } from '../../db/queries/identity/disownedNames';

export function readRecordHistory(kind: HistoryKind, ref: string): RecordHistory {
  const row = savedRowOf(kind, ref);
  return { entries: listRecordSaves(kind, ref), now: row && fieldsOf(row) };
}

/** What was deleted and can be brought back, newest first. A deleted event is not among it. */
export function listDeletedRecords(): DeletedRecord[] {
  if (!hasSeries()) return [];
  const disowned = disownedRuns();
  return listLatestDeletedNotes().flatMap((note) => {
    const { subjectKind: kind, subjectRef: ref, savedAt: deletedAt } = note;
    if (!isHistoryKind(kind)) return [];
    const name = savedNameOf(note);
    return {
      kind,
      ref,
      name,
      deletedAt,
      disowned: disowned.has(subjectQueueId(kind, name)),
      nameTakenNow: recordExists(kind, ref),
    };
  });
}
