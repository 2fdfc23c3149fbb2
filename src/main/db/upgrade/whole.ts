import type { Database } from 'better-sqlite3';
import { inTransactionOn } from '../transaction';

/**
 * Runs an upgrade whole or not at all. Foreign keys are off meanwhile, or replacing a table would take along every row
 * that refers to it; SQLite takes that switch only outside a transaction.
 */
export function upgradeWhole(raw: Database, job: () => void): void {
  if (raw.inTransaction) throw new Error('A series file can only be upgraded outside a transaction.');
  raw.pragma('foreign_keys = OFF');
  try {
    inTransactionOn(raw, job);
  } finally {
    raw.pragma('foreign_keys = ON');
  }
}
