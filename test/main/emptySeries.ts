import { afterEach, beforeEach } from 'vitest';
import { closeDatabase, switchDatabase } from '../../src/main/db/database';

/** Opens a series in memory, with the whole schema, in the place of the one that is open. */
export function openEmptySeries(): void {
  switchDatabase(':memory:');
}

/** Gives every test of the file an empty series of its own. Call it above the hooks that fill the series. */
export function emptySeriesForEachTest(): void {
  beforeEach(openEmptySeries);
  afterEach(closeDatabase);
}
