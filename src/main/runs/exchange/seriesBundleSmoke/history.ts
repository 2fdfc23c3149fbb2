/*
 * Builds a small edit history in one series, sends the series through a bundle and checks that
 * saves, picture rows and media files arrive unchanged. The source is read once after its history
 * is written, and that reading is the yardstick for the later comparisons. The restore comes after
 * the comparisons of the imported series because it adds a save there. A last check reads the
 * source again.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ImageEdits } from '../../../../shared/types/records/image';
import { closeDatabase, initDatabase } from '../../../db/database';
import { listRecordSaves } from '../../../db/queries/history/recordSaves';
import { listEntityImages } from '../../../db/queries/pictures/entityImages';
import { importBundle } from '../../../services/exchange/bundle/importBundle';
import { writeBundle } from '../../../services/exchange/bundle/writeBundle';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { savedWrite } from '../../../services/history/savedWrites';
import { mediaRootFor } from '../../../services/pictures/mediaStore';
import { stageImageFile } from '../../../services/pictures/recordPictures';
import { saveCharacterEdits } from '../../../services/records/characters/characterEdits';
import { createCharacterRows } from '../../../services/records/characters/characters';
import { createSecretRows, saveSecretEdits } from '../../../services/records/secretGraph';
import { restoreSave } from '../../../services/restore/restore';
import { rebuildGraphReplacingAll } from '../../../services/series/GraphRebuilder';
import { withGraph } from '../../kit/graph';
import { paintPicture } from '../../kit/pictures';
import type { Recorder } from '../../kit/selfCheck';
import { plantSeries, queryFile } from '../fixtures';

/**
 * Spread as the first two arguments of the save, listing and restore calls; `as const` makes it a
 * fixed pair, which TypeScript needs to accept the spread.
 */
const ADA = ['character', 'Ada'] as const;

/**
 * The id and the time are among the columns, so a save that was made anew on import would count as
 * different. Ordering by id lets two databases be compared as JSON, whatever order their rows are
 * stored in.
 */
const historyOf = (dbPath: string): unknown[][] =>
  queryFile(
    dbPath,
    'SELECT id, subject_kind, subject_ref, source, act, changed_fields, snapshot, saved_at FROM record_saves ORDER BY id',
  );

/**
 * No row id is selected, so only what a picture row says is compared, in file name order.
 */
const picturesOf = (dbPath: string): string =>
  JSON.stringify(
    queryFile(dbPath, 'SELECT kind, ref, file_name, sort_index, caption FROM entity_images ORDER BY file_name'),
  );

/**
 * The query helpers used inside the job take no database handle, so they depend on the one opened
 * here. It is closed whether the job resolves or rejects, which lets the next series be opened in
 * its place.
 */
function withSeriesOpen<T>(dbPath: string, job: (graph: GraphClient) => Promise<T>): Promise<T> {
  initDatabase(dbPath);
  return withGraph(job).finally(closeDatabase);
}

/** Five saves, after which only an earlier save still names the first of two pictures. */
async function writeHistory(graph: GraphClient, media: string, incoming: string) {
  // The widths passed in, 1 and 3, make two different pictures and so two staged files.
  const stage = async (width: number) => (await stageImageFile(media, await paintPicture(incoming, width))).fileName;
  // The items are the full list of pictures the record should keep: a row left out of the list is
  // removed by the save.
  const saveAda = (changes: { occupation?: string }, items: ImageEdits['items']) =>
    saveCharacterEdits(graph, 'Ada', changes, undefined, 'yours', { edits: { items }, root: media });

  await savedWrite(...ADA, () => createCharacterRows(graph, { name: 'Ada', occupation: 'a painter' }));
  const [fileA, fileB] = [await stage(1), await stage(3)];
  await saveAda({}, [
    { fileName: fileA, caption: 'the first', sourceNote: '' },
    { fileName: fileB, caption: 'the second', sourceNote: '' },
  ]);
  // Read before the next edit adds another save. Check 27 restores this one, so it has to be the
  // save that holds both pictures.
  const saveWithBoth = listRecordSaves(...ADA).at(-1)?.id ?? '';
  // Pictures already on the record are named by row id, while new ones above are named by file.
  // Dropping the first item leaves only the second picture's row.
  const second = listEntityImages(...ADA).map(({ id, caption, sourceNote }) => ({ id, caption, sourceNote }));
  await saveAda({ occupation: 'an analyst' }, second.slice(1));
  await savedWrite('secret', 'The Heir', () =>
    createSecretRows(graph, { name: 'The Heir', content: 'Ada is the heir' }),
  );
  // The fifth save: three belong to Ada (created, two pictures added, occupation changed with one
  // picture dropped) and two to the secret (created, stakes changed).
  await saveSecretEdits(graph, 'The Heir', { stakes: 'the crown' });
  return { fileA, fileB, saveWithBoth };
}

