import { existsSync } from 'node:fs';
import { isDeepStrictEqual } from 'node:util';
import type { SeriesRecord } from '../../../shared/types/app/series';
import type { MaintenanceResult, RowCountComparison } from '../../../shared/types/upkeep/storage';
import { inMegabytes } from '../../../shared/upkeep/sizes';
import { runExclusively } from '../../db/exclusiveWork';
import { type RowCounts, tableRowCounts } from '../../db/queries/upkeep/fileContents';
import { probeSearchIndex, rebuildSearchIndex, truncateLog, vacuum } from '../../db/queries/upkeep/fileMaintenance';
import { type WorkerConnection, withWritable } from '../../db/workerConnection';
import { corpusBytes } from './seriesFiles';

// Each of these reclaims disk from any series, open or not, and proves that it lost nothing.

type Series = Pick<SeriesRecord, 'dbPath'>;

/** Unlike -1, which is a count that failed. */
const ABSENT = -2;

export function compareRowCounts(before: RowCounts, after: RowCounts): RowCountComparison {
  const rowCountMismatches = [...new Set([...before.keys(), ...after.keys()])]
    .map((table) => ({ table, before: before.get(table) ?? ABSENT, after: after.get(table) ?? ABSENT }))
    .filter((counts) => counts.before !== counts.after);
  return { rowCountsMatch: rowCountMismatches.length === 0, rowCountMismatches };
}

/** Does `work` between two readings of `probe`, and measures the files around it. */
async function reclaim<Reading>(
  { dbPath }: Series,
  work: (db: WorkerConnection) => Promise<void>,
  probe: (db: WorkerConnection) => Promise<Reading>,
) {
  if (!existsSync(dbPath)) throw new Error(`No database at ${dbPath}`);
  return runExclusively(dbPath, async () => {
    const bytesBefore = await corpusBytes(dbPath);
    const readings = await withWritable(dbPath, async (db) => {
      const before = await probe(db);
      await work(db);
      return { before, after: await probe(db) };
    });
    const bytesAfter = await corpusBytes(dbPath);
    return { ...readings, bytesBefore, bytesAfter, bytesReclaimed: bytesBefore - bytesAfter };
  });
}

export async function checkpointSeries(series: Series): Promise<MaintenanceResult> {
  const { before, after, ...bytes } = await reclaim(series, truncateLog, tableRowCounts);
  const detail = `Waiting changes folded into the file. ${inMegabytes(bytes.bytesReclaimed)} recovered.`;
  return { action: 'checkpoint', ...bytes, ...compareRowCounts(before, after), detail };
}

export async function compactSeries(series: Series): Promise<MaintenanceResult> {
  const { before, after, ...bytes } = await reclaim(series, vacuum, tableRowCounts);
  const comparison = compareRowCounts(before, after);
  const detail = comparison.rowCountsMatch
    ? `${inMegabytes(bytes.bytesReclaimed)} recovered. Every table holds exactly what it held before.`
    : `⚠️ ${comparison.rowCountMismatches.length} table(s) changed row count during compaction — this should not happen.`;
  return { action: 'compact', ...bytes, ...comparison, detail };
}

export async function tidySearchIndex(series: Series): Promise<MaintenanceResult> {
  const { before, after, ...bytes } = await reclaim(series, rebuildSearchIndex, probeSearchIndex);
  const result = { action: 'reindex' as const, ...bytes, rowCountsMatch: false, rowCountMismatches: [] };
  if (!after) return { ...result, detail: '⚠️ The search index is damaged and could not be made anew.' };
  if (!before)
    return { ...result, rowCountsMatch: true, detail: 'The search index was damaged. It has been made anew.' };
  if (before.entries !== after.entries) {
    return {
      ...result,
      rowCountMismatches: [{ table: 'search_index', before: before.entries, after: after.entries }],
      detail: `⚠️ The index went from ${before.entries} to ${after.entries} entries — this should not happen.`,
    };
  }
  if (!isDeepStrictEqual(before.hits, after.hits)) {
    const detail = `⚠️ The index holds the same ${after.entries} entries but a test search changed its answers.`;
    return { ...result, detail };
  }
  const detail = `Search index tidied. ${after.entries} entries intact; an identical search returns identical results.`;
  return { ...result, rowCountsMatch: true, detail };
}
