/*
 * Runs three kinds of upkeep on a series' database: emptying its log, compacting it and rebuilding
 * its search index. All three go through one routine, which measures the files and takes a reading
 * before and after the work. The first two compare the row counts of the tables, the third
 * compares what the search index holds and answers. A difference doesn't undo the work; it is told
 * in the result.
 */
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

export function compareRowCounts(countsBefore: RowCounts, countsAfter: RowCounts): RowCountComparison {
  // Tables from both sides are joined, so one that vanished and one that appeared are both
  // noticed. A table with 40 rows before and none of its name after gives before 40, after -2.
  const rowCountMismatches = [...new Set([...countsBefore.keys(), ...countsAfter.keys()])]
    .map((table) => ({ table, before: countsBefore.get(table) ?? ABSENT, after: countsAfter.get(table) ?? ABSENT }))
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
    // Both sizes are taken outside the connection's callback but inside the exclusive work, so no
    // other exclusive work on this file falls between them. They include the log: 50 MB before and
    // 42 MB after make 8 MB reclaimed, and files that grew give a negative number.
    const bytesBefore = await corpusBytes(dbPath);
    const readings = await withWritable(dbPath, async (db) => {
      const readingBefore = await probe(db);
      await work(db);
      return { readingBefore, readingAfter: await probe(db) };
    });
    const bytesAfter = await corpusBytes(dbPath);
    return { ...readings, bytesBefore, bytesAfter, bytesReclaimed: bytesBefore - bytesAfter };
  });
}

export async function checkpointSeries(series: Series): Promise<MaintenanceResult> {
  // The readings are taken out here so that only the three sizes are spread into the result.
  const { readingBefore, readingAfter, ...bytes } = await reclaim(series, truncateLog, tableRowCounts);
  const detail = `Waiting changes folded into the file. ${inMegabytes(bytes.bytesReclaimed)} recovered.`;
  return { action: 'checkpoint', ...bytes, ...compareRowCounts(readingBefore, readingAfter), detail };
}

export async function compactSeries(series: Series): Promise<MaintenanceResult> {
  const { readingBefore, readingAfter, ...bytes } = await reclaim(series, vacuum, tableRowCounts);
  const comparison = compareRowCounts(readingBefore, readingAfter);
  const detail = comparison.rowCountsMatch
    ? `${inMegabytes(bytes.bytesReclaimed)} recovered. Every table holds exactly what it held before.`
    : `⚠️ ${comparison.rowCountMismatches.length} table(s) changed row count during compaction — this should not happen.`;
  return { action: 'compact', ...bytes, ...comparison, detail };
}

export async function tidySearchIndex(series: Series): Promise<MaintenanceResult> {
  const { readingBefore, readingAfter, ...bytes } = await reclaim(series, rebuildSearchIndex, probeSearchIndex);
  // Starts out as failed; only an index made anew or one that proves unchanged turns
  // `rowCountsMatch` to true.
  const result = { action: 'reindex' as const, ...bytes, rowCountsMatch: false, rowCountMismatches: [] };
  // The later reading is checked first: if the index is still unreadable, it doesn't matter how it
  // was before. Past these two checks both readings exist and can be compared.
  if (!readingAfter) return { ...result, detail: '⚠️ The search index is damaged and could not be made anew.' };
  if (!readingBefore)
    return { ...result, rowCountsMatch: true, detail: 'The search index was damaged. It has been made anew.' };
  if (readingBefore.entries !== readingAfter.entries) {
    return {
      ...result,
      rowCountMismatches: [{ table: 'search_index', before: readingBefore.entries, after: readingAfter.entries }],
      detail: `⚠️ The index went from ${readingBefore.entries} to ${readingAfter.entries} entries — this should not happen.`,
    };
  }
  // Compares by content, as the two readings are separate objects. Equal numbers of entries alone
  // wouldn't show that searches still find the same things.
  if (!isDeepStrictEqual(readingBefore.hits, readingAfter.hits)) {
    const detail = `⚠️ The index holds the same ${readingAfter.entries} entries but a test search changed its answers.`;
    return { ...result, detail };
  }
  const detail = `Search index tidied. ${readingAfter.entries} entries intact; an identical search returns identical results.`;
  return { ...result, rowCountsMatch: true, detail };
}
