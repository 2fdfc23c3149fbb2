import type { ForeignCodeReport } from '../../../../shared/types/exchange/exchange';
import { applySchema, openWritableDatabase, RETIRED_TABLES } from '../../database';
import { listTables } from '../../upgrade/probes';
import { leavingOutBrokenRows } from '../../upgrade/rebuilds';
import { withReadOnly } from '../../workerConnection';
import { replaceForeignCode } from './foreignCode';

export interface Damage {
  /** Why the file can be no series' database; null when it can. */
  fatal: string | null;
  /** The index holds nothing of its own, so it can be made anew. */
  inSearchIndex: boolean;
}

/**
 * The upgrade would make an empty series of an empty file, and
 * meets only the damage in the pages that it happens to read.
 */
export const findDamage = (dbPath: string): Promise<Damage> =>
  withReadOnly(dbPath, async (db) => {
    if ((await db.query('SELECT 1 FROM sqlite_master LIMIT 1')).length === 0)
      return { fatal: 'it is empty', inSearchIndex: false };
    // Only broken pages count: a row that breaks a rule of its table must not cost the author a backup.
    const findings = await db.query<{ quick_check: string }>('PRAGMA quick_check');
    const isFound = (what: RegExp): boolean => findings.some(({ quick_check }) => what.test(quick_check));
    return { fatal: isFound(/^\*{3} in database/) ? 'it has broken pages' : null, inSearchIndex: isFound(/fts5/i) };
  });

/**
 * Makes the database of a bundle one of this build's, whole in its one file. `knownTables` are those that it came with,
 * has now, or is right to lack; `leftOut` counts the rows that broke a rule of their table.
 */
export function upgradeImportedDatabase(
  dbPath: string,
  damage?: Damage,
): { foreignCode: ForeignCodeReport; knownTables: string[]; leftOut: number } {
  const db = openWritableDatabase(dbPath);
  try {
    db.pragma('journal_mode = WAL');
    // The upgrade renames some tables and drops others.
    const arrivedWith = listTables(db);
    let leftOut = 0;
    const foreignCode = replaceForeignCode(db, () => {
      // Not earlier: a stranger's trigger could sit on the index's own tables.
      if (damage?.inSearchIndex) db.exec("INSERT INTO search_index (search_index) VALUES ('rebuild')");
      leftOut = leavingOutBrokenRows(db, () => applySchema(db, { fromElsewhere: true }));
      // A stranger's would have us ask a provider, with the author's key, for whatever they name.
      db.exec('DELETE FROM sent_batches');
    });
    db.pragma('wal_checkpoint(TRUNCATE)');
    return { foreignCode, leftOut, knownTables: [...arrivedWith, ...listTables(db), ...RETIRED_TABLES] };
  } finally {
    db.close();
  }
}
