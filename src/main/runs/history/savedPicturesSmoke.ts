/*
 * Follows pictures from a staged file to a record's rows and into its saves, comparing rows, files
 * on disk and History along the way. Two staged files are attached to a location and a character
 * at the start, and later attempts build on those rows. A third painted picture stays unstaged
 * until an attempt needs it. The rename comes last because earlier attempts address the character
 * by its old name.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { PicturedKind } from '../../../shared/types/facts/history';
import type { ImageEdits } from '../../../shared/types/records/image';
import { insertRecordSave, listRecordSaves } from '../../db/queries/history/recordSaves';
import { fieldsOf } from '../../db/queries/history/savedChanges';
import { savedRowOf } from '../../db/queries/history/savedForms';
import { listEntityImages } from '../../db/queries/pictures/entityImages';
import { savedWrite } from '../../services/history/savedWrites';
import { renameCharacterSaved } from '../../services/identity/rename';
import { discardStagedImages, stageImageFile } from '../../services/pictures/recordPictures';
import { saveCharacterEdits } from '../../services/records/characters/characterEdits';
import { createCharacter } from '../../services/records/characters/characters';
import { createLocation, createLocationRows, saveLocationEdits } from '../../services/records/locationGraph';
import { createProp, savePropEdits } from '../../services/records/propGraph';
import { restoreSave } from '../../services/restore/restore';
import { previewRestore } from '../../services/restore/restorePlan';
import { rebuildGraphReplacingAll } from '../../services/series/GraphRebuilder';
import { paintPicture } from '../kit/pictures';
import { describeSaves, type HistoryCheck } from './historyCheck';

type Items = ImageEdits['items'];

/**
 * A new picture is named by its file, while shownBy names existing rows by id. A list given to
 * savePictures can mix both: existing items keep their rows and the added one makes a new row.
 */
const added = (fileName: string, caption = '') => ({ fileName, caption, sourceNote: '' });
const shownBy = (kind: PicturedKind, ref: string): Items =>
  listEntityImages(kind, ref).map(({ id, caption, sourceNote }) => ({ id, caption, sourceNote }));

