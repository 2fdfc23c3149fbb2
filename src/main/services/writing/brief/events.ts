import { selectedRefsOfKind } from '../../../../shared/records/briefSelection';
import { isAuthoredEvent, PLACEMENT_OCCURRED_KIND, type StoryEvent } from '../../../../shared/types/timeline/timeline';
import type { BriefCollected, BriefEvent, BriefOptions } from '../../../../shared/types/writing/brief';
import { listEventsWithChapter } from '../../../db/queries/timeline/storyEvents';
import { laterNameMark } from './briefText/markup';
import type { LaterNames } from './laterNames';
import type { LaterEvent } from './laterTellings';
import { applyTicks, collectedLists } from './ticks';
import type { ToldScene } from './toldScenes';

const toBriefEvent = (
  { id, seqIndex, title, description, timeAnchor, participants }: StoryEvent,
  nameOf: (name: string) => string,
) => ({
  seqIndex,
  title,
  description,
  timeAnchor,
  participants: participants.map(({ entityKind, entityRef }) =>
    entityKind === 'character' ? nameOf(entityRef) : entityRef,
  ),
  origin: isAuthoredEvent(id) ? ('author' as const) : ('manuscript' as const),
  locations: participants.filter(({ entityKind }) => entityKind === 'location').map(({ entityRef }) => entityRef),
});

/** Those of the chapter's scenes, or the ticked ones. What the author has placed and not confirmed is never carried. */
export function* gatherEvents(
  scenes: readonly ToldScene[],
  { selection, explicitOnly }: BriefOptions,
  later: { ofEvent: LaterEvent; ofNames: LaterNames },
  aliasesOf: (kind: 'character', name: string) => readonly string[] | null,
) {
  const allEvents = listEventsWithChapter();
  const byId = new Map(allEvents.map((event) => [event.id, event]));
  const isProvisional = (id: string) => isAuthoredEvent(id) && byId.get(id)?.uncertain === true;
  const labelOf = (id: string) => {
    const { title = id, timeAnchor } = byId.get(id) ?? {};
    return timeAnchor ? `${title} (${timeAnchor})` : title;
  };

  const scenesHere = new Map(scenes.filter(({ isRetold }) => !isRetold).map((scene) => [scene.name, scene]));
  const sceneHere = ({ occurredKind, occurredRef }: StoryEvent) =>
    occurredKind === 'scene' || occurredKind === PLACEMENT_OCCURRED_KIND
      ? scenesHere.get(occurredRef ?? '')
      : undefined;
  const ofChapter = allEvents.filter(sceneHere).map(({ id }) => id);
  const derived = ofChapter.filter((id) => !isProvisional(id));
  const withheld = new Set([...ofChapter, ...selectedRefsOfKind(selection, 'event')].filter(isProvisional));
  const confirmed = selection.filter(({ ref }) => !withheld.has(ref));
  const { carried, notice } = applyTicks('event', derived, { selection: confirmed, explicitOnly }, byId);
  const events = carried.flatMap((id) => byId.get(id) ?? []).sort((one, other) => one.seqIndex - other.seqIndex);

  const collected: BriefCollected = {
    kind: 'event',
    ...collectedLists(derived, { carried: events.map(({ id }) => id), notice }, labelOf),
    derivedFrom: derived.length > 0 ? 'chapters' : 'none',
    withheld: [...withheld].map((ref) => ({ ref, label: labelOf(ref) })),
  };
  const characters = events.flatMap(({ participants }) =>
    participants.filter(({ entityKind }) => entityKind === 'character'),
  );
  const names = new Set(characters.map(({ entityRef }) => entityRef));
  const namedLater = yield* later.ofNames(
    Array.from(names, (ref) => ({ ref, presence: 1, aliases: aliasesOf('character', ref) ?? [] })),
  );
  function nameOf(name: string): string {
    const namedIn = namedLater.get(name);
    return namedIn ? `${name} ${laterNameMark(namedIn)}` : name;
  }
  return {
    events: events.map((event): BriefEvent => {
      const scene = sceneHere(event);
      return {
        ...toBriefEvent(event, nameOf),
        toldIn: scene ? undefined : later.ofEvent(event),
        isChanged: scene?.isChanged && !isAuthoredEvent(event.id),
      };
    }),
    notices: notice ? [notice] : [],
    collected,
  };
}
