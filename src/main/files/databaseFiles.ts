import { chmodSync, existsSync, renameSync, rmSync, statSync } from 'node:fs';

/** The endings of the files that SQLite keeps beside a database. */
export const SIDECARS = ['-wal', '-shm', '-journal'];

/** Goes by the name alone: to open and close a file that SQLite has open would give up this process's locks on it. */
export const isDatabaseFile = (path: string): boolean =>
  ['', ...SIDECARS].some(
    (ending) => path.toLowerCase().endsWith(`.db${ending}`) && existsSync(path.slice(0, path.length - ending.length)),
  );

/** SQLite would begin anew in such a file, also in one of a single byte. A missing one isn't empty. */
export const isEmptyDatabase = (path: string): boolean =>
  (statSync(path, { throwIfNoEntry: false })?.size ?? Number.POSITIVE_INFINITY) <= 1;

/** Gives a closed database and its sidecars a name with the time in it, and answers that path; null when none is there. */
export function setDatabaseAside(dbPath: string): string | null {
  const asidePath = dbPath.replace(/(\.db)?$/, `-${new Date().toISOString().replace(/[:.]/g, '-')}.db`);
  const endings = ['', ...SIDECARS].filter((ending) => existsSync(dbPath + ending));
  for (const ending of endings) renameSync(dbPath + ending, asidePath + ending);
  return endings.length > 0 ? asidePath : null;
}

const OWNER_WRITES = 0o200;

/** SQLite gives the sidecars of a protected file its protection, and they keep it when the author lifts the file's. */
export function unprotectSidecars(dbPath: string): void {
  const modeOf = (path: string): number | undefined => statSync(path, { throwIfNoEntry: false })?.mode;
  if (!((modeOf(dbPath) ?? 0) & OWNER_WRITES)) return;
  for (const ending of SIDECARS) {
    const mode = modeOf(dbPath + ending);
    if (mode !== undefined && !(mode & OWNER_WRITES)) chmodSync(dbPath + ending, mode | OWNER_WRITES);
  }
}

/** For a closed database that has nothing left to fold in, as after a mere look into it. */
export function removeSidecars(dbPath: string): void {
  for (const ending of SIDECARS) rmSync(dbPath + ending, { force: true });
}

/** Removes a closed database with its sidecars, as far as they are there. */
export function removeDatabase(dbPath: string): void {
  rmSync(dbPath, { force: true });
  removeSidecars(dbPath);
}
