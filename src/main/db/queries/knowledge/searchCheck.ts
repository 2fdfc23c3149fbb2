import type { Steps } from '../../../../shared/common/steps';
import { currentDatabasePath, getRawDatabase } from '../../database';
import { SEARCHED } from '../../upgrade/search';
import { isBehindSql, reindexInSteps, type SearchedRows } from '../../upgrade/search/rows';
import { withReadOnly } from '../../workerConnection';

/** What the search has missed or holds wrongly, found on another thread: it takes reading much of the series. */
export const findSearchBehind = (): Promise<SearchedRows[]> =>
  withReadOnly(currentDatabasePath(), async (db) => {
    const staleRows: SearchedRows[] = [];
    for (const rows of SEARCHED) if ((await db.query(isBehindSql(rows))).length > 0) staleRows.push(rows);
    return staleRows;
  });

export function* catchUpSearch(staleRows: readonly SearchedRows[]): Steps<void> {
  const raw = getRawDatabase();
  for (const rows of staleRows) if (raw.open) yield* reindexInSteps(raw, rows);
}
