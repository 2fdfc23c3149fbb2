import { randomUUID } from 'node:crypto';
import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** Writes a file beside its target and moves it into place: what stood there is whole until the new one is. */
export function writeWhole(path: string, content: string | Uint8Array): void {
  // Not named after the target, whose name may be as long as a name can be.
  const staged = join(dirname(path), `${randomUUID()}.part`);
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
