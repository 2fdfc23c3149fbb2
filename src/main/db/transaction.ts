import type { Database } from 'better-sqlite3';

/** Work that never waits: what a job wrote after a wait would land outside its transaction. */
export type TransactionJob<T> = () => T extends PromiseLike<unknown> ? never : T;

/**
 * Runs `job` whole or not at all on the given connection; inside another transaction it nests. The write lock is taken
 * at the start: SQLite waits for it there, but fails at once when a job that has read finds that another has written.
 */
export const inTransactionOn = <T>(raw: Database, job: TransactionJob<T>): T => raw.transaction(job).immediate() as T;
