import { counted } from '../../../common/counted';
import type { StoryEvent } from '../../../types/timeline/timeline';

/** Where the playhead goes when the globe is opened at a scene. */
export type ChoreographyArrival =
  | { reason: 'onSpine'; seqIndex: number; eventId: string }
  | { reason: 'no-timeline' | 'not-on-spine'; seqIndex: null; eventId: null };

type SceneEvent = Pick<StoryEvent, 'id' | 'seqIndex' | 'title' | 'occurredKind' | 'occurredRef'>;

export function choreographyArrival(events: readonly SceneEvent[], sceneName: string): ChoreographyArrival {
  const name = sceneName.trim();
  const inScene = events.filter(({ occurredKind, occurredRef }) => occurredKind === 'scene' && occurredRef === name);
  const candidates = inScene.length > 0 ? inScene : events.filter(({ title }) => title === name);
  const [first] = candidates.sort((one, other) => one.seqIndex - other.seqIndex);
  if (first && name) return { reason: 'onSpine', seqIndex: first.seqIndex, eventId: first.id };
  return { reason: events.length === 0 ? 'no-timeline' : 'not-on-spine', seqIndex: null, eventId: null };
}

export function arrivalSentence({ reason }: ChoreographyArrival, sceneName: string, moversDrawn: number): string {
  switch (reason) {
    case 'no-timeline':
      return `The timeline has not been derived yet, so “${sceneName}” has no place on the spine to scrub to.`;
    case 'not-on-spine':
      return `“${sceneName}” has no event on the timeline, so there is nowhere on the spine to scrub to.`;
    case 'onSpine':
      return moversDrawn > 0
        ? `Scrubbed to “${sceneName}” — ${counted(moversDrawn, 'mover')} on the globe.`
        : `Scrubbed to “${sceneName}”. Nobody can be drawn here yet — the people in it are on settings the map has no place for.`;
  }
}