/** The pictures of records: staged, saved, dropped again, and remembered by History. */
export async function checkSavedPictures({ graph, media, incoming, attempt }: HistoryCheck): Promise<void> {
  const paint = (width: number): Promise<string> => paintPicture(incoming, width);
  const stage = async (path: string): Promise<string> => (await stageImageFile(media, path)).fileName;
  const onDisk = (fileName: string): boolean => existsSync(join(media, fileName));
  /** The editor's Save of pictures alone. */
  const savePictures = (kind: PicturedKind, ref: string, items: Items): Promise<void> => {
    const images = { edits: { items }, root: media };
    // The character editor takes its list edits and the save's source before the images, so both
    // places must be filled here. The location and prop editors take the images straight after the
    // fields.
    if (kind === 'character') return saveCharacterEdits(graph, ref, {}, undefined, 'yours', images);
    return (kind === 'location' ? saveLocationEdits : savePropEdits)(graph, ref, {}, images);
  };

  // Widths 1, 2 and 3 give three different pictures. Only the first two are staged here; pngC
  // remains a path in the incoming folder.
  const pngC = await paint(3);
  const [fileA, fileB] = [await stage(await paint(1)), await stage(await paint(2))];
  await createLocation(graph, { name: 'Lantern Hall' });
  await createProp(graph, { name: 'Silver Key' });
  await createCharacter(graph, { name: 'Iris' });
  // The same two files go to the location and, next, to the character, so one file can be in use
  // by more than one record.
  await savePictures('location', 'Lantern Hall', [added(fileA), added(fileB)]);
  await savePictures('character', 'Iris', [added(fileA), added(fileB)]);

  await attempt('AC-3 — a save older than `images` raises no tool save; the next save holds the pictures', async () => {
    const quay = ['location', 'Old Quay'] as const;
    await savedWrite(...quay, () =>
      createLocationRows(graph, { name: 'Old Quay', description: 'a quay', locationType: 'primary', subLocations: [] }),
    );
    // Takes images out only to leave it behind: the remaining fields become a snapshot that lacks
    // the key altogether, which is not the same as an empty list.
    const { images, ...snapshot } = fieldsOf(savedRowOf(...quay) ?? {});
    insertRecordSave({
      subjectKind: 'location',
      subjectRef: 'Old Quay',
      snapshot,
      changedFields: ['description'],
      source: 'yours',
    });
    // Counted after the hand-made save, so the edit below may add just one. If the absent key were
    // taken for a change made elsewhere, an extra entry would bring the count to saves + 2.
    const saves = listRecordSaves(...quay).length;
    await saveLocationEdits(graph, 'Old Quay', { description: 'a rotten quay' });
    const history = listRecordSaves(...quay);
    const last = history.at(-1);
    return [
      history.length === saves + 1 &&
        last?.source === 'yours' &&
        last.changedFields.join() === 'description' &&
        'images' in last.snapshot,
      describeSaves(history),
    ];
  });

  await attempt("AC-2 — a refused list (another record's picture) writes nothing at all", async () => {
    const saves = listRecordSaves('prop', 'Silver Key').length;
    try {
      // Offers the prop the id of a row that belongs to the location, which must make the save
      // throw.
      await savePictures('prop', 'Silver Key', shownBy('location', 'Lantern Hall').slice(0, 1));
    } catch (refusal) {
      // Passing depends on reaching this catch. The prop must have gained no save and the location
      // must still show both pictures, so a list refused halfway through its writes would fail.
      const isUntouched = listRecordSaves('prop', 'Silver Key').length === saves;
      return [isUntouched && shownBy('location', 'Lantern Hall').length === 2, (refusal as Error).message];
    }
    return [false, 'it was allowed'];
  });

  await attempt('Cancel — a staged file nothing names is discarded; one a row uses stays', async () => {
    const fileC = await stage(pngC);
    const staged = onDisk(fileC);
    // Two names go in and one file may go: fileC has no row, whereas fileA is still used by the
    // location and the character. Hence removed must be 1.
    const removed = discardStagedImages([fileC, fileA], media);
    return [
      staged && !onDisk(fileC) && onDisk(fileA) && removed === 1,
      `staged ${staged} · after ${onDisk(fileC)} · A ${onDisk(fileA)} · removed ${removed}`,
    ];
  });

  await attempt('I1 — a file only a SAVE names survives a discard (History can still bring it back)', async () => {
    const fileC = await stage(pngC);
    const before = shownBy('character', 'Iris');
    // The character goes from two pictures to three and back to two. Afterwards no row of hers
    // shows fileC, but the middle save still names it, and that alone must keep the file on disk
    // through the discard.
    await savePictures('character', 'Iris', [...before, added(fileC, 'a third')]);
    await savePictures('character', 'Iris', before);
    discardStagedImages([fileC], media);
    const isShown = listEntityImages('character', 'Iris').some(({ fileName }) => fileName === fileC);
    return [onDisk(fileC) && !isShown, `file ${onDisk(fileC)}`];
  });

  await attempt(
    'AC-4 — a picture whose file is gone is skipped and named in the preview, never restored broken',
    async () => {
      const key = ['prop', 'Silver Key'] as const;
      // The current fields are spread first so that images overrides them, leaving the picture
      // list as the intended difference. The file it names was never staged, so nothing exists for
      // it in the media folder.
      const { id } = insertRecordSave({
        subjectKind: 'prop',
        subjectRef: 'Silver Key',
        snapshot: {
          ...fieldsOf(savedRowOf(...key) ?? {}),
          images: [added('0000000000000000.png', 'the lost sketch')],
        },
        changedFields: ['images'],
        source: 'yours',
      });
      // Preview and restore get the same media root, so both judge the files in one folder. The
      // skipped picture is expected under its caption, and the prop, which had no pictures, must
      // still have none.
      const { skippedPictures } = previewRestore(...key, id, media);
      await restoreSave(graph, ...key, id, media);
      const rows = listEntityImages(...key).length;
      return [
        skippedPictures.map(({ picture }) => picture).join() === 'the lost sketch' && rows === 0,
        `${JSON.stringify(skippedPictures)} · rows ${rows}`,
      ];
    },
  );

  await attempt('AC-5 — a rename in the same Save keeps the staged picture, under the new name', async () => {
    const fileC = await stage(pngC);
    // These ids are read under the old name and used after the rename, so the check also needs the
    // rows to keep their ids when they move.
    const before = shownBy('character', 'Iris');
    await renameCharacterSaved('Iris', 'Iris Vale');
    await rebuildGraphReplacingAll(graph);
    await savePictures('character', 'Iris Vale', [...before, added(fileC, 'new')]);
    // Two earlier pictures plus the staged one make three, with the new one last. Nothing may
    // remain under the old name, neither rows nor saves.
    const shown = listEntityImages('character', 'Iris Vale');
    const left = shownBy('character', 'Iris').length;
    return [
      shown.length === before.length + 1 &&
        shown.at(-1)?.fileName === fileC &&
        left === 0 &&
        listRecordSaves('character', 'Iris').length === 0,
      `new ${shown.length} · old ${left}`,
    ];
  });
}
