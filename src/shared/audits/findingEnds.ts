import { eventTitle } from '../timeline/storyEvents';
import type { LegFinding, LegJudgement } from '../types/audits/audit';
import { isAuthoredEvent, SCENE_PROFILE_EVENT_PREFIX, type StoryEvent } from '../types/timeline/timeline';

/** A movement finding is about two stops of one mover: the one it leaves and the one it reaches. */

export type FindingWithEnds = Pick<LegFinding<string>, 'entityRef' | 'fromEventId' | 'toEventId'> & {
  judgement?: Pick<LegJudgement, 'fromScene' | 'toScene'>;
};

export interface FindingEnd {
  end: 'from' | 'to';
  eventId: string;
  /** From 1. It and `seqIndex` are null when the event is missing. */
  scene: number | null;
  title: string;
  authored: boolean;
  /** The author's stop is edited; beside the manuscript's she places one of her own. */
  action: 'edit' | 'place-here' | 'missing';
  seqIndex: number | null;
}

/** An event with its number on the timeline, from 1. */
export function findScene(
  events: readonly StoryEvent[],
  eventId: string | null,
): { event: StoryEvent; scene: number } | null {
  const at = events.findIndex(({ id }) => id === eventId);
  const event = events[at];
  return event ? { event, scene: at + 1 } : null;
}

export function findingEnds(finding: FindingWithEnds, events: readonly StoryEvent[]): [FindingEnd, FindingEnd] {
  function endOf(end: FindingEnd['end']): FindingEnd {
    const eventId = finding[`${end}EventId`];
    const stop = { end, eventId, authored: isAuthoredEvent(eventId) };
    const entry = findScene(events, eventId);
    if (!entry) return { ...stop, scene: null, title: eventId, action: 'missing', seqIndex: null };
    return {
      ...stop,
      scene: finding.judgement?.[`${end}Scene`] || entry.scene,
      title: eventTitle(entry.event),
      action: stop.authored ? 'edit' : 'place-here',
      seqIndex: entry.event.seqIndex,
    };
  }
  return [endOf('from'), endOf('to')];
}

export const findingEndTitle = ({ action }: Pick<FindingEnd, 'action'>, moverName: string): string =>
  ({
    edit: 'Open your stop in the event editor',
    'place-here': `The manuscript's stop is read-only here. Add your own stop for ${moverName} in this scene`,
    missing: 'This scene is no longer on the Timeline — the finding will update when the map is re-read',
  })[action];

/** Only a scene profile keeps a list of the characters who are only named. */
export function canMarkNamedOnly(end: FindingEnd, events: readonly StoryEvent[], moverRef: string): boolean {
  if (end.action !== 'place-here' || !end.eventId.startsWith(SCENE_PROFILE_EVENT_PREFIX)) return false;
  const participants = findScene(events, end.eventId)?.event.participants ?? [];
  return participants.some(
    ({ entityKind, entityRef, role }) =>
      entityKind === 'character' && entityRef === moverRef && (role ?? 'present') === 'present',
  );
}

/** A movement finding in one line, for the list of those that were set aside. */
export function findingLabel(
  finding: FindingWithEnds & Pick<LegFinding<string>, 'fromPlace' | 'toPlace'>,
  events: readonly StoryEvent[],
): string {
  const inScene = (place: string, { scene }: FindingEnd) => (scene === null ? place : `${place} (scene ${scene})`);
  const [from, to] = findingEnds(finding, events);
  return `${finding.entityRef}: ${inScene(finding.fromPlace, from)} → ${inScene(finding.toPlace, to)}`;
}
