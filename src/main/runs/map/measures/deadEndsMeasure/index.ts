import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../../../../../shared/common/unknownValues';
import { registryPathIn } from '../../../../db/registry';
import { getInstallation } from '../../../../services/app/installation';
import {
  copySeriesInto,
  type LiveSeries,
  listLiveSeries,
  liveSeriesRoot,
  makeReportFolder,
  readCopyOfSeries,
  traceOf,
  watchFingerprints,
  withCopyAt,
  withWorkFolder,
  writeJson,
} from '../../../kit/realSeries';
import { MAP_TARGETS } from '../localMaps';
import { type CopiedSeries, measureStoredTexts } from './storedTexts';
import { measureUnplaceable } from './unplaceable';

/** Two places where an author can get stuck: a text whose file is gone, and places that a local map can't show. */

const PLAN = '87-01';

async function namesBySlug(registryPath: string): Promise<Map<string, string>> {
  if (!existsSync(registryPath)) return new Map();
  return readCopyOfSeries(
    registryPath,
    (raw) => new Map(raw.prepare<[], [string, string]>('SELECT slug, name FROM series').raw().all()),
  );
}

/** A file that is no series is named and left out, and doesn't keep the others from being measured. */
async function copyReadable(onDisk: LiveSeries[], names: Map<string, string>, folder: string): Promise<CopiedSeries[]> {
  const copies: CopiedSeries[] = [];
  for (const series of onDisk) {
    const { slug } = series;
    try {
      copies.push({ slug, name: names.get(slug) ?? slug, dbPath: await copySeriesInto(folder, series) });
    } catch (failure) {
      console.log(`  FAILED: ${slug}: ${messageOf(failure)}`);
    }
  }
  return copies;
}

export const runDeadEndsMeasure = (): Promise<0 | 1> =>
  withWorkFolder('dead-ends-', async (folder) => {
    const reportFolder = makeReportFolder(PLAN, process.env.KELMO_DEADENDS_MEASURE_OUT);
    console.log(
      `MEASURE THE DEAD ENDS (${PLAN}) · ${new Date().toISOString()} · live root ${liveSeriesRoot()} (read-only) · temp ${folder}`,
    );
    const registryPath = registryPathIn(getInstallation().userDataFolder);
    const onDisk = listLiveSeries();
    const compareLive = await watchFingerprints([...onDisk, { slug: 'registry', dbPath: registryPath }]);
    const names = await namesBySlug(registryPath);
    const report: Record<'b' | 'c', object[]> = { b: [], c: [] };
    let failures = 0;
    try {
      console.log(
        `\n═══ B · WHAT A RE-READ WITHOUT THE FILE WOULD READ · ${onDisk.length} series on disk, ${names.size} in the registry ═══`,
      );
      const copies = await copyReadable(onDisk, names, join(folder, 'as-stored'));
      failures += onDisk.length - copies.length;
      report.b = measureStoredTexts(copies);

      console.log(`\n═══ C · THE LOCAL MAP'S "NOT PLACEABLE", SPLIT, AND THE JOIN TO MOVERS ═══`);
      for (const slug of MAP_TARGETS) {
        const series = onDisk.find((one) => one.slug === slug);
        if (series) {
          const copyPath = join(folder, `${slug}-map.db`);
          report.c.push(...(await withCopyAt(series.dbPath, copyPath, () => measureUnplaceable(slug))));
        } else {
          console.log(`  ${slug}: NOT ON DISK`);
          failures += 1;
        }
      }
    } catch (failure) {
      console.log(`FAILED: ${traceOf(failure)}`);
      failures += 1;
    }

    console.log('\n═══ THE LIVE FILES, BEFORE = AFTER ═══');
    for (const { name, before, after } of await compareLive()) {
      if (before !== after) failures += 1;
      console.log(`  ${before === after ? '=' : 'CHANGED'} ${name} · ${after}`);
    }
    writeJson(join(reportFolder, 'census.json'), report);
    console.log(`\n${failures === 0 ? 'OK' : `FAILURES: ${failures}`} · census.json written to ${reportFolder}`);
    return failures === 0 ? 0 : 1;
  });
