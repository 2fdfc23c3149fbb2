import { messageOf } from '../../../../shared/common/unknownValues';
import type { RawDatabase } from '../../../db/database';
import { identifier } from '../../../db/identifier';
import { sha256 } from '../../../files/sha256';

function digestOf(raw: RawDatabase, table: string): string {
  try {
    const rows = raw.prepare<[], object>(`SELECT * FROM ${identifier(table)}`).all();
    const texts = rows.map((row) => JSON.stringify(Object.entries(row).sort(([a], [b]) => (a < b ? -1 : 1))));
    return `${rows.length}:${sha256(texts.sort().join('\n')).slice(0, 16)}`;
  } catch (failure) {
    return `UNREADABLE:${messageOf(failure).split('\n')[0]}`;
  }
}

/** What each table holds, whatever the order of its rows and columns: the proof that something only reads. */
export function digestAll(raw: RawDatabase): Record<string, string> {
  const tables = raw
    .prepare<[], string>(
      "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name",
    )
    .pluck()
    .all();
  return Object.fromEntries(tables.map((table) => [table, digestOf(raw, table)]));
}
