import { hasPinnedWork } from './database';

const running = new Map<string, Promise<unknown>>();

/**
 * For work that keeps a series' write lock on another thread for seconds. It doesn't begin beside a task, whose next
 * write would fail; requests of the page wait for it (`exclusiveWorkOn`).
 */
export async function runExclusively<T>(dbPath: string, job: () => Promise<T>): Promise<T> {
  if (running.has(dbPath) || hasPinnedWork(dbPath)) {
    throw new Error('Taleweft is still working on this series. Try again when it has finished.');
  }
  const work = job().finally(() => running.delete(dbPath));
  running.set(
    dbPath,
    work.catch(() => undefined),
  );
  return work;
}

/** Fulfilled when the work on that series has ended, or on some series when none is named; undefined while there is none. */
export const exclusiveWorkOn = (dbPath?: string): Promise<unknown> | undefined =>
  dbPath === undefined ? [...running.values()][0] : running.get(dbPath);
