import { openReadOnlyDatabase } from '../../database';
import { tableExists } from '../../upgrade/probes';

export interface DocumentText {
  id: string;
  title: string | null;
  content: string | null;
}

/** The tables of any series file, whatever its age, a row at a time. */
export interface ReadableTables {
  documents(): Iterable<DocumentText>;
  has(table: string): boolean;
  rowsOf(table: string): Iterable<Record<string, unknown>>;
  close(): void;
}

/** Shows the series as it is now, also when the author goes on writing in it. */
export function readTables(dbPath: string): ReadableTables {
  const database = openReadOnlyDatabase(dbPath);
  database.exec('BEGIN');
  return {
    documents: () => database.prepare<[], DocumentText>('SELECT id, title, content FROM documents').iterate(),
    has: (table) => tableExists(database, table),
    rowsOf: (table) => database.prepare<[], Record<string, unknown>>(`SELECT * FROM ${table}`).iterate(),
    close: () => void database.close(),
  };
}
