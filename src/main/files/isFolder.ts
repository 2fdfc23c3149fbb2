import { statSync } from 'node:fs';

/** False also for what is missing or can't be read. */
export function isFolder(path: string): boolean {
  try {
    return statSync(path).isDirectory();
  } catch {
    return false;
  }
}
