import { SEQ_STEP } from '../../../../shared/timeline/followScenes';
import type { DeriveCollision, TimelineDeriveSummary } from '../../../../shared/types/timeline/storyClock';
import { type EventParticipant, isAuthoredEvent, type StoryEvent } from '../../../../shared/types/timeline/timeline';
import type { DerivedEvent } from '../../../db/queries/timeline/storyEvents';
import { escalationIds } from './escalationIds';
import { eventIdResolver } from './eventIds';
import type { EventSources } from './sources';

const COLLISION_REPORT_CAP = 12;

export interface DerivationPlan {
  /** Only those that are new or differ from what is stored. */
  toWrite: DerivedEvent[];
  toPrune: string[];
  /** The positions of all derived events. */
  numbers: ReadonlyMap<string, number>;
  summary: TimelineDeriveSummary;
}

function hasParticipants({ participants }: StoryEvent, derived: readonly EventParticipant[]): boolean {
  const storedCast = participants.filter(({ entityKind }) => entityKind !== 'item');
  const isStored = ({ entityKind, entityRef, role }: EventParticipant) =>
    storedCast.some((each) => each.entityRef === entityRef && each.entityKind === entityKind && each.role === role);
  return storedCast.length === derived.length && derived.every(isStored);
}

const DERIVED_FIELDS = ['seqIndex', 'title', 'description', 'occurredKind', 'occurredRef'] as const;

/** What has to be written of an event; null when it is stored as it is. */
function changeOf(event: DerivedEvent, row: StoryEvent | undefined): DerivedEvent | null {
  if (!row || (event.participants && !hasParticipants(row, event.participants))) return event;
  return DERIVED_FIELDS.every((field) => row[field] === event[field]) ? null : { ...event, participants: null };
}

export function planDerivation({ sources, counts }: EventSources, storedEvents: readonly StoryEvent[]): DerivationPlan {
  const rowById = new Map(storedEvents.map((event) => [event.id, event]));
  const [pointIds, idOf] = [escalationIds(sources, rowById), eventIdResolver(sources, rowById)];
  const events = new Map<string, DerivedEvent>();
  const collisions: DeriveCollision[] = [];
  sources.forEach((source, position) => {
    const { title, description, occurredKind, occurredRef, participants } = source;
    const [id, seqIndex] = [pointIds.get(source) ?? idOf(source), (position + 1) * SEQ_STEP];
    const earlierEvent = events.get(id);
    if (earlierEvent) collisions.push({ id, kept: occurredRef, displaced: earlierEvent.occurredRef });
    events.set(id, { id, seqIndex, title, description, occurredKind, occurredRef, participants });
  });
  const derived = [...events.values()];
  const toPrune = [...rowById.keys()].filter((id) => !isAuthoredEvent(id) && !events.has(id));
  return {
    toWrite: derived.flatMap((event) => changeOf(event, rowById.get(event.id)) ?? []),
    toPrune,
    numbers: new Map(derived.map(({ id, seqIndex }) => [id, seqIndex])),
    summary: {
      ...counts,
      eventsUpserted: derived.length,
      participantsStamped: derived.reduce((sum, { participants }) => sum + (participants?.length ?? 0), 0),
      eventsPruned: toPrune.length,
      eventsCollided: collisions.length,
      collisions: collisions.slice(0, COLLISION_REPORT_CAP),
      collisionsOmitted: Math.max(collisions.length - COLLISION_REPORT_CAP, 0),
    },
  };
}
