import type { Database } from 'better-sqlite3';
import { withSmallCache } from '../../connect';
import { storedSql } from '../probes';
import { backfillLocationSearchIndex, locationSearchTriggers } from './locations';
import { backfillProseSearchIndex } from './prose';
import { recordSearchTriggers, reindexRecords } from './records';

export { createSearchTable } from './rows';

const TRIGGERS = [...recordSearchTriggers(), ...locationSearchTriggers()];

/** Triggers of earlier versions may name tables and columns that are about to change, which would stop the upgrade. */
export function dropOutdatedSearchTriggers(raw: Database): void {
  for (const { name, statement } of TRIGGERS) {
    if (storedSql(raw, 'trigger', name) !== statement) raw.exec(`DROP TRIGGER IF EXISTS ${name}`);
  }
}

export function bringSearchIndexInStep(raw: Database): void {
  for (const { name, statement } of TRIGGERS) {
    if (!storedSql(raw, 'trigger', name)) raw.exec(statement);
  }
  withSmallCache(raw, () => {
    reindexRecords(raw);
    backfillLocationSearchIndex(raw);
    backfillProseSearchIndex(raw);
  });
}
