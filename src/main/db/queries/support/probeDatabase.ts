import Database from 'better-sqlite3';

/** Whether SQLite works on this machine, tried on a database of its own. */
export function probeDatabase(): boolean {
  const database = new Database(':memory:');
  try {
    return database.prepare('SELECT 1 AS ok').pluck().get() === 1;
  } finally {
    database.close();
  }
}
