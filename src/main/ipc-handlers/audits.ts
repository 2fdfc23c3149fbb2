import { getGraphAudit } from '../services/audits/graphAudit';
import { assembleFrameContinuityAuditInSlices, assembleSpatialAuditInSlices } from '../services/audits/movementAudits';
import { openChoreographyDemo } from '../services/audits/seedChoreographyDemo';
import { assembleTemporalAuditInSlices } from '../services/audits/temporalAudit';
import { assembleTraversalAuditInSlices } from '../services/audits/traversalAudit';
import { assembleAttentionList, assembleFrameMovementInSlices } from '../services/map/movement/frameMovement';
import { getHandlerContext, handle, pushSeriesSwitched } from './frame';

export function registerAuditChannels(): void {
  handle('map:audit', () => assembleSpatialAuditInSlices());
  handle('map:traversalAudit', () => assembleTraversalAuditInSlices());
  handle('frame:audit', (frameId) => assembleFrameContinuityAuditInSlices(frameId));
  handle('frame:assembleMovement', (frameId) => assembleFrameMovementInSlices(frameId));
  handle('frame:placesNeedingAttention', (frameId) => assembleAttentionList(frameId));
  handle('timeline:audit', () => assembleTemporalAuditInSlices());
  handle('graphview:getAudit', () => getGraphAudit());

  handle('dev:seedChoreographyDemo', async () => {
    const { userDataFolder, graphClient } = getHandlerContext();
    const demo = await openChoreographyDemo(userDataFolder, graphClient);
    pushSeriesSwitched(demo.series);
    return demo;
  });
}
