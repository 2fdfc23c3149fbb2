import { openReadOnlyDatabase } from '../../database';

/** The title of the first book in a series file that isn't open; null when it has no book. */
export function readFirstBookTitle(dbPath: string): string | null {
  const sqlite = openReadOnlyDatabase(dbPath);
  try {
    return sqlite.prepare<[], string>('SELECT title FROM books ORDER BY number LIMIT 1').pluck().get() ?? null;
  } finally {
    sqlite.close();
  }
}
