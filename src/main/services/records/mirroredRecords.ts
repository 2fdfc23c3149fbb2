import type { BibleActor, BibleSubjectKind } from '../../../shared/types/bible';
import { hasSeries, inTransaction } from '../../db/database';
import type { Given, RecordChange } from '../../db/queries/records/recordStore';
import type { TransactionJob } from '../../db/transaction';
import { createLogger } from '../app/logger';
import { recordAuthoredWrite } from '../facts/authoredWrites';
import type { GraphClient } from '../graph/GraphClient';
import { graphMirrorsThisSeries } from '../graph/mirror';
import type { RecordNodes } from './recordNodes';

const log = createLogger('Graph');

/**
 * The oldest self-checks open no series, and keep their records in the graph and nowhere else. Only this module asks;
 * a writer that those checks call says under `graphOnly` what it does then. New writers need none.
 */
const isGraphOnly = (): boolean => !hasSeries();

/**
 * A kind of record that stands in the series and is mirrored in the graph. Whether a record exists and what it holds is
 * read from its row alone.
 */
interface MirroredKind<Stored> {
  kind: BibleSubjectKind;
  rows: { get(ref: string): Stored | null; upsert(record: Given<Stored>): void };
  nodes: RecordNodes<Stored>;
  /** Writes a record that has no row, where `nodes.put` won't do for that. */
  graphOnly?(graph: GraphClient, record: Stored): Promise<void>;
}
type Updatable<Stored> = MirroredKind<Stored> & {
  rows: { update(ref: string, given: Given<Stored>): RecordChange<Stored> | null };
};
type Removable<Stored> = MirroredKind<Stored> & { rows: { remove(ref: string): void } };

/**
 * Brings the graph after a row that was just written. The row stands whatever becomes of the graph, which is made anew
 * from the rows at every start; so its failure is no failure of the save.
 */
export async function mirror(write: () => Promise<unknown>): Promise<void> {
  if (isGraphOnly()) await write();
  else if (graphMirrorsThisSeries()) {
    await write().catch((failure) => log.error('The graph missed a change and is behind until it is rebuilt', failure));
  }
}

interface MirroredWrite<Written> {
  /** Checks and writes the rows, and answers what the graph has to know of them. */
  rows: TransactionJob<Written>;
  /** Stands in for `rows` where there are none. */
  graphOnly(): Written | Promise<Written>;
  graph(written: Written): Promise<unknown>;
}

/** Writes rows in one transaction, before any wait, and brings the graph after them. */
export async function writeMirrored<Written>({ rows, graphOnly, graph }: MirroredWrite<Written>): Promise<Written> {
  const written = isGraphOnly() ? await graphOnly() : inTransaction<Written>(rows);
  await mirror(() => graph(written));
  return written;
}

export async function removeMirrored(removeRows: () => void, removeFromGraph: () => Promise<unknown>): Promise<void> {
  if (!isGraphOnly()) inTransaction(removeRows);
  await mirror(removeFromGraph);
}

const putWithoutRow = <Stored>({ nodes, graphOnly }: MirroredKind<Stored>, graph: GraphClient, record: Stored) =>
  graphOnly ? graphOnly(graph, record) : nodes.put(graph, [record]);

/** Makes a record, or replaces the one that has its name: what isn't given is emptied. */
export async function createRecord<Stored>(
  records: MirroredKind<Stored>,
  graph: GraphClient,
  ref: string,
  record: Given<Stored>,
): Promise<void> {
  if (isGraphOnly()) return putWithoutRow(records, graph, record as Stored);
  const { rows, nodes } = records;
  rows.upsert(record);
  const stored = rows.get(ref) as Stored;
  await mirror(() => nodes.put(graph, [stored]));
}

/** Changes the given fields of a record that exists. What a person writes counts as the author's word from then on. */
export async function updateRecord<Stored extends object>(
  records: Updatable<Stored>,
  graph: GraphClient,
  ref: string,
  given: Given<Stored>,
  actor: BibleActor,
): Promise<void> {
  const { kind, rows, nodes } = records;
  if (isGraphOnly()) {
    const held = await nodes.get(graph, ref);
    const said = Object.entries(given).filter(([field, value]) => field !== 'name' && value !== undefined);
    if (held) await putWithoutRow(records, graph, { ...held, ...Object.fromEntries(said) });
    return;
  }
  const change = inTransaction(() => {
    const change = rows.update(ref, given);
    if (change) recordAuthoredWrite(kind, ref, change.before, change.after, actor);
    return change;
  });
  if (change) await mirror(() => nodes.put(graph, [change.after]));
}

export async function deleteRecord<Stored>(
  { rows, nodes }: Removable<Stored>,
  graph: GraphClient,
  ref: string,
): Promise<void> {
  await removeMirrored(
    () => rows.remove(ref),
    () => nodes.remove(graph, ref),
  );
}

/** What can be done with the records of a kind that go by their names. */
export const recordOperations = <Stored extends { name: string }>(records: Updatable<Stored> & Removable<Stored>) => ({
  create: (graph: GraphClient, record: Given<Stored> & { name: string }): Promise<void> =>
    createRecord(records, graph, record.name, record),
  update: (graph: GraphClient, name: string, changes: Given<Stored>, actor: BibleActor): Promise<void> =>
    updateRecord(records, graph, name, changes, actor),
  remove: (graph: GraphClient, name: string): Promise<void> => deleteRecord(records, graph, name),
  list: (graph: GraphClient): Promise<Stored[]> => records.nodes.list(graph),
  get: (graph: GraphClient, name: string): Promise<Stored | null> => records.nodes.get(graph, name),
});
