/*
 * Checks the timeline model that is assembled from stored events: their order, a track for each
 * participant, and the audit. Two events are planted directly, with no derivation involved, and
 * the assembled timeline is handed on so that its counts can be logged.
 */
import type { AssembledTimeline } from '../../../shared/types/timeline/timelineModel';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { assembleTimeline } from '../../services/timeline/timelineGraph';
import { untilFirstFailure } from '../kit/firstFailure';
import { plantScene, who } from '../map/movementFixtures';
import { timelineCheck } from './timelineCheck';

const NAME = 'TIMELINE_SMOKE';
const same = untilFirstFailure(NAME);

function checkModel(): AssembledTimeline {
  upsertCharacterProfile({ name: 'Alice' });
  // The later event is planted first, so a timeline in order of insertion would fail. Ghost has no
  // profile, unlike Alice, and is therefore the one who dangles.
  plantScene(2, [who('Ghost')], { id: 'e2', title: 'Second event' });
  plantScene(1, [who('Alice')], { id: 'e1', title: 'First event', uncertain: true });
  const timeline = assembleTimeline();
  const { events, tracks, audit } = timeline;
  same(
    'the events stand in story order with their participants',
    events.map(({ id, participants }) => [id, participants]),
    [
      ['e1', [who('Alice')]],
      ['e2', [who('Ghost')]],
    ],
  );
  same(
    'each participant has a track',
    tracks.map(({ entityRef, appearances }) => [entityRef, appearances]),
    [
      ['Alice', [{ eventId: 'e1', seqIndex: 1, role: 'present' }]],
      ['Ghost', [{ eventId: 'e2', seqIndex: 2, role: 'present' }]],
    ],
  );
  // Only e1 was planted as uncertain, hence the count of 1.
  same('one event is uncertain and only Ghost dangles', audit, {
    uncertainCount: 1,
    danglingParticipants: [{ eventId: 'e2', entityKind: 'character', entityRef: 'Ghost' }],
  });
  // With two events and one dangling participant, the logged counts are 2 and 1.
  return timeline;
}

export const runTimelineSmoke = (): Promise<0 | 1> => timelineCheck(NAME, 'TimelineSmoke', checkModel);
