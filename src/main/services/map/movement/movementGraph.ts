import { foldCarriers } from '../../../../shared/map/carrierFold';
import { movementOf } from '../../../../shared/map/movementModel';
import { joinPresences } from '../../../../shared/map/presenceLadder';
import { waypointAt } from '../../../../shared/map/vesselPositions';
import { closeGroups } from '../../../../shared/records/variantGroups';
import type { MapPlace } from '../../../../shared/types/map';
import type { AssembledMovement, CarriedJoin, PresenceJoin } from '../../../../shared/types/movement';
import type { StoryEvent } from '../../../../shared/types/timeline';
import { keptUntilWritten } from '../../../db/keptUntilWritten';
import { listMemberships, listMergeCanonicals } from '../../../db/queries/map/containmentEdges';
import { listAllVesselWaypoints, listFrames } from '../../../db/queries/map/mapFrames';
import { listPlaces } from '../../../db/queries/map/mapPlaces';
import { listVariantLinks } from '../../../db/queries/records/variants/entityVariants';
import { listEvents } from '../../../db/queries/timeline/storyEvents';
import { openVesselLens } from './vesselMovement';

/** Where the scenes themselves put everybody, without what carriers add. */
export const joinBookPresences = (
  events: readonly StoryEvent[] = listEvents(),
  places: readonly MapPlace[] = listPlaces(),
): PresenceJoin => joinPresences(events, places, closeGroups(listVariantLinks('location')));

/** Where everybody is, carried or not. Whoever has read the events, in story order, may hand them over. */
export function resolvePresences(events: readonly StoryEvent[] = listEvents()): CarriedJoin {
  const places = listPlaces();
  const voyages = listAllVesselWaypoints();
  return foldCarriers({
    join: joinBookPresences(events, places),
    events,
    memberships: listMemberships(),
    frames: listFrames(),
    placeById: new Map(places.map((place) => [place.id, place])),
    vesselPlaceIdAt: (frameId, seqIndex) => waypointAt(voyages.get(frameId) ?? [], seqIndex)?.placeId ?? null,
    merges: [
      ...listMergeCanonicals('character').map((merge) => ({ ...merge, kind: 'character' as const })),
      ...listMergeCanonicals('prop').map((merge) => ({ ...merge, kind: 'item' as const })),
    ],
  });
}

/** Everybody gets the same answer until something is written, so nobody may change it. */
export const assembleMovement = keptUntilWritten((): AssembledMovement => {
  const events = listEvents();
  return movementOf(resolvePresences(events), events, openVesselLens());
});
