import Database from 'better-sqlite3';
import type { ForeignCodeReport } from '../../../../shared/types/exchange/exchange';
import { applySchema, type RawDatabase } from '../../database';
import { identifier } from '../../identifier';
import { inTransactionOn } from '../../transaction';

/** Views and triggers are programs, and those of a file from elsewhere never run here. */

interface StoredCode {
  type: string;
  name: string;
  sql: string;
}

/** Not asked for by their types: SQLite also runs a trigger that a doctored file lists as "TRIGGER". */
export const listViewsAndTriggers = (db: RawDatabase): StoredCode[] =>
  db
    .prepare<[], StoredCode>(
      "SELECT type, name, sql FROM sqlite_master WHERE type NOT IN ('table', 'index') ORDER BY rowid",
    )
    .all();

let codeOfThisBuild: StoredCode[] | undefined;

export function viewsAndTriggersOfThisBuild(): StoredCode[] {
  if (codeOfThisBuild) return codeOfThisBuild;
  const database = new Database(':memory:');
  try {
    applySchema(database);
    codeOfThisBuild = listViewsAndTriggers(database);
    return codeOfThisBuild;
  } finally {
    database.close();
  }
}

const ofTypes = (code: StoredCode[], ...types: string[]): StoredCode[] =>
  types.flatMap((wanted) => code.filter(({ type }) => type === wanted));

/** Leaves the database with this build's views and triggers, made after `upgrade` has run without any. */
export function replaceForeignCode(db: RawDatabase, upgrade?: (db: RawDatabase) => void): ForeignCodeReport {
  const ownCode = viewsAndTriggersOfThisBuild();
  const codeBefore = listViewsAndTriggers(db);
  const isAmong = (code: StoredCode[], { name, sql }: StoredCode): boolean =>
    code.some((other) => other.name === name && other.sql === sql);

  inTransactionOn(db, () => {
    for (const { type, name } of ofTypes(codeBefore, 'trigger', 'view')) {
      db.exec(`DROP ${type} IF EXISTS ${identifier(String(name))}`);
    }
    if (listViewsAndTriggers(db).length > 0) {
      throw new Error('This file holds a trigger or view that cannot be removed, so it was not imported.');
    }
  });
  upgrade?.(db);
  inTransactionOn(db, () => {
    const codeAfter = listViewsAndTriggers(db);
    for (const code of ofTypes(ownCode, 'view', 'trigger')) if (!isAmong(codeAfter, code)) db.exec(code.sql);
  });
  return {
    replaced: codeBefore.length,
    notOurs: codeBefore.filter((code) => !isAmong(ownCode, code)).map(({ type, name }) => `${type} ${name}`),
  };
}
