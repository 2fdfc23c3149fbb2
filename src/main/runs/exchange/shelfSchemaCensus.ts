/*
 * Goes through the installed series one by one, replaces the views and triggers in a temporary
 * copy of each database and prints a verdict per series. The list comes from a copy of the
 * registry. The result is 0 when none is bad or failed, otherwise 1.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../../../shared/common/unknownValues';
import { applySchema, openWritableDatabase } from '../../db/database';
import {
  listViewsAndTriggers,
  replaceForeignCode,
  viewsAndTriggersOfThisBuild,
} from '../../db/queries/exchange/foreignCode';
import { listSeries } from '../../db/queries/series/series';
import { registryPathIn } from '../../db/registry';
import { getInstallation } from '../../services/app/installation';
import { copySeries, requireDatabaseAt, withCopyOfRegistry } from '../kit/realSeries';
import { withTemporaryFolder } from '../kit/series';

/** What an import would do to the views and triggers of each of the author's series, tried on copies. */

type Verdict = [tag: 'OK' | 'BAD' | 'ERR' | 'SKIP', finding: string];

/**
 * The registry must exist before it is copied, and the series are listed while its copy is in use.
 * Sorting by name keeps the report in a steady order.
 */
async function listInstalledSeries(): Promise<{ name: string; dbPath: string }[]> {
  const registryPath = registryPathIn(getInstallation().userDataFolder);
  requireDatabaseAt(registryPath);
  return withCopyOfRegistry(registryPath, () => listSeries().sort((one, other) => (one.name < other.name ? -1 : 1)));
}

function judgeCopy(copyPath: string): Verdict {
  const copy = openWritableDatabase(copyPath);
  try {
    const { replaced, notOurs } = replaceForeignCode(copy, applySchema);
    // Counted after the replacement, so a view or trigger that is left over or missing shows as a
    // difference from this build's number.
    const [count, expected] = [listViewsAndTriggers(copy).length, viewsAndTriggersOfThisBuild().length];
    const check = copy.pragma('quick_check', { simple: true });
    // Prints the full number but at most six of the entries. These are reported only; the verdict
    // rests on the count and on quick_check.
    const foreign = notOurs.length > 0 ? `${notOurs.length} ${JSON.stringify(notOurs.slice(0, 6))}` : '0';
    return [
      count === expected && check === 'ok' ? 'OK' : 'BAD',
      `${replaced} replaced → ${count} (this build makes ${expected}); not this build's: ${foreign}; quick_check ${check}`,
    ];
  } finally {
    // Closed even when a step throws, before the temporary folder around the copy is done with.
    copy.close();
  }
}

async function judgeSeries(dbPath: string): Promise<Verdict> {
  if (!existsSync(dbPath)) return ['SKIP', 'no file'];
  try {
    // The `await` matters: without it a rejection would pass by the catch, and one unreadable
    // series would end the whole census.
    return await withTemporaryFolder(async (folder) => {
      const copyPath = join(folder, 'copy.db');
      await copySeries(dbPath, copyPath);
      return judgeCopy(copyPath);
    });
  } catch (failure) {
    return ['ERR', messageOf(failure)];
  }
}

export async function runShelfSchemaCensus(): Promise<number> {
  console.log('═══ KELMO_SHELF_SCHEMA_CENSUS (85-01) ═══');
  const series = await listInstalledSeries();
  let bad = 0;
  for (const { name, dbPath } of series) {
    const [tag, finding] = await judgeSeries(dbPath);
    console.log(`${tag.padEnd(6)}${name}: ${finding}`);
    // A skipped series is not counted as bad, though it stays in the total.
    if (tag === 'BAD' || tag === 'ERR') bad += 1;
  }
  const total = series.length;
  console.log(bad === 0 ? `SHELF_SCHEMA_CENSUS_OK ${total} series` : `SHELF_SCHEMA_CENSUS_BAD ${bad} of ${total}`);
  return bad === 0 ? 0 : 1;
}
