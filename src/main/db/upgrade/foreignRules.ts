import Sqlite, { type Database } from 'better-sqlite3';
import { identifier } from '../identifier';
import { DECLARED_TABLES } from './declared';
import { listTables, sameStatement, storedSql, withoutBlanks } from './probes';
import { rebuildTable } from './rebuilds';
import { createSearchTable, SEARCH_CONTENT_INDEX } from './search/rows';

/**
 * The rules of a table act on every later write: UNIQUE … ON CONFLICT REPLACE deletes rows, and a unique index refuses
 * them. A file from elsewhere may bring any rule along.
 */

const OWN_INDEXES = [...DECLARED_TABLES.flatMap(({ indexes }) => indexes), SEARCH_CONTENT_INDEX];

interface Stored {
  name: string;
  sql: string;
}

/** Comes before the upgrade writes anything. What is missing then, it makes. */
export function dropForeignIndexes(raw: Database): void {
  const query = raw.prepare<[], Stored>("SELECT name, sql FROM sqlite_master WHERE type = 'index' AND sql <> ''");
  for (const { name, sql } of query.all()) {
    const ownIndex = OWN_INDEXES.find((index) => index.name === name);
    if (!ownIndex || !sameStatement(sql, ownIndex.create)) raw.exec(`DROP INDEX ${identifier(name)}`);
  }
  if (searchTablesOf(raw) !== ownSearchTables()) raw.exec('DROP TABLE IF EXISTS search_index');
}

/** FTS5 keeps its index in ordinary tables. */
const searchTablesOf = (raw: Database): string =>
  raw
    .prepare<[], string>(
      "SELECT sql FROM sqlite_master WHERE type = 'table' AND name LIKE 'search\\_index%' ESCAPE '\\' ORDER BY name",
    )
    .pluck()
    .all()
    .join();

function ownSearchTables(): string {
  const database = new Sqlite(':memory:');
  try {
    createSearchTable(database);
    return searchTablesOf(database);
  } finally {
    database.close();
  }
}

/** What a CREATE TABLE defines, in one order: a column that joined the table later stands at its end. */
function definitionsIn(statement: string): string {
  let depth = 0;
  const inLines = withoutBlanks(statement).replace(/[(),]/g, (sign) => {
    if (sign === ')') depth -= 1;
    const separates = depth === (sign === ',' ? 1 : 0);
    if (sign === '(') depth += 1;
    return separates ? '\n' : sign;
  });
  return inLines.split('\n').sort().join('\n');
}

export function dropForeignRules(raw: Database): void {
  for (const { name, create } of DECLARED_TABLES) {
    const sql = storedSql(raw, 'table', name) ?? '';
    if (definitionsIn(sql) !== definitionsIn(create)) rebuildTable(raw, name);
  }
  for (const name of listUnknownReferring(raw)) {
    // What no build of ours knows keeps its rows, and holds none of ours fast.
    const [plain, table] = [identifier(`${name}_plain`), identifier(name)];
    raw.exec(
      `CREATE TABLE ${plain} AS SELECT * FROM ${table}; DROP TABLE ${table}; ALTER TABLE ${plain} RENAME TO ${table}`,
    );
  }
}

/** A record can't be deleted while another table refers to it. */
const listUnknownReferring = (raw: Database): string[] =>
  listTables(raw).filter(
    (table) =>
      !DECLARED_TABLES.some(({ name }) => name === table) &&
      raw.prepare('SELECT 1 FROM pragma_foreign_key_list(?)').get(table) !== undefined,
  );
