/*
 * Serves the graph's state and the page's graph view with its saved node positions.
 */
import { clearLayout, getLayout, handPlacedCount, saveNodePositions } from '../db/queries/knowledge/graphLayout';
import { getWholeGraph } from '../services/knowledge/graphAssembly';
import { graphStateAfterRebuild } from '../services/series/GraphRebuilder';
import { getHandlerContext, handle } from './frame';

export function registerGraphChannels(): void {
  // The client is fetched at each request, since getHandlerContext throws until a window is bound.
  handle('graph:getState', () => graphStateAfterRebuild(getHandlerContext().graphClient));

  handle('graphview:getWholeGraph', getWholeGraph);
  handle('graphview:getLayout', getLayout);
  handle('graphview:saveNodePositions', saveNodePositions);
  handle('graphview:handPlacedCount', handPlacedCount);
  handle('graphview:clearLayout', clearLayout);
}
