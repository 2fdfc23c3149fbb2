import { AsyncResource } from 'node:async_hooks';
import type { GraphClient } from '../graph/GraphClient';
import { onMissedWrite } from '../graph/mirror';
import { tryRebuildGraph } from './GraphRebuilder';

/** Long enough for one rebuild to serve all writes that fail together. */
const DELAY_MS = 500;

/** Has the graph filled anew from the rows whenever it has missed a write. */
export function rebuildAfterMissedWrites(graph: GraphClient): void {
  let isScheduled = false;

  function rebuild(): void {
    isScheduled = false;
    void tryRebuildGraph(graph);
  }

  function schedule(): void {
    if (!isScheduled) setTimeout(rebuild, DELAY_MS).unref();
    isScheduled = true;
  }

  // Bound, or the rebuild would read through the connection of the request that failed, which is closed by then.
  onMissedWrite(graph, AsyncResource.bind(schedule));
}
