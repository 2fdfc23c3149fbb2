import { AsyncResource } from 'node:async_hooks';
import { currentDatabasePath, openDatabasePath } from '../../db/database';
import { getStoredChapterState } from '../../db/queries/records/chapterStates';
import { getDraft } from '../../db/queries/records/drafts';
import { getSetupPayoff } from '../../db/queries/records/setupPayoffs';
import { getStoryArc } from '../../db/queries/records/storyArcs';
import { onRecordsRenumbered, type RenumberedRecords } from '../../db/queries/sections/chapterNumbers';
import type { GraphClient } from '../graph/GraphClient';
import { mirrorCommitted } from '../graph/mirror';
import { arcNodes } from './arcGraph';
import { chapterStateNodes, setupNodes } from './chapterKnowledge';
import { draftNodes } from './draftGraph';

const getExisting = <Ref, Stored>(refs: readonly Ref[], get: (ref: Ref) => Stored | null): Stored[] =>
  refs.flatMap((ref) => get(ref) ?? []);

const putRenumbered = (graph: GraphClient, { arcs, setups, drafts, states }: RenumberedRecords): Promise<unknown> =>
  Promise.all([
    arcNodes.put(graph, getExisting(arcs, getStoryArc)),
    setupNodes.put(graph, getExisting(setups, getSetupPayoff)),
    draftNodes.put(graph, getExisting(drafts, getDraft)),
    ...states.map((number) => chapterStateNodes.remove(graph, number)),
    chapterStateNodes.put(graph, getExisting([...new Set(states)], getStoredChapterState)),
  ]);

/** Has the graph follow when the order of the chapters gives records other numbers. */
export function mirrorRenumberedRecords(graph: GraphClient): void {
  // Bound, or the rows would be read through the connection of a pinned request, which is closed by then.
  const follow = AsyncResource.bind((series: string, renumbered: RenumberedRecords): void =>
    // A transaction never waits, so this comes after it.
    queueMicrotask(() => {
      if (series === openDatabasePath()) mirrorCommitted(graph, () => putRenumbered(graph, renumbered));
    }),
  );
  onRecordsRenumbered((renumbered) => follow(currentDatabasePath(), renumbered));
}
