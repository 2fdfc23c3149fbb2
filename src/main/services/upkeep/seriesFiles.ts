import { rm } from 'node:fs/promises';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { sum } from '../../../shared/common/sums';
import type { SeriesRecord } from '../../../shared/types/app/series';
import type { MaintenanceResult, StrayFile } from '../../../shared/types/upkeep/storage';
import { inMegabytes } from '../../../shared/upkeep/sizes';
import { SIDECARS } from '../../files/databaseFiles';
import { dirBytes, entriesOf, fileBytes } from '../../files/fileSizes';
import { isInside } from '../../files/isInside';

async function databaseSizes(dbPath: string) {
  return {
    dbBytes: await fileBytes(dbPath),
    walBytes: await fileBytes(`${dbPath}-wal`),
    shmBytes: await fileBytes(`${dbPath}-shm`),
  };
}

/** A database with its write-ahead log and shared memory. */
export const corpusBytes = async (dbPath: string): Promise<number> => sum(Object.values(await databaseSizes(dbPath)));

/**
 * Without regard to case: on most of the authors' disks "Media" is the folder of the pictures. "drafts" holds the copies
 * that she asked the ghostwriter for.
 */
function isOwnName(dbPath: string, name: string): boolean {
  const databaseNames = ['', ...SIDECARS].map((ending) => basename(dbPath).toLowerCase() + ending);
  return [...databaseNames, 'media', 'screenwriters', 'drafts'].includes(name.toLowerCase());
}

/** The entries of a series' folder that it doesn't use, largest first. */
async function strayFiles(seriesDir: string, dbPath: string): Promise<StrayFile[]> {
  const strays: StrayFile[] = [];
  for (const entry of await entriesOf(seriesDir)) {
    if (isOwnName(dbPath, entry.name)) continue;
    const path = join(seriesDir, entry.name);
    strays.push({ path, bytes: await (entry.isDirectory() ? dirBytes(path) : fileBytes(path)) });
  }
  return strays.sort((one, other) => other.bytes - one.bytes);
}

/** The sizes of a series on the disk; its database isn't opened. */
export async function measureSeriesFiles(dbPath: string) {
  const folder = resolve(dirname(dbPath));
  const sizes = {
    ...(await databaseSizes(dbPath)),
    mediaBytes: await dirBytes(join(folder, 'media')),
    screenwritersBytes: await dirBytes(join(folder, 'screenwriters')),
  };
  const strays = await strayFiles(folder, dbPath);
  const draftCopies = await dirBytes(join(folder, 'drafts'));
  const totalBytes = sum([...Object.values(sizes), draftCopies, ...strays.map(({ bytes }) => bytes)]);
  return { ...sizes, strayFiles: strays, totalBytes };
}

/**
 * Removes the paths in their order, until one is refused. Only what the census would list right now can go, so no
 * spelling of a path and no link leads to the pictures.
 */
export async function removeStrayFiles(
  { dbPath }: Pick<SeriesRecord, 'dbPath'>,
  paths: readonly string[],
): Promise<MaintenanceResult> {
  const folder = resolve(dirname(dbPath));
  const strays = new Map((await strayFiles(folder, dbPath)).map(({ path, bytes }) => [path, bytes]));
  const names: string[] = [];
  let bytes = 0;
  for (const givenPath of paths) {
    const path = resolve(givenPath);
    if (!isInside(folder, path)) throw new Error(`Refused: ${givenPath} is not inside this series' folder.`);
    const [name = '', ...below] = relative(folder, path).split(sep);
    if (isOwnName(dbPath, name)) throw new Error(`Refused: ${basename(path)} is part of the series, not a stray file.`);
    if (below.length > 0) throw new Error(`Refused: ${givenPath} does not lie directly in this series' folder.`);
    if (!strays.has(path)) continue;
    await rm(path, { recursive: true, force: true });
    bytes += strays.get(path) ?? 0;
    strays.delete(path);
    names.push(name);
  }
  return {
    action: 'remove-strays',
    bytesBefore: bytes,
    bytesAfter: 0,
    bytesReclaimed: bytes,
    rowCountsMatch: true,
    rowCountMismatches: [],
    detail:
      names.length > 0
        ? `Removed ${names.length} file(s): ${names.join(', ')} — ${inMegabytes(bytes)} recovered.`
        : 'Nothing was removed.',
  };
}
