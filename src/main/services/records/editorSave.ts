import { notFoundMessage } from '../../../shared/records/recordRefusals';
import type { HistoryKind } from '../../../shared/types/facts/history';
import { recordExists } from '../../db/queries/history/savedForms';
import type { TransactionJob } from '../../db/transaction';
import { type SavedWriteOptions, savedWrite } from '../history/savedWrites';
import { applyImageSave, type ImageSave } from '../pictures/recordPictures';

/** An editor's Save, with the pictures it brings. Nothing is written when the record or one of them is gone by now. */
export function saveEdits<T>(
  kind: HistoryKind,
  name: string,
  updateRows: TransactionJob<T>,
  { images, ...saving }: { images?: ImageSave } & SavedWriteOptions = {},
): Promise<T> {
  const write = () => {
    if (!recordExists(kind, name)) throw new Error(notFoundMessage(kind, name));
    applyImageSave(kind, name, images);
    return updateRows();
  };
  return savedWrite<T>(kind, name, write, saving);
}
