import { hasSeries } from '../../db/database';
import { createLogger } from '../app/logger';
import type { GraphClient } from '../graph/GraphClient';
import { graphMirrorsThisSeries } from '../graph/mirror';
import { type BatchWriter, blankCounts, fillGraph, type GraphRebuildCounts } from './fillGraph';

export type { GraphRebuildCounts } from './fillGraph';

const log = createLogger('GraphRebuild');

function fillFromOpenSeries(graph: GraphClient, writeBatch: BatchWriter): Promise<GraphRebuildCounts> {
  if (hasSeries()) return fillGraph(graph, writeBatch);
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
const latest = new WeakMap<GraphClient, Rebuild>();

async function renew(graph: GraphClient, rebuild: Rebuild, earlier?: Rebuild): Promise<GraphRebuildCounts> {
  await earlier?.ended?.catch(() => undefined);
  return graph.renew((fresh) =>
    fillFromOpenSeries(fresh, (write) => {
      if (rebuild.isOvertaken) throw new Error('A newer rebuild of the graph has begun.');
      return write();
    }),
  );
}

/**
 * Makes the graph hold what the open series holds and nothing else. A rebuild gives way to a newer one, and whoever
 * waited for it waits for that one.
 */
export async function rebuildGraphReplacingAll(graph: GraphClient): Promise<GraphRebuildCounts> {
  // A run that stayed with a series which is no longer open has changed nothing that the graph shows.
  if (!graphMirrorsThisSeries()) return blankCounts();
  const earlier = latest.get(graph);
  if (earlier) earlier.isOvertaken = true;
  const rebuild: Rebuild = { isOvertaken: false };
  latest.set(graph, rebuild);
  rebuild.ended = renew(graph, rebuild, earlier);
  rebuild.counts = rebuild.ended.then(
    (counts) => (rebuild.isOvertaken ? lastCounts(graph) : counts),
    (failure) => (rebuild.isOvertaken ? lastCounts(graph) : Promise.reject(failure)),
  );
  return rebuild.counts;
}

const lastCounts = (graph: GraphClient) => latest.get(graph)?.counts as Promise<GraphRebuildCounts>;

export const rebuildGraphForSeriesSwitch = rebuildGraphReplacingAll;