export async function checkHistoryTravels({ ok }: Recorder, root: string): Promise<void> {
  const planted = await plantSeries(root, 'History', 'history', '');
  const source = planted.sourceDbPath;
  const media = mediaRootFor(source);
  const { fileA, fileB, saveWithBoth } = await withSeriesOpen(source, (graph) => writeHistory(graph, media, root));
  // Taken before the export, so checks 23 to 25 and the final check of the source all measure
  // against the same state.
  const [saves, pictures, files] = [historyOf(source), picturesOf(source), readdirSync(media)];
  const holdsTheSame = (dbPath: string): boolean => JSON.stringify(historyOf(dbPath)) === JSON.stringify(saves);

  const { destFile } = await writeBundle({ ...planted, destFile: join(root, 'history.kelmobundle') });
  const { series, manifest } = await importBundle({ file: destFile, userDataDir: root });
  const arrived = mediaRootFor(series.dbPath);
  ok(
    '23. ★ every save in History arrives identical (id, record, source, act, fields, snapshot, when)',
    saves.length === 5 && holdsTheSame(series.dbPath),
    `A ${saves.length} saves · B ${historyOf(series.dbPath).length} saves`,
  );
  ok(
    '24. every picture row arrives identical (record, file, order, caption)',
    picturesOf(series.dbPath) === pictures,
    picturesOf(series.dbPath),
  );
  // A file that never arrived counts as differing; testing for it first keeps the read from
  // throwing on a missing path.
  const differing = files.filter(
    (name) =>
      !existsSync(join(arrived, name)) || !readFileSync(join(arrived, name)).equals(readFileSync(join(media, name))),
  );
  // The first two conditions prove the setup: the first picture has no row any more, yet its file
  // is still in the source folder. Without them, equal files would say nothing about pictures that
  // only a save names.
  ok(
    '25. ★ every media file arrives byte-identical, INCLUDING the one only a save names',
    !pictures.includes(fileA) && files.includes(fileA) && differing.length === 0,
    differing,
  );
  const { counts } = manifest;
  // Five saves, the one picture row left and one secret give '5,1,1'. The other three tables only
  // have to appear as keys, so a count of zero passes.
  ok(
    "26. the manifest counts saves, pictures and every Writer's Room kind (the import preview shows them)",
    [counts.record_saves, counts.entity_images, counts.secret_profiles].join() === '5,1,1' &&
      ['story_arcs', 'roles', 'reference_notes'].every((table) => table in counts),
    counts,
  );

  const restored = await withSeriesOpen(series.dbPath, async (graph) => {
    // The graph is not carried in a bundle, so it is filled from the imported database before the
    // restore works on it.
    await rebuildGraphReplacingAll(graph);
    const save = await restoreSave(graph, ...ADA, saveWithBoth, arrived);
    const shown = listEntityImages(...ADA).map(({ fileName, caption }) => `${fileName}:${caption}`);
    // Ada arrived with three saves and the restore adds one, hence the 4 expected below.
    return `${save?.source} · ${shown} · ${listRecordSaves(...ADA).length} saves`;
  });
  ok(
    '27. ★ a restore works ON THE IMPORTED series: one `restored` save, both pictures back in order',
    restored === `restored · ${fileA}:the first,${fileB}:the second · 4 saves`,
    restored,
  );
  ok(
    '28. …and the source series is untouched by the round trip and the restore',
    holdsTheSame(source) && picturesOf(source) === pictures,
  );
}
