import { sceneLabel } from '../../../../shared/map/movement/moverStops';
import { whatIfsAmong } from '../../../../shared/timeline/whatIfs';
import type { VariantGroup } from '../../../../shared/types/records/variants';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';

const refsOf = (groups: readonly VariantGroup[]) => groups.map(({ members }) => members.map(({ ref }) => ref));

/** What a map needs beside the movement in order to play it. */
export async function readStory() {
  const [timeline, layout, { scenes, figures }, readings] = await Promise.all([
    taleweft.timeline.assemble(),
    taleweft.timeline.getLayout(),
    taleweft.variants.rollUp(),
    // Voyages only add a remark about the pace: the story plays without them.
    taleweft.map.voyageLegs().then(
      (legs) => legs.readings,
      () => [],
    ),
  ]);
  return { timeline, layout, readings, whatIfs: whatIfsAmong(timeline.events, refsOf(scenes), refsOf(figures)) };
}

export type StoryReading = Awaited<ReturnType<typeof readStory>>;

/** By position. Of the events that share one, the last in the list gives its label. */
export const sceneLabelsOf = (events: readonly StoryEvent[] = []): ReadonlyMap<number, string> =>
  new Map(events.map(({ seqIndex, timeAnchor, title }) => [seqIndex, sceneLabel(timeAnchor, title)]));
