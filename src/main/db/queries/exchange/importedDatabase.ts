import type { ForeignCodeReport } from '../../../../shared/types/exchange';
import { applySchema, openWritableDatabase, RETIRED_TABLES } from '../../database';
import { listTables } from '../../upgrade/probes';
import { replaceForeignCode } from './foreignCode';

/**
 * Makes the database of a bundle one of this build's, whole in its one file. `knownTables` are those that it came with,
 * has now, or is right to lack.
 */
export function upgradeImportedDatabase(dbPath: string): { foreignCode: ForeignCodeReport; knownTables: string[] } {
  const db = openWritableDatabase(dbPath);
  try {
    db.pragma('journal_mode = WAL');
    // The upgrade renames some tables and drops others.
    const arrivedWith = listTables(db);
    const foreignCode = replaceForeignCode(db, applySchema);
    db.pragma('wal_checkpoint(TRUNCATE)');
    return { foreignCode, knownTables: [...arrivedWith, ...listTables(db), ...RETIRED_TABLES] };
  } finally {
    db.close();
  }
}
