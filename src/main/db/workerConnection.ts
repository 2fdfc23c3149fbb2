import { once } from 'node:events';
import { createRequire } from 'node:module';
import { Worker } from 'node:worker_threads';
import type Database from 'better-sqlite3';
import { unprotectSidecars } from '../files/databaseFiles';
import { WRITING_PRAGMAS } from './connect';
import { hasOneLog } from './filePlace';
import { type FileThread, fileThreads } from './lostLog';

/** A connection that lives on a worker thread: a statement that takes seconds doesn't hold the main loop. */
export interface WorkerConnection {
  /** Runs one statement and answers its rows. Wait for it before sending the next. */
  query<Row>(sql: string, ...values: unknown[]): Promise<Row[]>;
}

interface Setup {
  driverPath: string;
  dbPath: string;
  options: Database.Options;
  pragmas: string[];
}

/** A failure loses its code on the way between threads, so the code travels beside its words. */
type Reply = { rows: unknown[] } | { message: string; code?: string };

/**
 * The whole program of the thread. It is started from this function's text, which works alike in the build, in tests
 * and in benchmarks; so it can use nothing that stands around it.
 */
function serveStatements(load: NodeJS.Require): void {
  const { parentPort, workerData }: typeof import('node:worker_threads') = load('node:worker_threads');
  const { driverPath, dbPath, options, pragmas }: Setup = workerData;
  let sqlite: Database.Database;

  function reply(work: () => unknown[]): void {
    try {
      parentPort?.postMessage({ rows: work() });
    } catch (failure) {
      const { message, code } = failure as NodeJS.ErrnoException;
      parentPort?.postMessage({ message, code });
    }
  }

  reply(() => {
    sqlite = new (load(driverPath))(dbPath, options);
    return pragmas.map((pragma) => sqlite.pragma(pragma));
  });
  parentPort?.on('message', (request: { sql: string; values: unknown[] } | null) => {
    if (request === null) {
      sqlite?.close();
      return parentPort.close();
    }
    reply(() => {
      const statement = sqlite.prepare(request.sql).bind(...request.values);
      if (statement.reader) return statement.all();
      statement.run();
      return [];
    });
  });
}

const BROKEN_OFF = 'The work on the file of this story broke off. Try again.';

async function onWorker<T>(setup: Omit<Setup, 'driverPath'>, job: (db: WorkerConnection) => Promise<T>): Promise<T> {
  const driverPath = createRequire(import.meta.url).resolve('better-sqlite3');
  if (!hasOneLog(setup.dbPath)) throw new Error(BROKEN_OFF);
  const worker = new Worker(`(${serveStatements})(require)`, { eval: true, workerData: { ...setup, driverPath } });
  const ended = once(worker, 'exit').catch(() => undefined);
  const thread: FileThread = { dbPath: setup.dbPath, isWriting: false, ended };
  fileThreads.add(thread);
  void ended.then(() => fileThreads.delete(thread));
  const lostReply = ended.then((): [Reply] => [{ message: BROKEN_OFF }]);

  async function nextRows<Row>(): Promise<Row[]> {
    const [reply] = (await Promise.race([once(worker, 'message'), lostReply])) as [Reply];
    if ('rows' in reply) return reply.rows as Row[];
    throw Object.assign(new Error(reply.message), { code: reply.code });
  }

  try {
    await nextRows();
    if (!hasOneLog(setup.dbPath)) throw new Error(BROKEN_OFF);
    thread.isWriting = !setup.options.readonly;
    return await job({
      query(sql, ...values) {
        worker.postMessage({ sql, values });
        return nextRows();
      },
    });
  } finally {
    worker.postMessage(null);
    await ended;
  }
}

/** Fulfilled when none of the threads has this file open any more, and it can be deleted. */
export const endOfThreadsOn = (dbPath: string): Promise<unknown> =>
  Promise.all([...fileThreads].flatMap((thread) => (thread.dbPath === dbPath ? thread.ended : [])));

const OPTIONS = { fileMustExist: true, timeout: 15_000 };

/** Reads a series file as it is. The connection is closed when the answer comes. */
export const withReadOnly = <T>(dbPath: string, job: (db: WorkerConnection) => Promise<T>): Promise<T> =>
  onWorker({ dbPath, options: { ...OPTIONS, readonly: true }, pragmas: ['page_count'] }, job);

/** The same for writing. What keeps the write lock for long belongs inside `runExclusively`. */
export function withWritable<T>(dbPath: string, job: (db: WorkerConnection) => Promise<T>): Promise<T> {
  unprotectSidecars(dbPath);
  return onWorker({ dbPath, options: OPTIONS, pragmas: WRITING_PRAGMAS }, job);
}
