import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { extname, parse } from 'node:path';
import sharp from 'sharp';
import { writeWhole } from '../files/writeWhole';
import { resolveMediaPath } from './mediaStore';

/**
 * Pictures as files of a series: each under the fingerprint of its bytes, so that one shown by many records is kept
 * once, with a small copy beside it for grids.
 */

const THUMB_WIDTH = 256;
/** What the browser shows and the decoder reads; it would take drawings with scripts in them too. */
const FORMATS = ['png', 'jpeg', 'gif', 'webp'];

export interface StoredPicture {
  fileName: string;
  thumbName: string;
}

export const thumbNameOf = (fileName: string): string => `thumb-${parse(fileName).name}.png`;

/** The small copy, which is also the proof that the file is a picture, whatever its ending says. */
async function makeThumbnail(picture: Buffer): Promise<Buffer | null> {
  try {
    const { format } = await sharp(picture).metadata();
    if (!FORMATS.includes(format)) return null;
    return await sharp(picture).autoOrient().resize({ width: THUMB_WIDTH }).png().toBuffer();
  } catch {
    return null;
  }
}

export async function storeImageFile(root: string, sourcePath: string): Promise<StoredPicture> {
  const picture = readFileSync(sourcePath);
  const thumbnail = await makeThumbnail(picture);
  if (!thumbnail) throw new Error(`Not a readable image: ${sourcePath}`);
  const fingerprint = createHash('sha256').update(picture).digest('hex').slice(0, 16);
  const fileName = `${fingerprint}${extname(sourcePath).toLowerCase() || '.png'}`;
  const thumbName = thumbNameOf(fileName);
  mkdirSync(root, { recursive: true });
  for (const [name, bytes] of [
    [fileName, picture],
    [thumbName, thumbnail],
  ] as const) {
    const path = resolveMediaPath(root, name);
    if (!existsSync(path)) writeWhole(path, bytes);
  }
  return { fileName, thumbName };
}

export function imageFileExists(root: string, fileName: string): boolean {
  try {
    return existsSync(resolveMediaPath(root, fileName));
  } catch {
    return false;
  }
}

/** The same bytes under another ending are another file, and both have the one small copy. */
const sharesThumbnail = (root: string, fileName: string): boolean =>
  readdirSync(root).some((other) => other !== fileName && parse(other).name === parse(fileName).name);

/** Deletes a picture with its small copy, unless something still needs it. A file that can't be deleted stays. */
export function removeImageFile(root: string, fileName: string, thumbName: string, isStillNeeded: boolean): void {
  if (isStillNeeded) return;
  try {
    rmSync(resolveMediaPath(root, fileName), { force: true });
    if (thumbName && !sharesThumbnail(root, fileName)) rmSync(resolveMediaPath(root, thumbName), { force: true });
  } catch {
    // The picture is gone from every record all the same.
  }
}
