import { statSync } from 'node:fs';
import { join } from 'node:path';
import { registryPathIn } from '../../../db/registry';
import { sha256File } from '../../../files/filePieces';
import { getInstallation } from '../../../services/app/installation';
import { listLiveSeries } from './liveSeries';

/** The proof that a run has left the author's databases as they were. */

/** The SHA-256 of each file, by its path. */
export type FileHashes = Map<string, string>;

const bytesOf = (path: string): number | undefined => statSync(path, { throwIfNoEntry: false })?.size;

/** The files that hold what a database holds. Any reader makes or rewrites the `-shm`, and may leave an empty `-wal`. */
export const contentFilesOf = (dbPath: string): string[] => [
  ...(bytesOf(dbPath) === undefined ? [] : [dbPath]),
  ...[`${dbPath}-wal`, `${dbPath}-journal`].filter(bytesOf),
];

export async function hashDatabases(dbPaths: string[]): Promise<FileHashes> {
  const hashes: FileHashes = new Map();
  for (const path of dbPaths.flatMap(contentFilesOf)) hashes.set(path, await sha256File(path));
  return hashes;
}

export interface ComparedFile {
  path: string;
  /** Absent for a file that is new, as `after` is for one that has gone. */
  before?: string;
  after?: string;
  isChanged: boolean;
}

export interface LiveWatch {
  before: FileHashes;
  /** Hashes again. */
  compare(): Promise<ComparedFile[]>;
}

async function watchListed(listPaths: () => string[]): Promise<LiveWatch> {
  const before = await hashDatabases(listPaths());
  return {
    before,
    async compare() {
      const after = await hashDatabases(listPaths());
      return [...new Set([...before.keys(), ...after.keys()])].map((path) => ({
        path,
        before: before.get(path),
        after: after.get(path),
        isChanged: before.get(path) !== after.get(path),
      }));
    },
  };
}

export const watchDatabases = (dbPaths: string[]): Promise<LiveWatch> => watchListed(() => dbPaths);

/** The registry and every series, also one that appears meanwhile. */
export const watchInstallation = (userData = getInstallation().userDataFolder): Promise<LiveWatch> =>
  watchListed(() => [
    registryPathIn(userData),
    ...listLiveSeries(join(userData, 'series')).map(({ dbPath }) => dbPath),
  ]);

export const isIntact = (files: ComparedFile[]): boolean => !files.some(({ isChanged }) => isChanged);

/** The comparison as one line. */
export function intactLine(files: ComparedFile[]): string {
  const changed = files.filter(({ isChanged }) => isChanged).map(({ path }) => path);
  return `live files before = after: ${changed.length === 0 ? `YES (${files.length} files)` : `NO ⚠️ ${changed.join(', ')}`}`;
}

/** The comparison as a line for each file. */
export const comparedFileLines = (files: ComparedFile[]): string[] =>
  files.map(({ path, isChanged }) => `    ${(isChanged ? 'CHANGED' : 'UNCHANGED').padEnd(9)} ${path}`);

/** A database and its log in one line, short enough to compare by eye. */
async function liveFingerprint(dbPath: string, missing = 'absent'): Promise<string> {
  const hashes = await hashDatabases([dbPath]);
  const shortHashOf = (path: string) => hashes.get(path)?.slice(0, 16) ?? missing;
  return `db ${shortHashOf(dbPath)} · wal ${shortHashOf(`${dbPath}-wal`)}`;
}

export interface ComparedFingerprint {
  name: string;
  before: string;
  after: string;
}

/** Fingerprints the databases now, and answers a function that does so again. */
export async function watchFingerprints(
  databases: { slug: string; dbPath: string }[],
  missing?: string,
): Promise<() => Promise<ComparedFingerprint[]>> {
  const watched = await Promise.all(
    databases.map(async ({ slug, dbPath }) => ({ slug, dbPath, before: await liveFingerprint(dbPath, missing) })),
  );
  return () =>
    Promise.all(
      watched.map(async ({ slug, dbPath, before }) => ({
        name: slug,
        before,
        after: await liveFingerprint(dbPath, missing),
      })),
    );
}
