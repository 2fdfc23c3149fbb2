import { followScenes } from '../../../../shared/timeline/followScenes';
import { originalOf } from '../../../../shared/timeline/storyEvents';
import { isAuthoredEvent, PLACEMENT_OCCURRED_KIND, type StoryEvent } from '../../../../shared/types/timeline/timeline';
import { listEvents, renumberEvents } from '../../../db/queries/timeline/storyEvents';
import { getTimelineLayout, saveEventPositions } from '../../../db/queries/timeline/timelineLayout';
import { takingShipsAlong } from '../../map/movement/vesselMovement';
import { groupEventVariants } from '../eventVariants';
import type { DerivationPlan } from './plan';

type Positions = ReadonlyMap<string, number>;

/** Finds the derived event that an event belongs to: the scene in which it was placed or that it tells in another way. */
function sceneFinder(events: readonly StoryEvent[]): (event: StoryEvent) => string | undefined {
  const scenes = new Map(
    events.filter(({ occurredKind }) => occurredKind === 'scene').map(({ id, occurredRef }) => [occurredRef, id]),
  );
  const groups = new Map(groupEventVariants().flatMap((ids) => ids.map((id) => [id, ids])));
  function ownScene({ id, occurredKind, occurredRef }: StoryEvent): string | undefined {
    if (!isAuthoredEvent(id)) return id;
    return occurredKind === PLACEMENT_OCCURRED_KIND ? scenes.get(occurredRef) : undefined;
  }
  return (event) => {
    const scene = ownScene(event);
    const variants = groups.get(event.id)?.filter((id) => id !== event.id);
    if (scene !== undefined || !variants) return scene;
    const original = originalOf(variants, events);
    return original && ownScene(original);
  };
}

/**
 * Gives the derived events their new numbers, and with them the author's own events and the places to which she dragged
 * any. All of it is one transaction: in a story that is half numbered, nobody could tell any more beside which scene hers
 * stood. Answers where the derived events stood before.
 */
export function renumberTimeline({ toWrite, numbers }: Pick<DerivationPlan, 'toWrite' | 'numbers'>): Positions {
  const [events, layout] = [listEvents(), getTimelineLayout()];
  const oldNumbers = new Map(events.filter(({ id }) => !isAuthoredEvent(id)).map(({ id, seqIndex }) => [id, seqIndex]));
  if (events.length === 0) return oldNumbers;
  const sceneOf = sceneFinder(events);
  const authorPositions = events.flatMap((event) => {
    const [eventId, sceneId, drag] = [event.id, sceneOf(event), layout[event.id]];
    return [
      ...(isAuthoredEvent(eventId) ? [{ eventId, sceneId, at: event.seqIndex, isDrag: false }] : []),
      ...(drag === undefined ? [] : [{ eventId, sceneId, at: drag, isDrag: true }]),
    ];
  });
  const moves = [...followScenes(authorPositions, oldNumbers, numbers)]
    .filter(([{ at }, seqIndex]) => at !== seqIndex)
    .map(([{ eventId, isDrag }, seqIndex]) => ({ eventId, seqIndex, isDrag }));
  takingShipsAlong(() => {
    renumberEvents(
      toWrite,
      moves.filter(({ isDrag }) => !isDrag),
    );
    saveEventPositions(moves.filter(({ isDrag }) => isDrag));
  });
  return oldNumbers;
}
