import { withListsChanged } from '../../../shared/records/listChange';
import type { BibleActor, BibleSubjectKind } from '../../../shared/types/facts/bible';
import { hasSeries } from '../../db/database';
import type { Given, RecordChange, UpdateOptions } from '../../db/queries/records/recordStore';
import type { TransactionJob } from '../../db/transaction';
import { recordAuthoredWrite } from '../facts/authoredWrites';
import type { GraphClient } from '../graph/GraphClient';
import { mirror, runAct } from '../graph/mirror';
import { setAsideDeleted } from '../history/setAside';
import { requireRecordName } from './recordInput';
import type { RecordNodes } from './recordNodes';

/**
 * Makes a step an act of its own. The oldest self-checks open no series, and keep their records in the graph and nowhere
 * else: a writer that those checks call says under `graphOnly` what it does then. New writers need none.
 */
export const asAct =
  <Args extends unknown[], T>(
    rows: (...args: Args) => ReturnType<TransactionJob<T>>,
    graphOnly?: (...args: Args) => Promise<NoInfer<T>>,
  ) =>
  (...args: Args): Promise<T> =>
    graphOnly && !hasSeries() ? graphOnly(...args) : runAct<T>(() => rows(...args));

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
  rows: { update(ref: string, patch: Given<Stored>, options?: UpdateOptions): RecordChange<Stored> | null };
};
type Removable<Stored> = MirroredKind<Stored> & { rows: { remove(ref: string): void } };

const putWithoutRow = <Stored>({ nodes, graphOnly }: MirroredKind<Stored>, graph: GraphClient, record: Stored) =>
  graphOnly ? graphOnly(graph, record) : nodes.put(graph, [record]);

/** Makes a record, or replaces the one that has its name: what isn't given is emptied. */
export function putRecordRows<Stored>(
  { kind, rows, nodes }: MirroredKind<Stored>,
  graph: GraphClient,
  ref: string,
  record: Given<Stored>,
): void {
  requireRecordName(kind, ref);
  rows.upsert(record);
  const storedRecord = rows.get(ref) as Stored;
  mirror(graph, () => nodes.put(graph, [storedRecord]));
}

export const putRecord = <Stored>(
  records: MirroredKind<Stored>,
  graph: GraphClient,
  ref: string,
  record: Given<Stored>,
): Promise<void> =>
  hasSeries()
    ? runAct(() => putRecordRows(records, graph, ref, record))
    : putWithoutRow(records, graph, record as Stored);

/** Changes the given fields of a record that exists. What a person writes counts as the author's word from then on. */
export function updateRecordRows<Stored extends object>(
  { kind, rows, nodes }: Updatable<Stored>,
  graph: GraphClient,
  ref: string,
  patch: Given<Stored>,
  actor: BibleActor,
  options?: UpdateOptions,
): void {
  const change = rows.update(
    ref,
    withListsChanged(patch, () => rows.get(ref)),
    options,
  );
  if (!change) return;
  recordAuthoredWrite(kind, ref, change.before, change.after, actor);
  mirror(graph, () => nodes.put(graph, [change.after]));
}

export async function updateRecord<Stored extends object>(
  records: Updatable<Stored>,
  graph: GraphClient,
  ref: string,
  patch: Given<Stored>,
  actor: BibleActor,
): Promise<void> {
  if (hasSeries()) return runAct(() => updateRecordRows(records, graph, ref, patch, actor));
  const node = await records.nodes.get(graph, ref);
  const entries = Object.entries(patch).filter(([field, value]) => field !== 'name' && value !== undefined);
  if (node) await putWithoutRow(records, graph, { ...node, ...Object.fromEntries(entries) });
}

export function deleteRecordRows<Stored>({ rows, nodes }: Removable<Stored>, graph: GraphClient, ref: string): void {
  rows.remove(ref);
  mirror(graph, () => nodes.remove(graph, ref));
}

export const deleteRecord = <Stored>(records: Removable<Stored>, graph: GraphClient, ref: string): Promise<void> =>
  hasSeries() ? runAct(() => deleteRecordRows(records, graph, ref)) : records.nodes.remove(graph, ref);

/** What can be done with the records of a kind that go by their names: as a step of an act, and as an act of its own. */
export function recordOperations<Stored extends { name: string }>(
  records: Updatable<Stored> & Removable<Stored> & { kind: 'character' | 'location' | 'prop' | 'story_arc' },
) {
  type Named = Given<Stored> & { name: string };

  /** For a deleted record that returns: the facts under its name are its own. */
  const recreateRows = (graph: GraphClient, record: Named): void => putRecordRows(records, graph, record.name, record);

  function createRows(graph: GraphClient, record: Named): void {
    // Now, while all facts under the name are still those of a deleted namesake.
    setAsideDeleted(records.kind, requireRecordName(records.kind, record.name));
    recreateRows(graph, record);
  }

  return {
    createRows,
    recreateRows,
    updateRows: (
      graph: GraphClient,
      name: string,
      changes: Given<Stored>,
      actor: BibleActor,
      options?: UpdateOptions,
    ): void => updateRecordRows(records, graph, name, changes, actor, options),
    removeRows: (graph: GraphClient, name: string): void => deleteRecordRows(records, graph, name),

    create: asAct(createRows, (graph, record) => putWithoutRow(records, graph, record as Stored)),
    update: (graph: GraphClient, name: string, changes: Given<Stored>, actor: BibleActor): Promise<void> =>
      updateRecord(records, graph, name, changes, actor),
    remove: (graph: GraphClient, name: string): Promise<void> => deleteRecord(records, graph, name),
    list: (graph: GraphClient): Promise<Stored[]> => records.nodes.list(graph),
    get: (graph: GraphClient, name: string): Promise<Stored | null> => records.nodes.get(graph, name),
  };
}
