import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** 0 for what is missing or can't be read. */
export const fileBytes = (path: string): Promise<number> =>
  stat(path).then(
    ({ size }) => size,
    () => 0,
  );

/** Changes whenever the file is written. A missing file and an empty one are the same. */
export const fileState = (path: string): Promise<string> =>
  stat(path).then(
    ({ size, mtimeMs }) => (size > 0 ? `${size} ${mtimeMs}` : ''),
    () => '',
  );

/** Nothing for a folder that is missing or can't be read. */
export const entriesOf = (folder: string) => readdir(folder, { withFileTypes: true }).catch(() => []);

/** All regular files below a folder; links count nothing. */
export async function dirBytes(folder: string): Promise<number> {
  let bytes = 0;
  for (const entry of await entriesOf(folder)) {
    if (entry.isDirectory()) bytes += await dirBytes(join(folder, entry.name));
    else if (entry.isFile()) bytes += await fileBytes(join(folder, entry.name));
  }
  return bytes;
}
