import type { BibleActor } from '../../../../shared/types/facts/bible';
import type { VariantCreation, VariantKind, VariantOptions } from '../../../../shared/types/records/variants';
import type { GraphClient } from '../../graph/GraphClient';
import { mirror } from '../../graph/mirror';
import { asAct } from '../mirroredRecords';
import type { RecordNodes } from '../recordNodes';
import { createEntityVariantCore, listVariantRecords, unlinkEntityVariantPair } from './variantRecords';

/** What can be done with the versions of one kind of record, each in its row and in the graph. */
export function variantOperations<Stored>(
  kind: VariantKind,
  { get, nodes }: { get(name: string): Stored | null; nodes: RecordNodes<Stored> },
) {
  /** Leaves the graph to the caller. */
  const createCore = (sourceName: string, label: string, options: VariantOptions, actor: BibleActor): VariantCreation =>
    createEntityVariantCore(kind, sourceName, label, options, actor);

  function createRows(
    graph: GraphClient,
    sourceName: string,
    label: string,
    options: VariantOptions,
    actor: BibleActor,
  ): VariantCreation {
    const creation = createCore(sourceName, label, options, actor);
    const record = get(creation.key) as Stored;
    mirror(graph, () => nodes.put(graph, [record]));
    return creation;
  }

  return {
    createCore,
    createRows,
    create: asAct(createRows),
    list: (name: string): string[] => listVariantRecords(kind, name),
    unlink: (nameA: string, nameB: string): void => unlinkEntityVariantPair(kind, nameA, nameB),
  };
}
