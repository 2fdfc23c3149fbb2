import { clearLayout, getLayout, handPlacedCount, saveNodePositions } from '../db/queries/graphLayout';
import { getWholeGraph } from '../services/graph/graphAssembly';
import { getDesk, handle } from './frame';

export function registerGraphChannels(): void {
  handle('graph:getState', async () => {
    const { graphClient, graphIsFilled } = getDesk();
    await graphIsFilled;
    return graphClient.isOpen() ? 'connected' : 'disconnected';
  });

  handle('graphview:getWholeGraph', getWholeGraph);
  handle('graphview:getLayout', getLayout);
  handle('graphview:saveNodePositions', saveNodePositions);
  handle('graphview:handPlacedCount', handPlacedCount);
  handle('graphview:clearLayout', clearLayout);
}
