import { copyFileSync, createReadStream, createWriteStream } from 'node:fs';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { closeDatabase, initDatabase } from '../../src/main/db/database';
import { withTemporaryRegistry } from '../../src/main/runs/kit/series';
import { importBundle } from '../../src/main/services/exchange/bundle/importBundle';
import { writeBundle } from '../../src/main/services/exchange/bundle/writeBundle';
import { writeReadable } from '../../src/main/services/exchange/readable/readableFile';
import { importReadable } from '../../src/main/services/exchange/readable/readableImport';
import { show, showAmount, showHold, within } from '../kit/figures';
import { longSeries } from '../kit/longSeries';
import { longestHoldMs, medianMs } from '../kit/timing';

const MOST_EXTRA_MB = 150;
const UPGRADE = 'a copy from elsewhere gets our tables and rules in one piece, before anybody sees it';

/** Reports the time of a job, the longest that it held the main loop, and the most memory that it added. */
async function watch(what: string, job: () => Promise<unknown>, bareMs?: number, holdsBecause?: string): Promise<void> {
  const before = process.memoryUsage.rss();
  let [peak, ms] = [before, 0];
  const sampler = setInterval(() => {
    peak = Math.max(peak, process.memoryUsage.rss());
  }, 10);
  const holdMs = await longestHoldMs(async () => {
    ms = await medianMs(1, job);
  });
  clearInterval(sampler);
  show(bareMs ? within(2 * bareMs, what) : what, ms, bareMs, 'copy and gzip');
  showHold(holdMs, holdsBecause);
  const memory = '… its extra memory';
  showAmount(bareMs ? within(MOST_EXTRA_MB, memory) : memory, (peak - before) / 1024 ** 2, 'MB');
}

/** A long series as a bundle and as a readable file, and back. */
export const measure = (): Promise<void> =>
  withTemporaryRegistry(async (folder) => {
    const [sourceDbPath, copy, packed] = [join(folder, 'long.db'), join(folder, 'copy.db'), join(folder, 'copy.gz')];
    copyFileSync(longSeries(), sourceDbPath);
    initDatabase(sourceDbPath);
    const bare = await medianMs(1, () => {
      copyFileSync(sourceDbPath, copy);
      return pipeline(createReadStream(copy), createGzip(), createWriteStream(packed));
    });

    const destFile = join(folder, 'long.kelmobundle');
    const series = { name: 'Long', slug: 'long', description: '' };
    const options = { series, sourceDbPath, seriesDir: folder, destFile, appVersion: 'bench' };
    await watch('exporting a bundle', () => writeBundle(options), bare);
    await watch('importing a bundle', () => importBundle({ file: destFile, userDataDir: folder }), bare, UPGRADE);

    const file = join(folder, 'long.md');
    await watch('exporting a readable file', () => writeReadable({ ...options, destFile: file, madeBy: 'bench' }));
    await watch('importing a readable file', () => importReadable({ file, userDataDir: folder }));
    closeDatabase();
  });
