import { setImmediate as nextTurn } from 'node:timers/promises';
import type { QueryResult } from '@ladybugdb/core';

export type GraphRow = Record<string, unknown>;

// Rows are made on the main loop, so a long answer is taken in pieces.
const ROWS_AT_ONCE = 250;

/** All rows of an answer. It is closed after that: an open one keeps the memory of its whole graph. */
export async function rowsOf(answer: QueryResult | QueryResult[]): Promise<GraphRow[]> {
  const results = [answer].flat();
  const lastResult = results.at(-1) as QueryResult;
  const rows: GraphRow[] = [];
  while (lastResult.hasNext()) {
    rows.push(lastResult.getNextSync() as GraphRow);
    if (rows.length % ROWS_AT_ONCE === 0) await nextTurn();
  }
  for (const result of results) result.close();
  return rows;
}
