/*
 * Times a long series on its way out and back in, first as a bundle and then as a readable file.
 * Each export has to come before its import, which reads the file just written. A plain copy with
 * gzip of the same database is timed first, as the measure for the bundle, and its packed file
 * serves the bare gunzip later.
 */
import { copyFileSync, createReadStream, createWriteStream, statSync } from 'node:fs';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { pipeline } from 'node:stream/promises';
import { createGunzip, createGzip } from 'node:zlib';
import { closeDatabase, initDatabase } from '../src/main/db/database';
import { withTemporaryRegistry } from '../src/main/runs/kit/series';
import { importBundle } from '../src/main/services/exchange/bundle/importBundle';
import { writeBundle } from '../src/main/services/exchange/bundle/writeBundle';
import { writeReadable } from '../src/main/services/exchange/readable/readableFile';
import { importReadable } from '../src/main/services/exchange/readable/readableImport';
import { longSeries } from './longSeries';
import { medianMs, show } from './timing';

const megabytes = (bytes: number): string => `${Math.round(bytes / 1024 ** 2)} MB`;

/** Prints the time of a job, the longest that it held the main loop, and the most memory that it added. */
async function watch(what: string, job: () => Promise<unknown>, bareMs?: number): Promise<void> {
  // The peak starts from this value, so the extra memory is never below zero, even when the
  // process shrinks during the job.
  const before = process.memoryUsage.rss();
  let peak = before;
  // The timer fires only when the main loop turns, so memory is sampled between holds and not
  // during one.
  const sampler = setInterval(() => {
    peak = Math.max(peak, process.memoryUsage.rss());
  }, 10);
  const delay = monitorEventLoopDelay({ resolution: 5 });
  delay.enable();
  const ms = await medianMs(1, job);
  // The monitor learns of a hold only when the loop has turned again.
  await new Promise((turned) => setTimeout(turned, 20));
  delay.disable();
  clearInterval(sampler);
  show(what, ms, bareMs, 'copy and gzip');
  // The monitor counts in nanoseconds: a `max` of 42,000,000 is shown as 42 ms.
  show('  main loop held for', delay.max / 1e6);
  console.log(`  extra memory ${megabytes(peak - before)}`);
}

/** A long series as a bundle and as a readable file, and back. */
export const measure = (): Promise<void> =>
  withTemporaryRegistry(async (folder) => {
    const [sourceDbPath, copy, packed] = [join(folder, 'long.db'), join(folder, 'copy.db'), join(folder, 'copy.gz')];
    copyFileSync(longSeries(), sourceDbPath);
    initDatabase(sourceDbPath);
    // The copy is synchronous and the gzip streams; both count, because the pipeline's promise is
    // returned to the timer.
    const bare = await medianMs(1, () => {
      copyFileSync(sourceDbPath, copy);
      return pipeline(createReadStream(copy), createGzip(), createWriteStream(packed));
    });

    const destFile = join(folder, 'long.kelmobundle');
    const series = { name: 'Long', slug: 'long', description: '' };
    const options = { series, sourceDbPath, seriesDir: folder, destFile, appVersion: 'bench' };
    await watch('exporting a bundle', () => writeBundle(options), bare);
    await watch('importing a bundle', () => importBundle({ file: destFile, userDataDir: folder }), bare);
    // Reads the packed file of the bare run and writes over its copy, so it needs that run to have
    // come first.
    const unpack = () =>
      pipeline(createReadStream(packed), createGunzip({ chunkSize: 256 * 1024 }), createWriteStream(copy));
    show('  gunzip alone', await medianMs(1, unpack));
    console.log(`${megabytes(statSync(sourceDbPath).size)} travel as ${megabytes(statSync(destFile).size)}`);

    const file = join(folder, 'long.md');
    // Takes over the bundle's options but replaces `destFile`, as otherwise the bundle would be
    // overwritten. No bare time is given, since copy and gzip is no like work for a text file.
    await watch('exporting a readable file', () => writeReadable({ ...options, destFile: file, madeBy: 'bench' }));
    await watch('importing a readable file', () => importReadable({ file, userDataDir: folder }));
    console.log(`the readable file has ${megabytes(statSync(file).size)}`);
    closeDatabase();
  });
