import { closeSync, createWriteStream, fsyncSync, openSync, rmSync, writeSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { Writable } from 'node:stream';
import { isDatabaseFile } from './databaseFiles';
import { moveIntoPlace } from './diskSync';
import { sha256 } from './sha256';
import { withCleanUp } from './withCleanUp';

/**
 * Not under the target's own name, which may be as long as a name can be, but always under the same one: what a killed
 * write left there makes way for the next. No file takes the place of a database.
 */
function stagedBeside(path: string): string {
  if (isDatabaseFile(path))
    throw new Error('That file is a database, and may hold a series or the list of them. Choose another one.');
  const staged = join(dirname(path), `${sha256(basename(path))}.part`);
  rmSync(staged, { force: true });
  return staged;
}

/** Writes a file beside its target and moves it into place: what stood there is whole until the new one is. */
export function writeWhole(path: string, content: string | Uint8Array): void {
  const staged = stagedBeside(path);
  try {
    const file = openSync(staged, 'wx');
    try {
      const bytes = typeof content === 'string' ? Buffer.from(content) : content;
      for (let bytesWritten = 0; bytesWritten < bytes.length; ) bytesWritten += writeSync(file, bytes, bytesWritten);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    moveIntoPlace(staged, path);
  } catch (failure) {
    rmSync(staged, { force: true });
    throw failure;
  }
}

/** The same for what is too large to hold: `fill` pipes it into the stream, and settles when that has ended. */
export async function streamWhole(path: string, fill: (file: Writable) => Promise<void>): Promise<void> {
  const staged = stagedBeside(path);
  const file = createWriteStream(staged, { fd: openSync(staged, 'wx'), flush: true });
  const closed = new Promise<void>((done) => file.once('close', done));
  await withCleanUp(
    () => rmSync(staged, { force: true }),
    async () => {
      try {
        await fill(file);
      } catch (failure) {
        file.destroy();
        throw failure;
      } finally {
        await closed;
      }
      moveIntoPlace(staged, path);
    },
  );
}
