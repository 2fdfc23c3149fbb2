import { basename } from 'node:path';
import type { EntityImage, ImageView, RefusedImage, StagedImage } from '../../shared/types/records/image';
import { currentDatabasePath } from '../db/database';
import { listEntityImages, primaryImageFor } from '../db/queries/pictures/entityImages';
import { failureMessage } from '../services/app/failureMessage';
import { createLogger } from '../services/app/logger';
import { mediaRootFor } from '../services/pictures/mediaStore';
import { discardStagedImages, stageImageFile } from '../services/pictures/recordPictures';
import { getHandlerContext, handle, handleSeriesWrite, pinWriteToEntry } from './frame';

const log = createLogger('IPC');

/** A phone's pictures may be of another kind. Under all files she finds them, and is told why they aren't taken. */
const PICTURE_FILTERS = [
  { name: 'Images', extensions: ['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp'] },
  { name: 'All Files', extensions: ['*'] },
];

const addressesOf = (fileName: string, thumbName: string) => ({
  url: `kelmo-media://${encodeURIComponent(fileName)}`,
  thumbUrl: `kelmo-media://${encodeURIComponent(thumbName || fileName)}`,
});

const viewOf = ({ fileName, thumbName, ...image }: EntityImage): ImageView => ({
  ...image,
  ...addressesOf(fileName, thumbName),
});

async function stageAll(root: string, paths: string[]) {
  const staged: StagedImage[] = [];
  const refused: RefusedImage[] = [];
  for (const path of paths) {
    try {
      const { fileName, thumbName } = await stageImageFile(root, path);
      staged.push({ fileName, ...addressesOf(fileName, thumbName) });
    } catch (failure) {
      const why = failureMessage(failure);
      log.warn(`images:stage skipped ${path}: ${why}`);
      refused.push({ name: basename(path), why });
    }
  }
  return { staged, refused };
}

export function registerImageChannels(): void {
  handle('images:list', (kind, ref) => listEntityImages(kind, ref).map(viewOf));
  handle('images:primary', (kind, ref) => {
    const face = primaryImageFor(kind, ref);
    return face && viewOf(face);
  });

  handle('images:stage', async (_kind, ref) => {
    // The author may take her time over the question, so the series is noted now and its connection opened afterwards.
    const dbPath = currentDatabasePath();
    const paths = await getHandlerContext().window.chooseFiles({
      title: `Add images to "${ref}"`,
      filters: PICTURE_FILTERS,
    });
    if (!paths || paths.length === 0) return { cancelled: true };
    const answer = await pinWriteToEntry(dbPath, () => stageAll(mediaRootFor(dbPath), paths));
    return { cancelled: false, ...answer };
  });

  handleSeriesWrite('images:discard', (fileNames) =>
    discardStagedImages(
      Array.isArray(fileNames) ? fileNames.filter((name) => typeof name === 'string') : [],
      mediaRootFor(currentDatabasePath()),
    ),
  );
}
