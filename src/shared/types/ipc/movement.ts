/*
 * Types the requests about what moves on the map: the waypoints and positions of vessels, the
 * places assigned to a frame, and the proposals to approve or undo. Outside the two `movement:`
 * rows the channels begin with `map:`, so by the default rule their methods join those of map.ts
 * on the page. The containment and membership rows have `page: null` and get no method there.
 */
import type { VesselWaypoint, VesselWaypointInput } from '../map/map';
import type {
  CarrierApproval,
  CarrierApprovalReport,
  CarrierProposalReport,
  CarrierUndoResult,
  VesselPromotionReport,
  VesselProposalReport,
} from '../map/mapProposals';
import type {
  AssembledMovement,
  ContainmentView,
  FrameAssignment,
  FrameAssignmentResult,
  FrameMembership,
  MembershipRequest,
  MembershipResult,
  VesselPosition,
  VoyageAfterChange,
  WaypointResult,
} from '../map/movement';
import { channel } from './channel';

/**
 * A whole `VesselWaypoint` fits as well, since `Pick` asks only for these two fields. The voyage
 * comes back with `ok`, so an answer alone doesn't mean success.
 */
type DeleteWaypoint = (waypoint: Pick<VesselWaypoint, 'id' | 'frameId'>) => VoyageAfterChange & { ok: boolean };

/**
 * A `map:` name used here must not recur in map.ts: `CHANNELS` is assigned in the order of
 * `CATALOGUES`, and the later row there would replace this one.
 */
export const MOVEMENT_CHANNELS = {
  'movement:assemble': channel<() => AssembledMovement>()(),
  /** For the rail, which asks on every page: the whole movement of a long series is megabytes. */
  'movement:unplacedCount': channel<() => number>()(),

  'map:vesselWaypoints': channel<(frameId: string) => VesselWaypoint[]>()(),
  'map:vesselPositions': channel<(seqIndex: number) => VesselPosition[]>()(),
  'map:setVesselWaypoint': channel<(input: VesselWaypointInput) => WaypointResult>()(),
  'map:deleteVesselWaypoint': channel<DeleteWaypoint>()(),
  'map:assignPlaceToFrame': channel<(input: FrameAssignment) => FrameAssignmentResult>()(),
  'map:vesselProposals': channel<() => VesselProposalReport>()(),
  'map:promoteVessels': channel<(names: string[]) => VesselPromotionReport>()(),

  'map:readContainment': channel<() => ContainmentView>()({ page: null }),
  'map:listMemberships': channel<() => FrameMembership[]>()({ page: null }),
  'map:assertMembership': channel<(input: MembershipRequest) => MembershipResult>()({ page: null }),
  'map:retractMembership': channel<(id: string) => { removed: number }>()({ page: null }),

  'map:carrierProposals': channel<() => CarrierProposalReport>()(),
  'map:approveCarrierProposals': channel<(approvals: CarrierApproval[]) => CarrierApprovalReport>()(),
  'map:undoCarrierProposal': channel<(id: string) => CarrierUndoResult>()(),
};
