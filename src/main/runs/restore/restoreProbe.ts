/*
 * Prints the saves and pictures of one record in a series file chosen by environment variables,
 * with a preview of what restoring a save would change. Without a save id the listing runs through
 * withCopyOfSeries and ends with 0. With one, the same listing comes first, now through
 * withBackedUpSeries, and then that save is restored and the record is read again to show the
 * effect. A restore that throws gives exit code 1, while a preview that throws is only printed.
 */
import { type HistoryKind, isPictured, type RecordSave } from '../../../shared/types/facts/history';
import { listRecordSaves } from '../../db/queries/history/recordSaves';
import { listEntityImages } from '../../db/queries/pictures/entityImages';
import type { GraphClient } from '../../services/graph/GraphClient';
import { mediaRootFor } from '../../services/pictures/mediaStore';
import { restoreSave } from '../../services/restore/restore';
import { previewRestore } from '../../services/restore/restorePlan';
import { traceOf, withBackedUpSeries, withCopyOfSeries, withFilledGraph } from '../kit/realSeries';

/**
 * Gives one line of text for a record's pictures: '-' when the kind has none by nature, '(none)'
 * when the list is empty and the join therefore yields an empty string. Captions go through
 * JSON.stringify so that quotes and line breaks stay visible on one line.
 */
function picturesOf(kind: string, ref: string): string {
  if (!isPictured(kind)) return '-';
  const pictures = listEntityImages(kind, ref).map(
    ({ fileName, caption, sortIndex }) => `${fileName}:${JSON.stringify(caption)}@${sortIndex}`,
  );
  return pictures.join(' | ') || '(none)';
}

const changesOf = ({ source, changedFields }: RecordSave): string => `${source} [${changedFields.join()}]`;

/**
 * A failure is turned into text here, so one save that cannot be previewed does not stop the
 * listing of the saves after it.
 */
function previewOf(kind: HistoryKind, ref: string, saveId: string, media: string): string {
  try {
    const { changes, skippedPictures } = previewRestore(kind, ref, saveId, media);
    return `changes [${changes.map(({ field }) => field).join()}] skippedPictures ${skippedPictures.length}`;
  } catch (failure) {
    return `THREW ${failure instanceof Error ? failure.message : failure}`;
  }
}

/**
 * The saves are counted before the attempt and read again after it, also when it threw, so the
 * output shows whether a failed restore still left something behind. A null answer counts as
 * success with nothing written and keeps code 0.
 */
async function restore(graph: GraphClient, kind: HistoryKind, ref: string, saveId: string, media: string) {
  const before = listRecordSaves(kind, ref).length;
  let code: 0 | 1 = 0;
  try {
    const restored = await restoreSave(graph, kind, ref, saveId, media);
    console.log(`  RESTORE returned ${restored ? changesOf(restored) : 'null (nothing written)'}`);
  } catch (failure) {
    console.log(`  RESTORE THREW ${traceOf(failure)}`);
    code = 1;
  }
  const saves = listRecordSaves(kind, ref);
  const last = saves.at(-1);
  console.log(`  saves ${before} → ${saves.length}; last ${last ? changesOf(last) : '(none)'}`);
  console.log(`  pictures after: ${picturesOf(kind, ref)}`);
  return code;
}

function printHistory(kind: HistoryKind, ref: string, media: string): void {
  console.log(`  pictures now: ${picturesOf(kind, ref)}`);
  for (const { id, savedAt, source, act, changedFields } of listRecordSaves(kind, ref)) {
    const note = act === null ? '' : ` note:${act}`;
    // Only a save whose act is null gets a preview; one with an act shows that act as a note
    // instead.
    const preview = act === null ? ` → preview ${previewOf(kind, ref, id, media)}` : '';
    console.log(`  save ${id} ${savedAt} ${source}${note} [${changedFields.join()}]${preview}`);
  }
}

/**
 * Shows the History of one record in the series file that is named to it, and what going back to each save would
 * change. Asked to, it goes back to one of them as the editor would; otherwise it reads a copy.
 */
export async function runRestoreProbe(): Promise<0 | 1> {
  const { KELMO_RESTORE_PROBE_DB: dbPath = '', KELMO_RESTORE_PROBE_SAVE: saveId = '' } = process.env;
  const { KELMO_RESTORE_PROBE_KIND = 'character', KELMO_RESTORE_PROBE_REF: ref = '' } = process.env;
  // Another kind has no entries, which is then what the probe shows.
  const kind = KELMO_RESTORE_PROBE_KIND as HistoryKind;
  async function probe(graph: GraphClient): Promise<0 | 1> {
    const media = mediaRootFor(dbPath);
    console.log(`PROBE ${kind} "${ref}" · db ${dbPath} · media ${media}`);
    printHistory(kind, ref, media);
    return saveId === '' ? 0 : restore(graph, kind, ref, saveId, media);
  }
  try {
    return await (saveId === '' ? withCopyOfSeries : withBackedUpSeries)(dbPath, () => withFilledGraph(probe));
  } catch (failure) {
    console.log(`PROBE threw ${traceOf(failure)}`);
    return 1;
  }
}
