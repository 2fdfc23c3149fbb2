import { currentSeriesRunContext, hasSeries, inTransaction, openDatabasePath } from '../../db/database';
import type { TransactionJob } from '../../db/transaction';
import { createLogger } from '../app/logger';
import type { GraphClient } from './GraphClient';

/**
 * An act is one thing that was done, such as a Save: all its rows are committed together, and the graph follows. A
 * function named `…Rows` is a step of an act: it writes at once, and tells `mirror` what the graph needs.
 */

const log = createLogger('Graph');

/**
 * Whether the graph holds the series that a write goes to. The rows decide what exists; the graph receives every write
 * but one: that of a run which stayed with its series while the author opened another.
 */
export function graphMirrorsThisSeries(): boolean {
  const pinned = currentSeriesRunContext();
  return !pinned || pinned.dbPath === openDatabasePath();
}

interface MirrorWrite {
  graph: GraphClient;
  write(): Promise<unknown>;
}

/** What the open act has for the graph. An act never waits, so there is one at most. */
let pendingWrites: MirrorWrite[] | null = null;

/**
 * Has the graph written once the open act is committed, and not at all when it fails. `write` gives all its statements
 * before it waits for any, which keeps the graph in the order of the commits.
 */
export function mirror(graph: GraphClient, write: () => Promise<unknown>): void {
  if (!pendingWrites) throw new Error('Rows that the graph mirrors are written inside an act.');
  pendingWrites.push({ graph, write });
}

const MISSED_WRITE = 'missedWrite';

/** Hears that the graph is behind its rows. */
export function onMissedWrite(graph: GraphClient, listener: () => void): void {
  graph.on(MISSED_WRITE, listener);
}

/** The rows stand whatever becomes of the graph, so its failure is no failure of the act. */
async function send({ graph, write }: MirrorWrite): Promise<void> {
  try {
    await write();
  } catch (failure) {
    log.error('The graph missed a change and is behind until it is rebuilt', failure);
    graph.emit(MISSED_WRITE);
  }
}

/** For rows that a store has changed by itself. To be called once they are committed; `write` reads them as they are. */
export function mirrorCommitted(graph: GraphClient, write: () => Promise<unknown>): void {
  void send({ graph, write });
}

function commit<T>(rows: TransactionJob<T>): { outcome: T; writes: MirrorWrite[] } {
  if (pendingWrites) throw new Error('An act is open already: call the step that writes the rows.');
  const writes: MirrorWrite[] = [];
  pendingWrites = writes;
  try {
    // Without a series the steps still run: each has its own words for that.
    return { outcome: hasSeries() ? inTransaction<T>(rows) : (rows() as T), writes };
  } finally {
    pendingWrites = null;
  }
}

/** An act that the graph hears nothing of: for long work that has the graph rebuilt when it ends. */
export const runUnmirroredAct = <T>(rows: TransactionJob<T>): T => commit<T>(rows).outcome;

/** Commits all rows of an act, or none, before it returns. The answer comes when the graph has followed. */
export async function runAct<T>(rows: TransactionJob<T>): Promise<T> {
  const { outcome, writes } = commit<T>(rows);
  if (graphMirrorsThisSeries()) await Promise.all(writes.map(send));
  return outcome;
}
