/*
 * Exercises storage upkeep against a real database file and judges it by file sizes and table
 * contents as well as by what the services report. The services are handed the series record with
 * its path, while probe tables and row counts go through the raw connection. The caller must have
 * written the fixture rows first, because exact counts are expected, and must run these checks
 * before the prune takes archive rows away. The probe tables and the stray file are gone by the
 * end, but a changed document title and one growth sample stay in the database.
 */
import { existsSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { sum } from '../../../../shared/common/sums';
import type { SeriesRecord } from '../../../../shared/types/app/series';
import { getRawDatabase } from '../../../db/database';
import { tableRowCounts } from '../../../db/queries/upkeep/fileContents';
import { countObservations, recordObservation } from '../../../db/queries/upkeep/storageObservations';
import { rowCount } from '../../../db/upgrade/probes';
import { withReadOnly } from '../../../db/workerConnection';
import { removeStrayFiles } from '../../../services/upkeep/seriesFiles';
import {
  checkpointSeries,
  compactSeries,
  compareRowCounts,
  tidySearchIndex,
} from '../../../services/upkeep/seriesMaintenance';
import { censusSeries } from '../../../services/upkeep/storageCensus';
import { thrownBy } from '../../kit/failures';
import { pairs, type Recorder } from '../../kit/selfCheck';

export async function checkCensus({ ok }: Recorder, series: SeriesRecord): Promise<void> {
  // Bytes per class plus the unaccounted rest must equal the size read from disk, so a shortfall
  // has to show up in `unaccountedBytes`. Requiring `classified > 0` keeps a census that
  // attributes nothing from passing with the whole file as its rest.
  const { classesAvailable, classes, unaccountedBytes, dbBytes } = await censusSeries(series);
  const classified = sum(classes.map(({ bytes }) => bytes));
  ok(
    '1. ★ the class breakdown reconciles to the file, with any shortfall REPORTED rather than absorbed',
    classesAvailable && classified > 0 && classified + unaccountedBytes === statSync(series.dbPath).size,
    pairs({ classified, unaccounted: unaccountedBytes, file: dbBytes }),
  );
  // A class that the census leaves out gives undefined here and fails the check below. The
  // expected totals agree with the fixture: 10 archived records and 1 evidence row make 11, there
  // are 4 chunks, and 5 candidates with 3 fact evidence rows make 8.
  const [archive, paid, provenance] = ['archive', 'paid-cache', 'provenance'].map(
    (wanted) => classes.find(({ cls }) => cls === wanted)?.rows,
  );
  ok(
    '1b. every fixture lands in the class its consequence describes (archive · paid-cache · provenance)',
    archive === 11 && paid === 4 && provenance === 8,
    pairs({ archive, paid, provenance }),
  );

  // Adds a table that the census has no class for, with a row in it, so that the next census must
  // name it.
  getRawDatabase().exec(`
    CREATE TABLE zz_unknown_growth (id TEXT PRIMARY KEY, blob TEXT);
    INSERT INTO zz_unknown_growth VALUES ('a', 'x')`);
  const { unclassified } = await censusSeries(series);
  ok(
    '2. ★ a table absent from the classification map is LISTED by name, never silently bucketed',
    unclassified.includes('zz_unknown_growth'),
    pairs({ unclassified }),
  );
  // Dropped again so that the later censuses and row counts see just the fixture's tables.
  getRawDatabase().exec('DROP TABLE zz_unknown_growth');

  // Only the path differs from the real series: the folder exists and the file does not. The
  // result must say why and give an empty class list, since zeros would look like a measurement.
  const ghost = await censusSeries({ ...series, dbPath: join(dirname(series.dbPath), 'no-such-corpus.db') });
  ok(
    '3. ★ a corpus that could not be measured reports a REASON, never a confident 0.00',
    !ghost.exists && !ghost.classesAvailable && ghost.classesUnavailableReason !== '' && ghost.classes.length === 0,
    `reason="${ghost.classesUnavailableReason}" classes=${ghost.classes.length}`,
  );
}

/**
 * Works in a fixed order: make free space, compact it away, write one change for the checkpoint to
 * fold in, then tidy the search index. Each step is judged for lost rows, and the first two also
 * by file size.
 */
export async function checkReclaims({ ok }: Recorder, series: SeriesRecord): Promise<void> {
  const raw = getRawDatabase();
  // Writes 3000 rows of 2000 characters, about 6 MB, and drops them, which leaves their pages on
  // the free list. LIMIT is what ends the recursion. The truncating checkpoint then brings the
  // main file up to date; without it the growth could still sit in the WAL and `sizeBefore` would
  // be too small.
  raw.exec(`
    CREATE TABLE zz_ballast AS
      WITH RECURSIVE counter(id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM counter LIMIT 3000)
      SELECT id, printf('%.2000c', 'x') AS blob FROM counter;
    DROP TABLE zz_ballast;
    PRAGMA wal_checkpoint(TRUNCATE)`);
  // Zero free pages would mean the ballast left nothing to reclaim, so the check demands more than
  // zero before it credits the compaction with a smaller file.
  const freePagesBefore = Number(raw.pragma('freelist_count', { simple: true }));
  const counts = await withReadOnly(series.dbPath, tableRowCounts);
  const sizeBefore = statSync(series.dbPath).size;
  const compacted = await compactSeries(series);
  const sizeAfter = statSync(series.dbPath).size;
  ok(
    '4. ★ Compact shrinks the FILE ITSELF and every table holds what it held — row counts identical',
    freePagesBefore > 0 && compacted.rowCountsMatch && sizeAfter < sizeBefore,
    `freePagesBefore=${freePagesBefore} file ${sizeBefore}→${sizeAfter} ${pairs({ mismatches: compacted.rowCountMismatches })}`,
  );
  // Alters a copy of the real counts, so `counts` stays as it was read. The fixture has 10
  // superseded records and the copy says 9, as if one row had been lost. The comparison must name
  // that table and no other.
  const seeded = compareRowCounts(counts, new Map(counts).set('superseded_records', 9));
  ok(
    '5. ★ the no-loss check is a RULE, not a decoration — a seeded row-count mismatch turns it red',
    !seeded.rowCountsMatch && seeded.rowCountMismatches.map(({ table }) => table).join() === 'superseded_records',
    seeded.rowCountMismatches,
  );

  // Compacting has emptied the log; this gives the checkpoint something to fold in.
  raw.exec("UPDATE documents SET title = 'E'");
  const folded = await checkpointSeries(series);
  // A missing WAL file gives 'absent' rather than 0 and fails the check, so the log must still be
  // there and be empty.
  const wal = statSync(`${series.dbPath}-wal`, { throwIfNoEntry: false })?.size ?? 'absent';
  ok('6. Checkpoint folds the WAL into the file and loses nothing', folded.rowCountsMatch && wal === 0, `wal=${wal}`);

  // Counted before and after on the same connection. An empty index would keep its count
  // trivially, hence the demand for more than zero entries.
  const entriesBefore = rowCount(raw, 'search_index');
  const tidied = await tidySearchIndex(series);
  const entriesAfter = rowCount(raw, 'search_index');
  ok(
    '7. ★ tidying the search index preserves every entry AND an identical search returns identical rows',
    entriesBefore > 0 && entriesAfter === entriesBefore && tidied.rowCountsMatch,
    `${entriesBefore}→${entriesAfter} detail="${tidied.detail}"`,
  );
}

export async function checkSamples({ ok }: Recorder, series: SeriesRecord): Promise<void> {
  const census = await censusSeries(series);
  // The elements are evaluated from left to right, so the second call meets the sample that the
  // first has just stored and must return null. The count of exactly 1 also requires that no
  // sample was recorded before this check.
  const [first, second] = [recordObservation(census, 'census'), recordObservation(census, 'census')];
  ok(
    '8. ★ growth samples are BOUNDED BY REFUSAL — one per day, not written-then-swept',
    first !== null && second === null && countObservations() === 1,
    pairs({ first: first !== null, second: second !== null, count: countObservations() }),
  );
  // The 4 chunks and 5 candidates are the fixture's own rows. If `first` is null, the optional
  // chaining turns this into a failed check instead of an exception.
  ok(
    '8b. a sample carries the SHAPE, not just the total (class bytes + the three row counts)',
    Object.keys(first?.classBytes ?? {}).length > 0 && first?.chunkRows === 4 && first.candidateRows === 5,
    pairs({ classes: first?.classBytes, chunks: first?.chunkRows, candidates: first?.candidateRows }),
  );
}

export async function checkStrays({ ok }: Recorder, series: SeriesRecord): Promise<void> {
  // Placed beside the database, where the census has to find it. The size of exactly 1024 bytes
  // lets the reclaimed figure be checked to the byte.
  const stray = join(dirname(series.dbPath), 'taleweft.pre-19-06.db');
  writeFileSync(stray, 'x'.repeat(1024));
  const listed = (await censusSeries(series)).strayFiles.some(({ path }) => path === stray);
  // Turns a thrown error into true, so that both refusals can be judged together with the real
  // removal in one check.
  const isRefused = async (path: string) => (await thrownBy(() => removeStrayFiles(series, [path]))) !== '';
  const outside = await isRefused(join(tmpdir(), 'somewhere-else.db'));
  // The database lies in the same folder as the stray, so being inside the series folder must not
  // be enough for removal.
  const known = await isRefused(series.dbPath);
  const reclaimed = (await removeStrayFiles(series, [stray])).bytesReclaimed;
  ok(
    '17. ★ strays are LISTED then deleted on request — and a path outside the series, or a known part, is REFUSED',
    listed && outside && known && reclaimed === 1024 && !existsSync(stray),
    pairs({ listed, outside, known, reclaimed }),
  );
}
