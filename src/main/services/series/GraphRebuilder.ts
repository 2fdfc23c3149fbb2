import { hasSeries, openDatabasePath } from '../../db/database';
import { createLogger } from '../app/logger';
import type { GraphClient } from '../graph/GraphClient';
import { graphMirrorsThisSeries } from '../graph/mirror';
import type { PutOptions } from '../records/recordNodes';
import { type BatchWriter, blankCounts, fillGraph, type GraphRebuildCounts } from './fillGraph';

export type { GraphRebuildCounts } from './fillGraph';

const log = createLogger('GraphRebuild');

function fillFromOpenSeries(
  graph: GraphClient,
  writeBatch: BatchWriter,
  options?: PutOptions,
): Promise<GraphRebuildCounts> {
  if (hasSeries()) return fillGraph(graph, writeBatch, options);
  log.info('No active series DB — skipping graph rebuild');
  return Promise.resolve(blankCounts());
}

/** Adds everything that the open series holds to a graph, in the place of what has the same names there. */
export const rebuildGraphFromSqlite = (graph: GraphClient): Promise<GraphRebuildCounts> =>
  fillFromOpenSeries(graph, (write) => write());

interface Rebuild {
  isOvertaken: boolean;
  ended?: Promise<GraphRebuildCounts>;
  /** What the graph holds in the end, which may be the work of a later rebuild. */
  counts?: Promise<GraphRebuildCounts>;
}
const latestRebuilds = new WeakMap<GraphClient, Rebuild>();
/** The series that each graph was last filled from, by its path. */
const filledFrom = new WeakMap<GraphClient, string>();

let rebuildListener = (): void => {};

/** Hears whenever a rebuild has ended, well or not. */
export function onRebuildEnded(listener: () => void): void {
  rebuildListener = listener;
}

async function renew(
  graph: GraphClient,
  rebuild: Rebuild,
  earlierRebuild?: Rebuild,
  notBefore?: Promise<void>,
): Promise<GraphRebuildCounts> {
  await earlierRebuild?.ended?.catch(() => undefined);
  await notBefore;
  const path = openDatabasePath();
  function unlessOvertaken<T>(work: () => Promise<T>): Promise<T> {
    if (rebuild.isOvertaken) throw new Error('A newer rebuild of the graph has begun.');
    return work();
  }
  try {
    // It may have been overtaken while it waited, and making a graph takes a while.
    const counts = await unlessOvertaken(() =>
      graph.renew((fresh) => fillFromOpenSeries(fresh, unlessOvertaken, { areNew: true })),
    );
    filledFrom.set(graph, path);
    return counts;
  } catch (failure) {
    // An empty graph is better than one that answers with the people of another story.
    if (!rebuild.isOvertaken && filledFrom.get(graph) !== path) {
      filledFrom.delete(graph);
      await graph.renew(() => Promise.resolve()).catch((why) => log.error('The graph could not be emptied', why));
    }
    throw failure;
  } finally {
    rebuildListener();
  }
}

/**
 * Makes the graph hold what the open series holds and nothing else. A rebuild gives way to a newer one, and whoever
 * waited for it waits for that one. None begins before `notBefore`, and who asks the graph waits for it from now on.
 */
export async function rebuildGraphReplacingAll(
  graph: GraphClient,
  notBefore?: Promise<void>,
): Promise<GraphRebuildCounts> {
  // A run that stayed with a series which is no longer open has changed nothing that the graph shows.
  if (!graphMirrorsThisSeries()) return blankCounts();
  const earlierRebuild = latestRebuilds.get(graph);
  if (earlierRebuild) earlierRebuild.isOvertaken = true;
  const rebuild: Rebuild = { isOvertaken: false };
  latestRebuilds.set(graph, rebuild);
  rebuild.ended = renew(graph, rebuild, earlierRebuild, notBefore);
  rebuild.counts = rebuild.ended.then(
    (counts) => (rebuild.isOvertaken ? lastCounts(graph) : counts),
    (failure) => (rebuild.isOvertaken ? lastCounts(graph) : Promise.reject(failure)),
  );
  return rebuild.counts;
}

const lastCounts = (graph: GraphClient) => latestRebuilds.get(graph)?.counts as Promise<GraphRebuildCounts>;

export const rebuildGraphForSeriesSwitch = rebuildGraphReplacingAll;

/** For whoever has to go on without a graph: the rows decide. Null when it could not be filled. */
export function tryRebuildGraph(graph: GraphClient, notBefore?: Promise<void>): Promise<GraphRebuildCounts | null> {
  return rebuildGraphReplacingAll(graph, notBefore).catch((failure) => {
    log.error('The graph could not be filled', failure);
    return null;
  });
}

/** How the newest rebuild has left the graph; waits for one that is under way. */
export async function graphStateAfterRebuild(graph: GraphClient): Promise<'connected' | 'disconnected'> {
  try {
    await latestRebuilds.get(graph)?.counts;
    return graph.isOpen() ? 'connected' : 'disconnected';
  } catch {
    return 'disconnected';
  }
}

/** For a question that only the graph can answer. */
export async function requireFilledGraph(graph: GraphClient): Promise<void> {
  if ((await graphStateAfterRebuild(graph)) === 'connected') return;
  throw new Error('The knowledge graph could not be built. Your story is safe; open it again to try once more.');
}
