import { isDeepStrictEqual } from 'node:util';
import { messageOf } from '../../../shared/common/unknownValues';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { createLogger } from '../../services/app/logger';
import { assembleTimeline } from '../../services/timeline/timelineGraph';
import { must } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { plantScene, who } from '../map/movementFixtures';

const log = createLogger('TimelineSmoke');

const same = (what: string, found: unknown, expected: unknown): void =>
  must(
    isDeepStrictEqual(found, expected),
    `TIMELINE_SMOKE assertion failed: ${what}, but got ${JSON.stringify(found)}`,
  );

/** Answers the number of events and that of the dangling participants. */
function checkModel(): string {
  upsertCharacterProfile({ name: 'Alice' });
  plantScene(2, [who('Ghost')], { id: 'e2', title: 'Second event' });
  plantScene(1, [who('Alice')], { id: 'e1', title: 'First event', uncertain: true });
  const { events, tracks, audit } = assembleTimeline();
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
  same('one event is uncertain and only Ghost dangles', audit, {
    uncertainCount: 1,
    danglingParticipants: [{ eventId: 'e2', entityKind: 'character', entityRef: 'Ghost' }],
  });
  return `${events.length} ${audit.danglingParticipants.length}`;
}

export async function runTimelineSmoke(): Promise<number> {
  try {
    log.info(`TIMELINE_SMOKE_OK ${await withEmptySeries(checkModel)}`);
    return 0;
  } catch (failure) {
    log.error(`TIMELINE_SMOKE_FAIL ${messageOf(failure)}`);
    return 1;
  }
}
