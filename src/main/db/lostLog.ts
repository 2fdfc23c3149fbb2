import { closeSync, fstatSync, fsyncSync, openSync, readdirSync, readSync, rmSync, statSync, writeSync } from 'node:fs';
import { dirname } from 'node:path';
import type { Database } from 'better-sqlite3';
import { syncFolder } from '../files/diskSync';
import { PIECE_BYTES } from '../files/filePieces';

/** A thread with a connection of its own to a file. One that has opened another log than the others is refused. */
export interface FileThread {
  dbPath: string;
  isWriting: boolean;
  ended: Promise<unknown>;
}

export const fileThreads = new Set<FileThread>();

const isWrittenAside = (path: string): boolean =>
  [...fileThreads].some(({ dbPath, isWriting }) => isWriting && dbPath === path);

/** Tells a file from every other one, whatever its name. Undefined where there is none. */
export function fileAt(path: string): string | undefined {
  const file = statSync(path, { bigint: true, throwIfNoEntry: false });
  return file && `${file.dev} ${file.ino}`;
}

export const logAt = (dbPath: string): string | undefined => fileAt(`${dbPath}-wal`);

/** The descriptor by which this process still holds a file that has no name any more. Windows deletes no open file. */
function findDescriptor(lostLog: string | undefined): number | undefined {
  return readdirSync('/dev/fd')
    .map(Number)
    .find((descriptor) => {
      try {
        const file = fstatSync(descriptor, { bigint: true });
        return `${file.dev} ${file.ino}` === lostLog;
      } catch {
        return false; // the one that listed the others
      }
    });
}

function copyOpenFile(from: number, path: string): void {
  const copy = openSync(path, 'wx');
  try {
    const piece = Buffer.allocUnsafe(PIECE_BYTES);
    for (let at = 0, length = 0; ; at += length) {
      length = readSync(from, piece, 0, piece.length, at);
      if (length === 0) break;
      for (let offset = 0; offset < length; ) offset += writeSync(copy, piece, offset, length - offset);
    }
    fsyncSync(copy);
  } finally {
    closeSync(copy);
  }
  syncFolder(dirname(path));
}

/**
 * Writes what the lost log holds into the story's file. A copy of it stands in its place meanwhile: a crash half-way
 * would leave the file in pieces. Nothing else may stand there: it would take back what is saved from now on.
 */
function foldIn(sqlite: Database, lostLog: string | undefined): void {
  const isFolded = (mode: string) => {
    const [state] = sqlite.pragma(`wal_checkpoint(${mode})`) as { log: number; checkpointed: number }[];
    return state?.log === state?.checkpointed;
  };
  const copy = `${sqlite.name}-wal`;
  rmSync(copy, { force: true });
  const descriptor = findDescriptor(lostLog);
  if (isFolded('NOOP') || descriptor === undefined) return;
  try {
    copyOpenFile(descriptor, copy);
  } catch (failure) {
    rmSync(copy, { force: true });
    throw failure;
  }
  // While a thread reads, only a part of it may have got there.
  if (isFolded('PASSIVE')) rmSync(copy);
}

/**
 * SQLite goes on with a log that a sync program has deleted: a crash would take all that it holds, and another connection
 * would begin a second log, which tears the file apart. So the story's file takes it in, and a new one is begun on the
 * same connection. SQLite refuses that while there is another; the next look tries again. Answers the log in use.
 */
export function replaceLostLog(sqlite: Database, lostLog: string | undefined): string | undefined {
  if (sqlite.inTransaction || sqlite.readonly || isWrittenAside(sqlite.name)) return lostLog;
  try {
    foldIn(sqlite, lostLog);
    sqlite.pragma('journal_mode = DELETE');
    sqlite.pragma('journal_mode = WAL');
    sqlite.pragma('page_count');
    return logAt(sqlite.name);
  } catch {
    return lostLog;
  }
}
