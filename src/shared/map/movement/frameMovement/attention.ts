/*
 * Turns a map's audit into a list of places to look into. Stops that fall on one of those places
 * are first filed under it, mover by mover; then each place gets its earliest scene, that scene's
 * chapter and a scene count. The audit sets which places appear and in what order, and one where
 * nobody stands stays in, with a null firstSeq and a count of 0.
 */
import { inNameOrder } from '../../../common/collator';
import { groupBy } from '../../../common/groupBy';
import type { AttentionList, AttentionPlace, FrameMovement, FrameWaypoint } from '../../../types/map/frameMovement';
import type { StoryEventWithChapter } from '../../../types/timeline/timeline';

type ListedEvent = Pick<StoryEventWithChapter, 'id' | 'title' | 'chapterId' | 'chapterTitle'>;
type Mover = AttentionPlace['movers'][number];

const byFirstScene = (mover: Mover, otherMover: Mover): number =>
  (mover.scenes[0]?.seqIndex ?? 0) - (otherMover.scenes[0]?.seqIndex ?? 0);

/** The places that a map can't show, each with those who stand there and when. */
export function placesNeedingAttention(movement: FrameMovement, events: readonly ListedEvent[]): AttentionList {
  const { unplaceableInFrame, warnings } = movement.audit;
  const eventWithId = new Map(events.map((event) => [event.id, event]));
  // Seeded with an empty list per place, so that its keys also tell which stops are lost.
  const moversAt = new Map(unplaceableInFrame.map(({ placeId }) => [placeId, [] as Mover[]]));
  for (const { entityKind, entityRef, waypoints } of movement.movements) {
    const shownAt = ({ berthId, placeId }: FrameWaypoint) => berthId ?? placeId;
    const lostStops = waypoints.filter((stop) => moversAt.has(shownAt(stop)));
    for (const [placeId, stops] of groupBy(lostStops, shownAt)) {
      // Keyed by event, so several stops of one mover here in the same event make one scene.
      const seqIndexOf = new Map(stops.map(({ eventId, seqIndex }) => [eventId, seqIndex]));
      const scenes = Array.from(seqIndexOf, ([eventId, seqIndex]) => {
        return { eventId, seqIndex, title: eventWithId.get(eventId)?.title ?? '' };
      });
      moversAt.get(placeId)?.push({ entityKind, entityRef, scenes });
    }
  }

  // Scenes are counted by event across movers: one mover in a and b and another in b and c make 3.
  const places = unplaceableInFrame.map((place): AttentionPlace => {
    const movers = moversAt.get(place.placeId) ?? [];
    const firstScene = movers.toSorted(byFirstScene)[0]?.scenes[0];
    const event = firstScene && eventWithId.get(firstScene.eventId);
    return {
      ...place,
      movers: movers.sort((one, other) => byFirstScene(one, other) || inNameOrder(one.entityRef, other.entityRef)),
      firstSeq: firstScene?.seqIndex ?? null,
      chapter: event?.chapterId ? { id: event.chapterId, title: event.chapterTitle ?? '' } : null,
      sceneCount: new Set(movers.flatMap(({ scenes }) => scenes.map(({ eventId }) => eventId))).size,
    };
  });
  return { places, warnings: [...warnings] };
}
