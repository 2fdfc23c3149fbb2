import { writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname } from 'node:path';
import { COUNT_TABLES } from '../../../../shared/exchange/bundleFormat';
import type { BundleManifest, CollectionSettings } from '../../../../shared/types/exchange/exchange';
import { removeDatabase } from '../../../files/databaseFiles';
import { withCleanUp } from '../../../files/withCleanUp';
import { openWritableDatabase, type RawDatabase } from '../../database';
import { inTransactionOn } from '../../transaction';
import { DECLARED_TABLES } from '../../upgrade/declared';
import { columnsOf, listTables, rowCount } from '../../upgrade/probes';
import { createMissingTables } from '../../upgrade/tables';
import { withReadOnly } from '../../workerConnection';

/** The copy of a series' database that travels in its place. The series itself is only read. */

const PATH_COLUMNS = [
  { table: 'documents', column: 'source_path' },
  { table: 'ingestion_runs', column: 'log_path' },
];

/** Takes out what is this computer's and not the story's: keys, and the names of its folders. */
function sanitizeStagedCopy(db: RawDatabase, tables: string[]): void {
  if (tables.includes('saved_credentials')) db.exec('DELETE FROM saved_credentials');
  // Only this computer's key fetches them, and the series itself still does.
  if (tables.includes('sent_batches')) db.exec('DELETE FROM sent_batches');
  db.function('last_segment', (path) => String(path).split(/[/\\]/).at(-1));
  for (const { table, column } of PATH_COLUMNS) {
    if (!columnsOf(db, table).has(column)) continue;
    db.exec(`UPDATE ${table} SET ${column} = last_segment(${column}) WHERE ${column} <> last_segment(${column})`);
  }
  // A run that failed over a file names it by its whole path.
  const home = homedir();
  if (columnsOf(db, 'ingestion_runs').has('error') && dirname(home) !== home) {
    db.prepare("UPDATE ingestion_runs SET error = replace(error, :home, '~') WHERE instr(error, :home)").run({ home });
  }
}

function storeCollectionSettings(db: RawDatabase, settings: CollectionSettings): void {
  createMissingTables(
    db,
    DECLARED_TABLES.filter(({ name }) => name === 'collection_info'),
  );
  db.prepare('REPLACE INTO collection_info (id, settings_json, saved_at) VALUES (1, ?, ?)').run(
    JSON.stringify(settings),
    settings.savedAt,
  );
}

type Contents = Pick<BundleManifest, 'tables' | 'counts'>;

function prepareCopy(dbPath: string, collection?: CollectionSettings): Contents {
  const db = openWritableDatabase(dbPath);
  try {
    // Nothing is lost with this file, and waiting for the disk would hold up the window.
    db.pragma('synchronous = OFF');
    db.pragma('journal_mode = MEMORY');
    return inTransactionOn(db, () => {
      if (collection) storeCollectionSettings(db, collection);
      const tables = listTables(db);
      // It is made for others, and what she never saved she hasn't chosen to show them.
      if (collection && tables.includes('typed_chapters')) db.exec('DELETE FROM typed_chapters');
      sanitizeStagedCopy(db, tables);
      const counts = COUNT_TABLES.map((table) => [table, tables.includes(table) ? rowCount(db, table) : 0] as const);
      return { tables, counts: Object.fromEntries(counts) };
    });
  } finally {
    db.close();
  }
}

/** Everything that is committed, also what still sits in the write-ahead log, and nothing that was deleted. */
export async function copyDatabase(sourcePath: string, copyPath: string): Promise<void> {
  removeDatabase(copyPath);
  // The temporary folder may be every user's.
  writeFileSync(copyPath, '', { flag: 'wx', mode: 0o600 });
  await withReadOnly(sourcePath, (db) => db.query('VACUUM INTO ?', copyPath));
}

/** Writes the database that goes into a bundle to `stagedPath`, which the caller removes. */
export function stageDatabase(
  sourcePath: string,
  stagedPath: string,
  collection?: CollectionSettings,
): Promise<Contents> {
  // Copied twice: what a changed row said before stays in the gaps of its file, in part even with secure_delete.
  const draftPath = `${stagedPath}.draft`;
  return withCleanUp(
    () => removeDatabase(draftPath),
    async () => {
      await copyDatabase(sourcePath, draftPath);
      const contents = prepareCopy(draftPath, collection);
      await copyDatabase(draftPath, stagedPath);
      return contents;
    },
  );
}
