import { randomUUID } from 'node:crypto';
import { closeSync, createWriteStream, fsyncSync, openSync, renameSync, rmSync, writeSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Writable } from 'node:stream';
import { isDatabaseFile } from './databaseFiles';
import { withCleanUp } from './withCleanUp';

/** Not named after the target, whose name may be as long as a name can be. No file takes the place of a database. */
function stagedBeside(path: string): string {
  if (isDatabaseFile(path))
    throw new Error('That file is a database, and may hold a series or the list of them. Choose another one.');
  return join(dirname(path), `${randomUUID()}.part`);
}

/** Writes a file beside its target and moves it into place: what stood there is whole until the new one is. */
export function writeWhole(path: string, content: string | Uint8Array): void {
  const staged = stagedBeside(path);
  try {
    const file = openSync(staged, 'wx');
    try {
      const bytes = typeof content === 'string' ? Buffer.from(content) : content;
      for (let written = 0; written < bytes.length; ) written += writeSync(file, bytes, written);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(staged, path);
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
      renameSync(staged, path);
    },
  );
}
