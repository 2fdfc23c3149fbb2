import { mkdirSync, statSync } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { APP_VERSION } from '../../../../shared/app/appVersion';
import { BUNDLE_DB_ENTRY, BUNDLE_DIRS, BUNDLE_FORMAT_VERSION } from '../../../../shared/exchange/bundleFormat';
import { isUnsafeEntryPath } from '../../../../shared/exchange/manifest';
import type { SeriesRecord } from '../../../../shared/types/app/series';
import type { BundleEntry, BundleManifest, CollectionSettings } from '../../../../shared/types/exchange/exchange';
import { stageDatabase } from '../../../db/queries/exchange/stagedCopy';
import { removeDatabase } from '../../../files/databaseFiles';
import { fingerprintOf, readPieces, startFingerprint } from '../../../files/filePieces';
import { listFiles } from '../../../files/listFiles';
import { withCleanUp } from '../../../files/withCleanUp';
import { streamWhole } from '../../../files/writeWhole';
import { exportInTurn } from '../exportQueue';
import { encodeHeader } from './header';

export interface BundleOptions {
  series: BundleManifest['series'];
  /** The open series is never asked: the author may switch while the dialog is up. */
  sourceDbPath: string;
  seriesDir: string;
  destFile: string;
  appVersion: string;
  /** The destination's folder when absent. */
  tempDir?: string;
  collection?: CollectionSettings;
}

export const bundleOptionsOf = (series: SeriesRecord, destFile: string): BundleOptions => ({
  series,
  sourceDbPath: series.dbPath,
  seriesDir: dirname(series.dbPath),
  destFile,
  appVersion: APP_VERSION,
  tempDir: tmpdir(),
});

export interface WrittenBundle {
  destFile: string;
  bytes: number;
  manifest: BundleManifest;
}

interface Source {
  file: string;
  entry: BundleEntry;
}

async function describeSource(path: string, file: string): Promise<Source> {
  // No import would take it, and the author would learn that on the day the backup is needed.
  if (isUnsafeEntryPath(path))
    throw new Error(`"${path}" has a name that cannot travel. Rename it, then export again.`);
  return { file, entry: { path, ...(await fingerprintOf(file)) } };
}

/** Named one by one, never the folder as it is: it also holds sidecars and old copies. */
async function listSources(stagedDbPath: string, seriesDir: string): Promise<Source[]> {
  const sources = [await describeSource(BUNDLE_DB_ENTRY, stagedDbPath)];
  for (const folder of BUNDLE_DIRS) {
    for (const path of await listFiles(seriesDir, join(seriesDir, folder))) {
      sources.push(await describeSource(path, join(seriesDir, path)));
    }
  }
  return sources;
}

async function* contentOf(manifest: BundleManifest, sources: Source[]): AsyncGenerator<Buffer> {
  yield encodeHeader(manifest);
  for (const { file, entry } of sources) {
    const fingerprint = startFingerprint();
    for await (const piece of readPieces(file)) {
      fingerprint.add(piece);
      yield piece;
    }
    if (fingerprint.read().sha256 !== entry.sha256) {
      throw new Error(`"${entry.path}" changed while it was being exported. Export again.`);
    }
  }
}

const STAGED_COPY = /^\.bundle-staging-.*-(\d+)\.db/;

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (failure) {
    return (failure as NodeJS.ErrnoException).code !== 'ESRCH';
  }
}

/** An export that was killed has left a copy of the whole story, and not every system empties its temporary folder. */
async function removeAbandonedCopies(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    const pid = STAGED_COPY.exec(name)?.[1];
    // It may be another user's.
    if (pid && !isRunning(Number(pid))) await rm(join(folder, name), { force: true }).catch(() => undefined);
  }
}

async function stageAndWrite(options: BundleOptions, stagedDbPath: string): Promise<WrittenBundle> {
  const { series, sourceDbPath, seriesDir, destFile, appVersion, collection } = options;
  mkdirSync(dirname(stagedDbPath), { recursive: true });
  await removeAbandonedCopies(dirname(stagedDbPath));
  const { tables, counts } = await stageDatabase(sourceDbPath, stagedDbPath, collection);
  const sources = await listSources(stagedDbPath, seriesDir);
  const manifest: BundleManifest = {
    formatVersion: BUNDLE_FORMAT_VERSION,
    appVersion,
    exportedAt: new Date().toISOString(),
    series: { name: series.name, slug: series.slug, description: series.description },
    entries: sources.map(({ entry }) => entry),
    tables,
    counts,
    ...(collection && { collection }),
  };
  await streamWhole(destFile, (file) =>
    pipeline(contentOf(manifest, sources), createGzip({ chunkSize: 256 * 1024 }), file),
  );
  return { destFile, bytes: statSync(destFile).size, manifest };
}

/** Writes a series as one file. Whatever stood at the destination stays until the new file is complete. */
export function writeBundle(options: BundleOptions): Promise<WrittenBundle> {
  const { series, destFile, tempDir = dirname(destFile) } = options;
  const stagedDbPath = join(tempDir, `.bundle-staging-${series.slug}-${process.pid}.db`);
  return exportInTurn(options, () =>
    withCleanUp(
      () => removeDatabase(stagedDbPath),
      () => stageAndWrite(options, stagedDbPath),
    ),
  );
}
