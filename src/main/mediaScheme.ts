import { readFile } from 'node:fs/promises';
import { contentTypeOf, type SchemeAnswer } from '../../desktop';
import { openDatabasePath } from './db/database';
import { mediaRootFor, resolveMediaPath } from './services/pictures/mediaStore';

export const MEDIA_SCHEME = 'kelmo-media';

/** The stored name in "kelmo-media://<name>". Stored names are in lower case; an address may come in any. */
function fileNameIn(address: string): string {
  const { host, pathname } = new URL(address);
  return decodeURIComponent(host || pathname.replace(/^\/+/, '')).toLowerCase();
}

/** A picture of the open series, and of no other; null for whatever can't be shown. */
export async function answerMediaRequest(address: string): Promise<SchemeAnswer | null> {
  try {
    const path = resolveMediaPath(mediaRootFor(openDatabasePath()), fileNameIn(address));
    return { type: contentTypeOf(path), body: await readFile(path) };
  } catch {
    return null;
  }
}
