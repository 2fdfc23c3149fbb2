import type { BibleActor, BibleSubjectKind } from '../../../shared/types/bible';
import { getDatabase, isDatabaseInForce } from '../../db/database';
import type { Given, RecordChange } from '../../db/queries/records/recordStore';
import { createLogger } from '../app/logger';
import { recordAuthoredWrite } from '../facts/authoredWrites';
import type { GraphClient } from '../graph/GraphClient';
import { graphMirrorsThisSeries } from '../graph/mirror';
import type { RecordNodes } from './recordNodes';

const log = createLogger('Graph');

/**
 * A kind of record that stands in the series and is mirrored in the graph. Whether a record exists and what it holds is
 * read from its row alone. Only the headless runs that open no series keep records in the graph and nowhere else.
 */
interface MirroredKind<Stored> {
  kind: BibleSubjectKind;
  rows: { get(ref: string): Stored | null; upsert(record: Given<Stored>): void };
  nodes: RecordNodes<Stored>;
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
  if (!isDatabaseInForce()) await write();
  else if (graphMirrorsThisSeries()) {
    await write().catch((failure) => log.error('The graph missed a change and is behind until it is rebuilt', failure));
  }
}

/** Makes a record, or replaces the one that has its name: what isn't given is emptied. */
export async function createRecord<Stored>(
  { rows, nodes }: MirroredKind<Stored>,
  graph: GraphClient,
  ref: string,
  record: Given<Stored>,
): Promise<void> {
  if (!isDatabaseInForce()) return nodes.put(graph, [record as Stored]);
  rows.upsert(record);
  const stored = rows.get(ref) as Stored;
  await mirror(() => nodes.put(graph, [stored]));
}

/** Changes the given fields of a record that exists. What a person writes counts as the author's word from then on. */
export async function updateRecord<Stored extends object>(
  { kind, rows, nodes }: Updatable<Stored>,
  graph: GraphClient,
  ref: string,
  given: Given<Stored>,
  actor: BibleActor,
): Promise<void> {
  if (!isDatabaseInForce()) {
    const held = await nodes.get(graph, ref);
    const said = Object.entries(given).filter(([field, value]) => field !== 'name' && value !== undefined);
    if (held) await nodes.put(graph, [{ ...held, ...Object.fromEntries(said) }]);
    return;
  }
  const change = getDatabase().transaction(() => {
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
  if (isDatabaseInForce()) rows.remove(ref);
  await mirror(() => nodes.remove(graph, ref));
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
