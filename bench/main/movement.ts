import { inTransaction } from '../../src/main/db/database';
import { assertMembership } from '../../src/main/db/queries/map/containmentEdges';
import { upsertFrame, upsertVesselWaypoint } from '../../src/main/db/queries/map/mapFrames';
import { listPlaces, touchPlace } from '../../src/main/db/queries/map/mapPlaces';
import { listCharacterNames } from '../../src/main/db/queries/records/characters/characterProfiles';
import { listEvents } from '../../src/main/db/queries/timeline/storyEvents';
import { assembleCarrierProposals } from '../../src/main/services/map/movement/carrierProposal';
import { assembleMovementInSlices } from '../../src/main/services/map/movement/movementGraph';
import { assembleVesselProposals } from '../../src/main/services/map/movement/vesselProposal';
import { deriveTimeline } from '../../src/main/services/timeline/deriveTimeline';
import { assembleTimelineInSlices } from '../../src/main/services/timeline/timelineGraph';
import { type Label, show, showHold, within } from '../kit/figures';
import { withLongWorld } from '../kit/longWorld';
import { longestHoldMs, medianMs } from '../kit/timing';

const PASSENGERS = 50;
const SCENES_BETWEEN_PORTS = 20;

/** The worst that an author is likely to do: a large cast aboard one ship from the first page to the last. */
function putEverybodyAboard(): void {
  const frameId = 'ship';
  const places = listPlaces();
  upsertFrame({ id: frameId, name: 'Halcyon', frameKind: 'vessel' });
  for (const [at, { id: eventId }] of listEvents().entries()) {
    if (at % SCENES_BETWEEN_PORTS > 0) continue;
    upsertVesselWaypoint({ frameId, eventId, placeId: places[at % places.length]?.id ?? '' });
  }
  for (const subjectRef of listCharacterNames().slice(0, PASSENGERS)) {
    assertMembership({ subjectKind: 'character', subjectRef, frameId, source: 'human' });
  }
}

async function showMovement(label: Label, holdsBecause?: string): Promise<void> {
  const placeId = listPlaces()[0]?.id ?? '';
  const afterWrite = () => touchPlace(placeId) && assembleMovementInSlices();
  show(label, await medianMs(5, afterWrite));
  showHold(await longestHoldMs(afterWrite), holdsBecause);
  show('… while nothing is written', await medianMs(5, assembleMovementInSlices));
  const model = await assembleMovementInSlices();
  const stops = model.movements.reduce((sum, { waypoints }) => sum + waypoints.length, 0);
  show(`… its ${stops} stops as text`, await medianMs(3, () => JSON.stringify(model)));
  const timeline = () => touchPlace(placeId) && assembleTimelineInSlices();
  show('… the timeline with its tracks', await medianMs(3, timeline));
  showHold(await longestHoldMs(timeline), holdsBecause);
}

/** Who is where in a long series, and what its scenes suggest for vessels and carriers. */
export const measure = (): Promise<void> =>
  withLongWorld(async () => {
    deriveTimeline();
    await showMovement(within(1000, 'the movement'));
    show('vessel proposals', await medianMs(3, assembleVesselProposals));
    show('carrier proposals', await medianMs(3, assembleCarrierProposals));
    inTransaction(putEverybodyAboard);
    await showMovement(
      `with ${PASSENGERS} always aboard`,
      'the engine clears up its memory now and then, while hundreds of thousands of stops fill it',
    );
  });
