/*
 * Connects the page to the gathering of scenes and annotations around timeline events, to minting
 * from an event, and to the saved timeline layout. Handlers passed by name receive the page's
 * arguments unchanged, so their parameters must match the channel's row.
 */
import { attachAnnotation, detachAnnotation, listEventAnnotations } from '../db/queries/audits/eventAnnotations';
import { clearTimelineLayout, getTimelineLayout, saveEventPositions } from '../db/queries/timeline/timelineLayout';
import { getMintForEvent, mintOnTimeline, undoMintOnTimeline } from '../services/audits/convergenceMint';
import { assembleGatherCatalogInSlices, assembleScenesFor } from '../services/audits/gatherCatalog';
import { getHandlerContext, handle, handleSeriesWrite } from './frame';
import { withRebuild } from './identity';

export function registerGatherChannels(): void {
  handle('gather:catalog', assembleGatherCatalogInSlices);
  handle('gather:attachments', listEventAnnotations);
  handle('gather:attach', attachAnnotation);
  handle('gather:detach', detachAnnotation);
  handle('gather:scenesFor', assembleScenesFor);

  // Options may be missing; the mint then gets an empty object and not undefined.
  handleSeriesWrite('mint:convergence', (eventId, options) =>
    mintOnTimeline(getHandlerContext().graphClient, eventId, options ?? {}),
  );
  handle('mint:forEvent', getMintForEvent);
  // The undo is called first and its result handed to withRebuild.
  handleSeriesWrite('mint:undo', (mintId) => withRebuild(undoMintOnTimeline(mintId)));

  handle('timeline:getLayout', getTimelineLayout);
  handle('timeline:saveLayout', saveEventPositions);
  handle('timeline:resetLayout', clearTimelineLayout);
}
