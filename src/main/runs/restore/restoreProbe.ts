import { type HistoryKind, isPictured, type RecordSave } from '../../../shared/types/history';
import { initDatabase } from '../../db/database';
import { listRecordSaves } from '../../db/queries/history/recordSaves';
import { listEntityImages } from '../../db/queries/pictures/entityImages';
import { GraphClient } from '../../services/graph/GraphClient';
import { mediaRootFor } from '../../services/pictures/mediaStore';
import { restoreSave } from '../../services/restore/restore';
import { previewRestore } from '../../services/restore/restorePlan';
import { rebuildGraphReplacingAll } from '../../services/series/GraphRebuilder';
import { requireDatabaseAt } from '../kit/realSeries';

const fullText = (failure: unknown): string =>
  failure instanceof Error ? (failure.stack ?? failure.message) : String(failure);

function picturesOf(kind: string, ref: string): string {
  if (!isPictured(kind)) return '-';
  const pictures = listEntityImages(kind, ref).map(
    ({ fileName, caption, sortIndex }) => `${fileName}:${JSON.stringify(caption)}@${sortIndex}`,
  );
  return pictures.join(' | ') || '(none)';
}

const changesOf = ({ source, changedFields }: RecordSave): string => `${source} [${changedFields.join()}]`;

function previewOf(kind: HistoryKind, ref: string, saveId: string, media: string): string {
  try {
    const { changes, skippedPictures } = previewRestore(kind, ref, saveId, media);
    return `changes [${changes.map(({ field }) => field).join()}] skippedPictures ${skippedPictures.length}`;
  } catch (failure) {
    return `THREW ${failure instanceof Error ? failure.message : failure}`;
  }
}

async function restore(graph: GraphClient, kind: HistoryKind, ref: string, saveId: string, media: string) {
  const before = listRecordSaves(kind, ref).length;
  try {
    const restored = await restoreSave(graph, kind, ref, saveId, media);
    console.log(`  RESTORE returned ${restored ? changesOf(restored) : 'null (nothing written)'}`);
  } catch (failure) {
    console.log(`  RESTORE THREW ${fullText(failure)}`);
  }
  const saves = listRecordSaves(kind, ref);
  const last = saves.at(-1);
  console.log(`  saves ${before} → ${saves.length}; last ${last ? changesOf(last) : '(none)'}`);
  console.log(`  pictures after: ${picturesOf(kind, ref)}`);
}

/**
 * Shows the History of one record in the series file that is named to it, and what going back to each save would
 * change. Asked to, it goes back to one of them: in place, as the editor would.
 */
export async function runRestoreProbe(): Promise<0 | 1> {
  const { KELMO_RESTORE_PROBE_DB: dbPath = '', KELMO_RESTORE_PROBE_SAVE: saveId = '' } = process.env;
  const { KELMO_RESTORE_PROBE_KIND = 'character', KELMO_RESTORE_PROBE_REF: ref = '' } = process.env;
  // Another kind has no entries, which is then what the probe shows.
  const kind = KELMO_RESTORE_PROBE_KIND as HistoryKind;
  const graph = new GraphClient();
  try {
    requireDatabaseAt(dbPath);
    initDatabase(dbPath);
    await graph.open();
    await graph.initSchema();
    await rebuildGraphReplacingAll(graph);
    const media = mediaRootFor(dbPath);
    console.log(`PROBE ${kind} "${ref}" · db ${dbPath} · media ${media}`);
    console.log(`  pictures now: ${picturesOf(kind, ref)}`);
    for (const { id, savedAt, source, act, changedFields } of listRecordSaves(kind, ref)) {
      const note = act === null ? '' : ` note:${act}`;
      const preview = act === null ? ` → preview ${previewOf(kind, ref, id, media)}` : '';
      console.log(`  save ${id} ${savedAt} ${source}${note} [${changedFields.join()}]${preview}`);
    }
    if (saveId !== '') await restore(graph, kind, ref, saveId, media);
    return 0;
  } catch (failure) {
    console.log(`PROBE threw ${fullText(failure)}`);
    return 1;
  } finally {
    await graph.close();
  }
}
