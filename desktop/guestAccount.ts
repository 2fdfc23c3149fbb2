import type { SpawnOptions } from 'node:child_process';
import { lchownSync, readdirSync } from 'node:fs';
import { join } from 'node:path';

/** The account "nobody", which owns nothing else. */
export const GUEST = 65534;

/** Gives a new folder to the guest, and answers how to start a program as the guest with that folder for its home. */
export function lendToGuest(folder: string): SpawnOptions {
  const within = readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((path) => join(folder, path));
  // The folder itself comes last: until then the guest can't put anything in the way.
  for (const path of [...within, folder]) lchownSync(path, GUEST, GUEST);
  return { uid: GUEST, gid: GUEST, cwd: folder, env: { PATH: process.env.PATH, HOME: folder, TMPDIR: folder } };
}
