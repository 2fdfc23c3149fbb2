import type { HistoryKind, RecordSave } from '../../../shared/types/facts/history';
import { latestRecordSave } from '../../db/queries/history/recordSaves';
import type { GraphClient } from '../graph/GraphClient';
import { RESTORE_WRITERS } from './recordWriters';
import { planRestore } from './restorePlan';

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
  const last = latestRecordSave(kind, ref);
  const hasOtherPictures = preview.changes.some(({ field }) => field === 'images');
  const mirrored = RESTORE_WRITERS[kind](graph, ref, { data, edits, images: hasOtherPictures ? images : undefined });
  // Committed by now. After the wait for the graph, another save may be the newest.
  const newest = latestRecordSave(kind, ref);
  await mirrored;
  return newest?.source === 'restored' && newest.id !== last?.id ? newest : null;
}
