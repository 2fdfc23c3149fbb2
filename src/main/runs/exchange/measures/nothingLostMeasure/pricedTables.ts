/*
 * Lists every table of a newly made series with its group, its columns' classes, its foreign keys
 * and its row counts across copies of the live series. The schema comes first and drives the rest,
 * so a table found solely in an old series is not listed. Rows are counted in all copies, while
 * sample values come from a chosen few. The copies stay open until all tables are priced.
 */
import { join } from 'node:path';
import { messageOf } from '../../../../../shared/common/unknownValues';
import { BUNDLE_DB_ENTRY } from '../../../../../shared/exchange/bundleFormat';
import { getRawDatabase, openReadOnlyDatabase, type RawDatabase } from '../../../../db/database';
import { listTables, rowCount, tableExists } from '../../../../db/upgrade/probes';
import { AUTHORS_SERIES, copyDatabaseFiles } from '../../../kit/realSeries';
import { withEmptySeries } from '../../../kit/series';
import { classOf, groupOf } from './classes';
import type { Stage } from './stage';

const SAMPLED_SERIES: string[] = Object.values(AUTHORS_SERIES);
const SAMPLED_ROWS = 40;

interface Copy {
  slug: string;
  raw: RawDatabase;
  /** Why each table that could not be counted couldn't. */
  failures: string[];
}

/** The tables that this build gives a new series. */
function readSchema() {
  // Takes whichever series is open, so it has to be called inside `withEmptySeries`.
  const raw = getRawDatabase();
  const columnsOf = raw.prepare<[string], { name: string; type: string; pk: number }>(
    'SELECT name, type, pk FROM pragma_table_info(?)',
  );
  const keysOf = raw.prepare<[string], { from: string; table: string; to: string }>(
    'SELECT * FROM pragma_foreign_key_list(?)',
  );
  return listTables(raw).map((table) => ({ table, columns: columnsOf.all(table), keys: keysOf.all(table) }));
}

/**
 * Each table and copy has its own try, so one unreadable table costs neither the other copies nor
 * the other tables. Empty tables get no entry in `counts`, which keeps the number of entries equal
 * to the number of series that hold rows.
 */
function readRows(table: string, copies: Copy[]) {
  const counts: Record<string, number> = {};
  const sampled: Record<string, unknown>[] = [];
  // An identifier can't be bound as a parameter, hence the quoted name in the text. The limit
  // holds per series, so two sampled series give up to 80 rows.
  const firstRows = `SELECT * FROM "${table}" LIMIT ${SAMPLED_ROWS}`;
  for (const { slug, raw, failures } of copies) {
    try {
      // An older series lacks the table, and so has nothing in it to lose.
      if (!tableExists(raw, table)) continue;
      const count = rowCount(raw, table);
      if (count > 0) counts[slug] = count;
      if (SAMPLED_SERIES.includes(slug)) sampled.push(...raw.prepare<[], Record<string, unknown>>(firstRows).all());
    } catch (failure) {
      failures.push(messageOf(failure));
    }
  }
  return { counts, sampled };
}

function price({ table, columns, keys }: ReturnType<typeof readSchema>[number], copies: Copy[]) {
  const { counts, sampled } = readRows(table, copies);
  return {
    group: groupOf(table),
    columns: columns.map(({ name, type, pk }) => {
      const isForeignKey = keys.some(({ from }) => from === name);
      return {
        name,
        type,
        cls: classOf({ name, isKey: pk > 0, isForeignKey, samples: sampled.map((row) => row[name]) }),
      };
    }),
    fks: keys.map((key) => `${key.from}→${key.table}.${key.to}`),
    counts,
  };
}

/**
 * Counts of 5 and 7 in two series print as 12 rows in 2 series. Own and id columns are given as
 * numbers, the reference, JSON and media ones by name; bookkeeping columns appear in the census
 * alone.
 */
function lineOf(table: string, { group, columns, counts }: ReturnType<typeof price>): string {
  const namesOf = (wanted: string) => columns.filter(({ cls }) => cls === wanted).map(({ name }) => name);
  const held = Object.values(counts);
  const rows = held.reduce((sum, count) => sum + count, 0);
  return [
    `${table.padEnd(34)} [${group}] rows ${String(rows).padStart(7)} in ${String(held.length).padStart(2)} series`,
    ...['own', 'id'].map((cls) => `${cls} ${namesOf(cls).length}`),
    ...['id-ref', 'name-ref', 'json', 'media'].map((cls) => `${cls} ${namesOf(cls).join() || '-'}`),
  ].join(' · ');
}

export const priceTables: Stage = async ({ series, folder, say }) => {
  say('\n═══ A — THE EXPORT, PRICED PER TABLE ═══');
  const schema = await withEmptySeries(readSchema);
  const copies: Copy[] = [];
  // Opening happens inside the try, so if the third copy fails to open, the two already in
  // `copies` are still closed.
  try {
    for (const { slug, dbPath } of series) {
      const copyPath = join(folder, slug, BUNDLE_DB_ENTRY);
      await copyDatabaseFiles(dbPath, copyPath);
      copies.push({ slug, raw: openReadOnlyDatabase(copyPath), failures: [] });
    }
    const priced = schema.map((shape) => [shape.table, price(shape, copies)] as const);
    for (const [table, entry] of priced) say(lineOf(table, entry));
    for (const { slug, failures } of copies.filter((copy) => copy.failures.length > 0)) {
      say(`⚠️ ${slug}: ${failures.length} table(s) could not be read and count as empty (${failures[0]})`);
    }
    return Object.fromEntries(priced);
  } finally {
    for (const { raw } of copies) raw.close();
  }
};
