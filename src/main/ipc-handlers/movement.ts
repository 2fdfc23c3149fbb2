import { requireFinite } from '../db/queries/common/writtenFields';
import {
  assertMembership,
  listMemberships,
  readContainment,
  retractMembership,
} from '../db/queries/map/containmentEdges';
import { listVesselWaypoints } from '../db/queries/map/mapFrames';
import {
  approveCarrierProposals,
  assembleCarrierProposals,
  undoCarrierProposal,
} from '../services/map/movement/carrierProposal';
import { assembleMovementInSlices } from '../services/map/movement/movementGraph';
import {
  changePlaceFrame,
  removeVoyageStop,
  resolveVesselPositions,
  setVoyageStop,
} from '../services/map/movement/vesselMovement';
import { assembleVesselProposals, promoteVessels } from '../services/map/movement/vesselProposal';
import { handle } from './frame';

const coordinate = (value: unknown): number | null =>
  value === undefined || value === null ? null : requireFinite(value, 'a coordinate');

export function registerMovementChannels(): void {
  handle('movement:assemble', assembleMovementInSlices);
  handle('movement:unplacedCount', async () => (await assembleMovementInSlices()).unplaced.length);

  handle('map:vesselWaypoints', listVesselWaypoints);
  handle('map:vesselPositions', (seqIndex) =>
    resolveVesselPositions(requireFinite(seqIndex, 'the point in the story')),
  );
  handle('map:setVesselWaypoint', setVoyageStop);
  handle('map:deleteVesselWaypoint', ({ id, frameId }) => removeVoyageStop(id, frameId));
  handle('map:assignPlaceToFrame', ({ placeId, frameId, frameX, frameY }) =>
    changePlaceFrame({ placeId, frameId, frameX: coordinate(frameX), frameY: coordinate(frameY) }),
  );
  handle('map:vesselProposals', assembleVesselProposals);
  handle('map:promoteVessels', promoteVessels);

  handle('map:readContainment', readContainment);
  handle('map:listMemberships', listMemberships);
  handle('map:assertMembership', (input) => assertMembership({ ...input, source: 'human' }));
  handle('map:retractMembership', retractMembership);

  handle('map:carrierProposals', assembleCarrierProposals);
  handle('map:approveCarrierProposals', approveCarrierProposals);
  handle('map:undoCarrierProposal', undoCarrierProposal);
}
