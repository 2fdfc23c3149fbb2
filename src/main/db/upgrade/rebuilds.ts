import type { Database } from 'better-sqlite3';
import { identifier } from '../identifier';
import { DECLARED_TABLES, type DeclaredTable, declaredTable } from './declared';
import { columnsOf, indexesOf, rowCount, storedSql } from './probes';
import { upgradeWhole } from './whole';

interface Rebuild {
  /** What new columns hold where the declared default would be wrong, as SQL over the old table. */
  filled?: Record<string, string>;
  /** Columns that the table gives up; any other that its declaration doesn't know is kept. */
  without?: readonly string[];
}

const brokenRowsLeftOut = new WeakMap<Database, number>();

/**
 * While `job` runs, a row that breaks a rule of its table is left out where the table is made anew, and does not stop
 * the upgrade. Answers how many those were.
 */
export function leavingOutBrokenRows(raw: Database, job: () => void): number {
  brokenRowsLeftOut.set(raw, 0);
  try {
    job();
    return brokenRowsLeftOut.get(raw) ?? 0;
  } finally {
    brokenRowsLeftOut.delete(raw);
  }
}

/**
 * SQLite can't change a rule or a key in place, so the table is made anew as declared and its rows are copied, in their
 * order. Must run inside `upgradeWhole`.
 */
export function rebuildTable(raw: Database, name: string, { filled = {}, without = [] }: Rebuild = {}): void {
  const { create, columns } = declaredTable(name);
  const next = `${name}_rebuilt`;
  const declared = columns.map((column) => column.name);
  const present = columnsOf(raw, name);
  raw.exec(create.replace(name, next));
  for (const column of present) {
    if (!declared.includes(column) && !without.includes(column)) addUndeclaredColumn(raw, name, next, column);
  }
  const copied = [...columnsOf(raw, next)].filter((column) => present.has(column) || column in filled);
  const values = copied.map((column) => filled[column] ?? identifier(column));
  const leftOut = brokenRowsLeftOut.get(raw);
  raw.exec(
    `INSERT ${leftOut === undefined ? '' : 'OR IGNORE'} INTO ${next} (${copied.map(identifier).join(', ')})
     SELECT ${values.join(', ')} FROM ${name} ORDER BY rowid`,
  );
  const [countBefore, countAfter] = [rowCount(raw, name), rowCount(raw, next)];
  if (leftOut !== undefined) brokenRowsLeftOut.set(raw, leftOut + countBefore - countAfter);
  else if (countBefore !== countAfter) {
    const consequence = LOCATOR_TABLES.includes(name) ? " The bible's citations are incomplete." : '';
    throw new Error(`${name} rebuild LOST ROWS: ${countBefore} → ${countAfter}.${consequence}`);
  }
  raw.exec(`DROP TABLE ${name}`);
  // Otherwise the renaming fails over every trigger that names the table, which is missing at this moment.
  raw.pragma('legacy_alter_table = ON');
  try {
    raw.exec(`ALTER TABLE ${next} RENAME TO ${name}`);
  } finally {
    raw.pragma('legacy_alter_table = OFF');
  }
}

/** Any other could be a program, or refuse the rows that this build writes without the column. */
const PLAIN_DEFAULT = /^(-?\d+(\.\d+)?|'([^']|'')*'|datetime\('now'\))$/;

/** What the file says of the column may be a stranger's, and becomes SQL here. */
function addUndeclaredColumn(raw: Database, table: string, next: string, column: string): void {
  const { type, notnull, dflt_value } = raw
    .prepare('SELECT type, "notnull", dflt_value FROM pragma_table_info(?) WHERE name = ?')
    .get(table, column) as { type: string; notnull: 0 | 1; dflt_value: string | null };
  const isPlain = dflt_value !== null && PLAIN_DEFAULT.test(dflt_value);
  const rules = isPlain ? `${notnull ? 'NOT NULL' : ''} DEFAULT (${dflt_value})` : '';
  raw.exec(`ALTER TABLE ${next} ADD COLUMN ${identifier(column)} ${/^\w*$/.test(type) ? type : ''} ${rules}`);
}

/** Makes a table anew when the rules in the file don't admit every word that its columns may hold by now. */
export function admitNewWords(raw: Database, { name, columns }: DeclaredTable): void {
  const sql = storedSql(raw, 'table', name);
  if (!sql) return;
  const present = columnsOf(raw, name);
  const missing = columns
    .filter((column) => present.has(column.name))
    .flatMap((column) => column.words)
    .filter((word) => !sql.includes(word));
  if (missing.length === 0) return;
  if (name === 'ingestion_candidates') refuseUnknownStatusRule(sql);
  console.log(`[db] ${name} CHECK is behind the code — rebuilding to add: ${missing.join(', ').replaceAll("'", '')}`);
  rebuildTable(raw, name);
}

const FIVE_STATUSES = "status IN ('pending','approved','rejected','likely-unrelated','superseded')";

/** Every version wrote this rule alike. In other words it is somebody else's, who may have meant more by it. */
function refuseUnknownStatusRule(sql: string): void {
  if (!sql.includes("'superseded'") || sql.includes("'blocked'") || sql.includes(FIVE_STATUSES)) return;
  throw new Error(
    'ingestion_candidates.status CHECK is in an unrecognised shape; refusing to rebuild the table blindly',
  );
}

/** The tables whose passages say how precisely they are located. */
const LOCATOR_TABLES: readonly string[] = ['bible_fact_evidence', 'superseded_record_evidence'];

/** For a repair that works on a file which it didn't open as a series. */
export function migrateEvidenceLocatorChecks(raw: Database): void {
  upgradeWhole(raw, () => {
    for (const table of LOCATOR_TABLES) {
      // They go with the old table, and no later step of an upgrade follows here to make them again.
      const indexes = indexesOf(raw, table);
      admitNewWords(raw, declaredTable(table));
      for (const { name, sql } of indexes) if (!storedSql(raw, 'index', name)) raw.exec(sql);
    }
  });
}

/** A position that was saved alone was dragged there by the author; a layout saves all of its positions at once. */
const PLACED_BY = "CASE WHEN count(*) OVER (PARTITION BY updated_at) = 1 THEN 'hand' ELSE 'layout' END";

export function rebuildOutdatedTables(raw: Database): void {
  for (const table of DECLARED_TABLES) admitNewWords(raw, table);
  if (!columnsOf(raw, 'graph_layout').has('layout')) {
    rebuildTable(raw, 'graph_layout', { filled: { placed_by: PLACED_BY } });
  }
  if (!columnsOf(raw, 'containment_edges').has('from_event_id')) rebuildTable(raw, 'containment_edges');
  // Its kinds are an open vocabulary now.
  if (storedSql(raw, 'table', 'map_frames')?.includes('CHECK (frame_kind')) rebuildTable(raw, 'map_frames');
}
