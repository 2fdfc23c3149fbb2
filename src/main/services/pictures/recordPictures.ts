import type { BibleActor } from '../../../shared/types/facts/bible';
import type { EntityImage, ImageEdits } from '../../../shared/types/records/image';
import { inTransaction } from '../../db/database';
import { isImageFileSaved } from '../../db/queries/history/recordSaves';
import {
  deleteEntityImage,
  getEntityImage,
  insertEntityImage,
  isImageFileShown,
  listEntityImages,
  updateEntityImage,
} from '../../db/queries/pictures/entityImages';
import { imageFileExists, removeImageFile, type StoredPicture, storeImageFile, thumbNameOf } from './pictureFiles';

/** The pictures of characters, locations and props. A file stays as long as a record or an entry of History names it. */

/** The pictures that a Save brings, with the folder their files are in. */
export interface ImageSave {
  edits: ImageEdits;
  root: string;
}

const isNeeded = (fileName: string): boolean => isImageFileShown(fileName) || isImageFileSaved(fileName);

interface NewPicture {
  kind: string;
  ref: string;
  sourcePath: string;
  caption?: string;
  sourceNote?: string;
  addedBy: BibleActor;
}

export async function addEntityImage(
  { sourcePath, caption = '', sourceNote = '', ...picture }: NewPicture,
  root: string,
): Promise<EntityImage> {
  const files = await storeImageFile(root, sourcePath);
  return insertEntityImage({ ...picture, ...files, caption, sourceNote });
}

/** False when there is no such picture. */
export function removeEntityImage(id: string, root: string): boolean {
  const image = getEntityImage(id);
  if (!image) return false;
  deleteEntityImage(id);
  removeImageFile(root, image.fileName, image.thumbName, isNeeded(image.fileName));
  return true;
}

/** Copies a picture to the others without giving it to a record, which is for the editor's Save to do. */
export const stageImageFile = (root: string, sourcePath: string): Promise<StoredPicture> =>
  storeImageFile(root, sourcePath);

/** Deletes what was staged and then not saved, and says how many files that were. */
export function discardStagedImages(fileNames: readonly string[], root: string): number {
  const unused = [...new Set(fileNames)].filter((name) => imageFileExists(root, name) && !isNeeded(name));
  for (const name of unused) removeImageFile(root, name, thumbNameOf(name), false);
  return unused.length;
}

/** Refuses a list of pictures that no longer fits the record, before anything of the Save is written. */
function checkImageEdits(kind: string, ref: string, { items }: ImageEdits, root: string): void {
  const ids = new Set(listEntityImages(kind, ref).map(({ id }) => id));
  for (const item of items) {
    if ('id' in item) {
      if (ids.has(item.id)) continue;
      throw new Error(
        `A picture in this Save is not one of "${ref}"'s pictures any more. Close and open the editor again.`,
      );
    }
    if (!imageFileExists(root, item.fileName)) {
      throw new Error('A picture added in this Save is no longer in the store. Remove it and add it again.');
    }
  }
}

/** Makes the record's pictures those of the list, in its order. The files of dropped ones stay for History. */
function applyImageEdits(kind: string, ref: string, edits: ImageEdits, root: string): void {
  checkImageEdits(kind, ref, edits, root);
  inTransaction(() => {
    const imagesById = new Map(listEntityImages(kind, ref).map((image) => [image.id, image]));
    const keptIds = new Set(edits.items.flatMap((item) => ('id' in item ? item.id : [])));
    for (const id of imagesById.keys()) if (!keptIds.has(id)) deleteEntityImage(id);
    edits.items.forEach((item, sortIndex) => {
      const { caption, sourceNote } = item;
      if (!('id' in item)) {
        const thumbName = thumbNameOf(item.fileName);
        insertEntityImage({
          kind,
          ref,
          fileName: item.fileName,
          thumbName: imageFileExists(root, thumbName) ? thumbName : '',
          caption,
          sourceNote,
          sortIndex,
          addedBy: 'human',
        });
        return;
      }
      const image = imagesById.get(item.id);
      const isUnchanged =
        image?.sortIndex === sortIndex && image.caption === caption && image.sourceNote === sourceNote;
      if (!isUnchanged) updateEntityImage(item.id, { sortIndex, caption, sourceNote });
    });
  });
}

export function applyImageSave(kind: string, ref: string, images?: ImageSave): void {
  if (images) applyImageEdits(kind, ref, images.edits, images.root);
}
