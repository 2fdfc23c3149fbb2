import type { Database } from 'better-sqlite3';
import { fileAt, logAt, replaceLostLog } from './lostLog';

/** Which file stood at the path of a database when it was opened, and which log beside it. */
export interface FilePlace {
  sqlite: Database;
  /** What the author calls it, as the subject of a sentence. */
  what: string;
  file: string | undefined;
  log: string | undefined;
  lookedAt: number;
}

const places = new Set<FilePlace>();

export function placeOf(sqlite: Database, what: string): FilePlace {
  sqlite.pragma('page_count'); // SQLite makes the log at the first query
  const place = { sqlite, what, file: fileAt(sqlite.name), log: logAt(sqlite.name), lookedAt: performance.now() };
  places.add(place);
  return place;
}

/**
 * SQLite goes on with a file that was deleted or replaced, by a cloud service for one: what is saved to it is lost, so that
 * is refused. A log that was lost is replaced, if it can be. Answers whether the one in use has its name.
 */
function lookAgain(place: FilePlace): boolean {
  const { sqlite, what } = place;
  if (fileAt(sqlite.name) !== place.file) {
    throw new Error(
      `${what} was moved, deleted or replaced while it was open: ${sqlite.name}. Put it back and try again, or copy what you have typed and start Taleweft again.`,
    );
  }
  if (place.log !== logAt(sqlite.name)) place.log = replaceLostLog(sqlite, place.log);
  place.lookedAt = performance.now();
  return place.log === logAt(sqlite.name);
}

/** Whether another file stands there now. */
export const isReplaced = ({ sqlite, file }: FilePlace): boolean => ![undefined, file].includes(fileAt(sqlite.name));

/** Whether another connection to this file would find the log in use: with two of them, the file goes to pieces. */
export const hasOneLog = (dbPath: string): boolean =>
  [...places].filter(({ sqlite }) => sqlite.open && sqlite.name === dbPath).every(lookAgain);

/** Stores ask for the connection at each query, and a look at the disk takes as long as a short one. */
const LOOK_AGAIN_MS = 100;

/** Answers false when the log was lost and can't be replaced yet. */
export const assertInPlace = (place: FilePlace): boolean =>
  performance.now() - place.lookedAt < LOOK_AGAIN_MS || lookAgain(place);

/** Hours may pass between the last save and the next query, and a log that is lost meanwhile holds that save. */
const LOOK_ANYHOW_MS = 1000;

setInterval(() => {
  for (const place of places) {
    if (!place.sqlite.open) places.delete(place);
    else {
      try {
        assertInPlace(place);
      } catch {
        // Whoever asks for something next is told.
      }
    }
  }
}, LOOK_ANYHOW_MS).unref();
