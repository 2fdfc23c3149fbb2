import { closeSync, openSync, readSync } from 'node:fs';
import { basename, extname } from 'node:path';

export const BINARY_PROBE_BYTES = 64 * 1024;

const OWN_FILES: Record<string, string> = { '.kelmocollection': 'collection', '.kelmobundle': 'series bundle' };

/** False also for a file that can't be read: the reading that follows reports that. */
function beginsAsBinary(path: string): boolean {
  let file: number | undefined;
  try {
    file = openSync(path, 'r');
    const head = Buffer.alloc(BINARY_PROBE_BYTES);
    return head.subarray(0, readSync(file, head)).includes(0);
  } catch {
    return false;
  } finally {
    if (file !== undefined) closeSync(file);
  }
}

/** Why the file is not read as a manuscript; null when it may be one. */
export function notAManuscript(path: string): string | null {
  const name = basename(path);
  const what = OWN_FILES[extname(path).toLowerCase()];
  if (what) {
    return `${name} is a Taleweft ${what}, not a manuscript, so it was not read. Install it from Settings → Shelves, or with Settings → Take it with you → Import a series…`;
  }
  if (!beginsAsBinary(path)) return null;
  return `${name} is not a text file (it holds binary data, or a text encoding Taleweft does not read, such as UTF-16), so it was not read. Save the manuscript as plain text (.txt) or Markdown (.md), in UTF-8.`;
}
