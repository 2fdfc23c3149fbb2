import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { extname, parse } from 'node:path';
import { decode as decodeBitmap } from 'bmp-ts';
import type { default as openPicture, Sharp } from 'sharp';
import { messageOf } from '../../../shared/common/unknownValues';
import { sha256 } from '../../files/sha256';
import { writeWhole } from '../../files/writeWhole';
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

/** Bitmaps, as scanners make them, are read apart: `sharp` knows every other format. */
async function decoded(picture: Buffer, sharp: typeof openPicture): Promise<Sharp | null> {
  if (picture.toString('latin1', 0, 2) === 'BM') {
    const { data, width, height } = decodeBitmap(picture, { toRGBA: true });
    // Most bitmaps say nothing of transparency, which reads as if nothing of them could be seen.
    for (let alpha = 3; alpha < data.length; alpha += 4) data[alpha] = 255;
    return sharp(data, { raw: { width, height, channels: 4 } });
  }
  const { format } = await sharp(picture).metadata();
  return FORMATS.includes(format) ? sharp(picture).autoOrient() : null;
}

/** Each may follow the names of several files. */
const TOO_LARGE = 'A picture of more than 268 million pixels is too large.';
const DAMAGED = 'A damaged picture can’t be shown.';
const NO_PICTURE = 'Only PNG, JPEG, GIF, WebP and BMP pictures can be shown here.';

/** The small copy, which is also the proof that the file is a picture, whatever its ending says. */
async function makeThumbnail(picture: Buffer): Promise<Buffer> {
  // It takes a while to load, which start-up shouldn't wait for.
  const { default: sharp } = await import('sharp');
  let why = NO_PICTURE;
  try {
    const image = await decoded(picture, sharp);
    if (image) {
      why = DAMAGED;
      return await image.resize({ width: THUMB_WIDTH }).png().toBuffer();
    }
  } catch (failure) {
    if (/pixel limit/i.test(messageOf(failure))) why = TOO_LARGE;
  }
  throw new Error(why);
}

export async function storeImageFile(root: string, sourcePath: string): Promise<StoredPicture> {
  const picture = readFileSync(sourcePath);
  const thumbnail = await makeThumbnail(picture);
  const fingerprint = sha256(picture).slice(0, 16);
  const fileName = `${fingerprint}${extname(sourcePath).toLowerCase() || '.png'}`;
  const thumbName = thumbNameOf(fileName);
  mkdirSync(root, { recursive: true });
  for (const [name, bytes] of [
    [fileName, picture],
    [thumbName, thumbnail],
  ] as const) {
    const path = resolveMediaPath(root, name);
    // A power cut may have left an empty file, under a name that promises these very bytes.
    if (!existsSync(path) || !readFileSync(path).equals(bytes)) writeWhole(path, bytes);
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
