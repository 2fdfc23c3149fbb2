import { getRawDatabase, inTransaction, type RawDatabase } from '../../database';
import { perConnection } from '../../perConnection';
import type { TransactionJob } from '../../transaction';
import { locationBodySql, locationSearchTriggers, locationUnionSql } from '../../upgrade/search/locations';

/**
 * A trigger renews the search rows of both ends for every relation written, which for ten thousand takes seconds. Whoever
 * writes that many lets the index fall behind and then renews each row once. Should the program end in between, the next
 * opening of the series brings the index in step.
 */

/** One transaction, so no other writer ever finds the triggers gone. */
export function withLocationSearchBehind<T>(write: TransactionJob<T>): T {
  const raw = getRawDatabase();
  const triggers = locationSearchTriggers();
  return inTransaction<T>(() => {
    for (const { name } of triggers) raw.exec(`DROP TRIGGER IF EXISTS ${name}`);
    const outcome = write();
    for (const { statement } of triggers) raw.exec(statement);
    return outcome;
  });
}

/** Every name that the index has a location under, or should have after a write of the map. */
export const listSearchedLocationNames = (): string[] =>
  getRawDatabase()
    .prepare("SELECT c1 FROM search_index_content WHERE c0 = 'location' UNION SELECT name FROM map_places")
    .pluck()
    .all() as string[];

const statements = perConnection((raw: RawDatabase) => ({
  isInStep: raw.prepare(
    `SELECT 1 FROM search_index_content WHERE c0 = 'location' AND c1 = @name AND c3 = ${locationBodySql('@name')}`,
  ),
  renewal: locationUnionSql('@name')
    .split(';')
    .filter((text) => text.trim() !== '')
    .map((text) => raw.prepare(text)),
}));

export function renewLocationSearchRows(names: readonly string[]): void {
  const { isInStep, renewal } = statements(getRawDatabase());
  inTransaction(() => {
    for (const name of names.filter((name) => !isInStep.get({ name }))) {
      for (const statement of renewal) statement.run({ name });
    }
  });
}
