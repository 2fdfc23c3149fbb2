import { groupBy } from '../common/groupBy';
import type { StopAside } from '../types/map/movement';
import type { StoryClock } from '../types/timeline/storyClock';
import { clockEventsOf, isAuthoredEvent, type StoryEvent } from '../types/timeline/timeline';
import { buildStoryClock } from './glideParameter';
import { originalOf } from './storyEvents';

/** Which events happen in another way through the story than the one that it tells. */

type Scene = Pick<StoryEvent, 'id' | 'seqIndex' | 'participants'>;
type Groups = readonly (readonly string[])[];

const groupsByMember = (groups: Groups) =>
  new Map(groups.flatMap((group) => group.map((member) => [member, group] as const)));

const charactersIn = ({ participants }: Scene): string[] =>
  participants.flatMap(({ entityKind, entityRef, role }) =>
    entityKind === 'character' && role !== 'mentioned' ? entityRef : [],
  );

/** Of linked events at one position, all but the original: they might have happened in its place. */
function variantsOfScenes(events: readonly Scene[], linkedEvents: Groups): { variant: Scene; original: Scene }[] {
  const groupOf = groupsByMember(linkedEvents);
  const linked = events.filter(({ id }) => groupOf.has(id));
  const byGroup = [...groupBy(linked, ({ id }) => groupOf.get(id)).values()];
  return byGroup
    .flatMap((group) => [...groupBy(group, ({ seqIndex }) => seqIndex).values()])
    .flatMap((moment) => {
      const ids = moment.map(({ id }) => id);
      const original = originalOf(ids, moment);
      return original ? moment.filter((each) => each !== original).map((variant) => ({ variant, original })) : [];
    });
}

/**
 * Who lives in another way: in a variant of a scene she takes the place of the character that she is a variant of. If the
 * manuscript tells of her, as of somebody in her youth, she is in the story.
 */
function livingElsewhere(
  events: readonly Scene[],
  variants: ReturnType<typeof variantsOfScenes>,
  linkedCharacters: Groups,
): Set<string> {
  const variantsOf = groupsByMember(linkedCharacters);
  const names = new Set(
    variants.flatMap(({ variant, original }) => {
      const cast = charactersIn(original);
      const takesPlace = (name: string): boolean => !!variantsOf.get(name)?.some((variant) => cast.includes(variant));
      return charactersIn(variant).filter((name) => !cast.includes(name) && takesPlace(name));
    }),
  );
  if (names.size === 0) return names;
  for (const event of events)
    if (!isAuthoredEvent(event.id)) for (const name of charactersIn(event)) names.delete(name);
  return names;
}

/**
 * By the id of each such event, what it makes of the stops there of people whom the story tells of: a variant of a scene
 * shows where they might have been, and what follows from it nothing of theirs.
 */
export type WhatIfs = ReadonlyMap<string, StopAside>;

/** The variants of scenes, and what the author has added for those who live only there. */
export function whatIfsAmong(events: readonly Scene[], linkedEvents: Groups, linkedCharacters: Groups): WhatIfs {
  const variants = variantsOfScenes(events, linkedEvents);
  const elsewhere = livingElsewhere(events, variants, linkedCharacters);
  const whatIfs = new Map<string, StopAside>();
  for (const event of elsewhere.size > 0 ? events : []) {
    if (charactersIn(event).some((name) => elsewhere.has(name))) whatIfs.set(event.id, 'overruled');
  }
  for (const { variant } of variants) whatIfs.set(variant.id, 'what-if');
  return whatIfs;
}

/** What would count as the story's own if this event were deleted: only by it is it known to happen in another way. */
export function joiningStoryWithout<Event extends Scene>(
  eventId: string,
  events: readonly Event[],
  linkedEvents: Groups,
  linkedCharacters: Groups,
): Event[] {
  const otherEvents = events.filter(({ id }) => id !== eventId);
  const [whatIfs, remaining] = [events, otherEvents].map((some) => whatIfsAmong(some, linkedEvents, linkedCharacters));
  return otherEvents.filter(({ id }) => whatIfs?.has(id) && !remaining?.has(id));
}

/** The clock of the way that the story tells: another one has dates of its own, and they time nothing but its own events. */
export function clockOfStory(events: readonly StoryEvent[], whatIfs: WhatIfs): StoryClock {
  const clockOf = (some: readonly StoryEvent[]): StoryClock => buildStoryClock(clockEventsOf(some));
  const mainClock = clockOf(events.filter(({ id }) => !whatIfs.has(id)));
  const otherClock = clockOf(events.filter(({ id }) => whatIfs.has(id)));
  return { ...mainClock, byEvent: new Map([...mainClock.byEvent, ...otherClock.byEvent]) };
}
