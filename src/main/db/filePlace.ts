import { statSync } from 'node:fs';

/** Which file stood at the path when it was opened. */
export interface FilePlace {
  path: string;
  file: string | undefined;
  lookedAt: number;
}

function fileAt(path: string): string | undefined {
  const file = statSync(path, { bigint: true, throwIfNoEntry: false });
  return file && `${file.dev} ${file.ino}`;
}

export const placeOf = (path: string): FilePlace => ({ path, file: fileAt(path), lookedAt: performance.now() });

/** Stores ask for the connection at each query, and a look at the disk takes as long as a short one. */
const LOOK_AGAIN_MS = 100;

/** SQLite goes on with a file that was deleted or replaced, by a cloud service for one: what is saved to it is lost. */
export function assertInPlace(place: FilePlace, what: string): void {
  const now = performance.now();
  if (now - place.lookedAt < LOOK_AGAIN_MS) return;
  if (fileAt(place.path) !== place.file) {
    throw new Error(
      `${what} was moved, deleted or replaced while it was open: ${place.path}. Put it back and try again, or copy what you have typed and start Taleweft again.`,
    );
  }
  place.lookedAt = now;
}
