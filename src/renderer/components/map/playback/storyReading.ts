import { sceneLabel } from '../../../../shared/map/movement/moverStops';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';

/** What a map needs beside the movement in order to play it. */
export async function readStory() {
  const [timeline, layout, readings] = await Promise.all([
    taleweft.timeline.assemble(),
    taleweft.timeline.getLayout(),
    // Voyages only add a remark about the pace: the story plays without them.
    taleweft.map.voyageLegs().then(
      (legs) => legs.readings,
      () => [],
    ),
  ]);
  return { timeline, layout, readings };
}

export type StoryReading = Awaited<ReturnType<typeof readStory>>;

/** By position. Of the events that share one, the last in the list gives its label. */
export const sceneLabelsOf = (events: readonly StoryEvent[] = []): ReadonlyMap<number, string> =>
  new Map(events.map(({ seqIndex, timeAnchor, title }) => [seqIndex, sceneLabel(timeAnchor, title)]));
