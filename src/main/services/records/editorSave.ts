import type { HistoryKind } from '../../../shared/types/history';
import { recordExists } from '../../db/queries/history/savedForms';
import { type SavedWriteOptions, savedWrite } from '../history/savedWrites';
import { applyImageSave, checkImageSave, type ImageSave } from '../pictures/recordPictures';
import { notFoundMessage } from './recordRefusals';

/** An editor's Save, with the pictures it brings. Nothing is written when the record or one of them is gone by now. */
export async function saveEdits(
  kind: HistoryKind,
  name: string,
  update: () => Promise<void>,
  { images, ...saving }: { images?: ImageSave } & SavedWriteOptions = {},
): Promise<void> {
  if (!recordExists(kind, name)) throw new Error(notFoundMessage(kind, name));
  checkImageSave(kind, name, images);
  await savedWrite(
    kind,
    name,
    () => {
      // Without a wait since the check, so that no other request deletes a picture's file in between.
      applyImageSave(kind, name, images);
      return update();
    },
    saving,
  );
}
