import type { Database } from 'better-sqlite3';
import { withSmallCache } from '../../connect';
import { storedSql } from '../probes';
import { backfillLocationSearchIndex, locationSearchTriggers, SEARCHED_LOCATIONS } from './locations';
import { backfillProseSearchIndex, SEARCHED_PROSE } from './prose';
import { recordSearchTriggers, reindexRecords, SEARCHED_RECORDS } from './records';
import type { SearchedRows } from './rows';

export { createSearchTable } from './rows';

const TRIGGERS = [...recordSearchTriggers(), ...locationSearchTriggers()];

/** Triggers of earlier versions may name tables and columns that are about to change, which would stop the upgrade. */
export function dropOutdatedSearchTriggers(raw: Database): void {
  for (const { name, statement } of TRIGGERS) {
    if (storedSql(raw, 'trigger', name) !== statement) raw.exec(`DROP TRIGGER IF EXISTS ${name}`);
  }
}

/** All that can be searched, for a check after the opening (`checkSearch`). */
export const SEARCHED: readonly SearchedRows[] = [...SEARCHED_RECORDS, SEARCHED_LOCATIONS, SEARCHED_PROSE];

/** `mayWait` leaves the check out where all triggers were in force: it reads much of a long series, and finds little. */
export function bringSearchIndexInStep(raw: Database, mayWait: boolean): void {
  const missing = TRIGGERS.filter(({ name }) => !storedSql(raw, 'trigger', name));
  for (const { statement } of missing) raw.exec(statement);
  if (mayWait && missing.length === 0) return;
  withSmallCache(raw, () => {
    reindexRecords(raw);
    backfillLocationSearchIndex(raw);
    backfillProseSearchIndex(raw);
  });
}
