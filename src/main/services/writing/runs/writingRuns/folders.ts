import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { RunRootSource } from '../../../../../shared/types/writing/writingRun';

export const RUN_ROOT_DIRNAME = 'writing-runs';
export const WRITING_RUN_MANIFEST_FILE = 'run.json';
export const WRITING_RUN_BRIEF_FILE = 'brief.txt';

export function resolveRunRoot(userDataDir: string): { root: string; source: RunRootSource } {
  const root = process.env.KELMO_WRITING_RUN_OUT?.trim();
  return root ? { root, source: 'env' } : { root: join(userDataDir, RUN_ROOT_DIRNAME), source: 'userData' };
}

/** Run ids sort by time as plain text. */
const newRunId = (now = new Date()): string => now.toISOString().replace(/[:.]/g, '-');

/** Two runs that end in the same millisecond must not share a folder. */
export function unusedRunId(root: string): string {
  let time = Date.now();
  while (existsSync(join(root, newRunId(new Date(time))))) time += 1;
  return newRunId(new Date(time));
}

/** A name from a request or a manifest passes this before it becomes part of a path. */
export const isSafeRunId = (name: unknown): boolean =>
  typeof name === 'string' && /^[\w.-]{1,120}$/.test(name) && name !== '.' && name !== '..';

export const slug = (text: string): string =>
  text
    .replace(/[^A-Za-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .toLowerCase()
    .slice(0, 40);
