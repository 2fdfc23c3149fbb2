import { join } from 'node:path';
import sharp from 'sharp';

/** Writes a square picture into the folder and answers its path. Two of one width have the same bytes. */
export async function paintPicture(folder: string, width: number): Promise<string> {
  const path = join(folder, `${width}.png`);
  await sharp({ create: { width, height: width, channels: 4, background: 'red' } })
    .png()
    .toFile(path);
  return path;
}
