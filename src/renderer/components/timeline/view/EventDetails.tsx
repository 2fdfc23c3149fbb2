import { laneKey } from '../../../../shared/timeline/layout/arrangement';
import type { SceneOption } from '../../../../shared/timeline/storyEvents';
import {
  type EventParticipant,
  PLACEMENT_OCCURRED_KIND,
  type StoryEvent,
} from '../../../../shared/types/timeline/timeline';
import { Caption } from '../../shared/layout/Caption';
import { Stack } from '../../shared/layout/Stack';
import { Badge } from '../../shared/status/Chip';
import { DetailList } from '../../shared/status/DetailList';
import { Note } from '../../shared/status/Note';

function originOf({ occurredKind: kind, occurredRef: ref }: StoryEvent, scenes: readonly SceneOption[]) {
  if (kind !== PLACEMENT_OCCURRED_KIND) {
    return { label: 'Derived from', value: kind && ref && kind !== 'scene' ? `${kind} · ${ref}` : kind };
  }
  const scene = scenes.find((option) => option.ref === ref);
  return { label: 'Happens in', value: ref && (scene?.label ?? `${ref} (no longer a scene on the timeline)`) };
}

export function EventDetails({
  event,
  position,
  total,
  scenes,
}: {
  event: StoryEvent;
  position: number;
  total: number;
  scenes: readonly SceneOption[];
}) {
  const { title, description, timeAnchor, anchorKind, duration, uncertain } = event;
  return (
    <Stack>
      <h3
        tabIndex={-1}
        className="font-serif text-lg leading-snug font-semibold wrap-anywhere text-text-strong outline-none"
      >
        {title}
      </h3>
      <div className="flex flex-wrap gap-1.5">
        <Badge>{`Event ${position} of ${total}`}</Badge>
        {uncertain && <Badge tone="warning">uncertain</Badge>}
      </div>
      {description.trim() ? (
        <p className="font-serif text-sm wrap-anywhere whitespace-pre-line">{description}</p>
      ) : (
        <Note>No description recorded for this event.</Note>
      )}
      <DetailList
        details={[
          { label: 'Time anchor', value: timeAnchor && anchorKind ? `${timeAnchor} (${anchorKind})` : timeAnchor },
          { label: 'Duration', value: duration },
          originOf(event, scenes),
        ]}
      />
    </Stack>
  );
}

export function EventParticipants({
  event: { participants },
  knownNames,
}: {
  event: StoryEvent;
  /** As of a chapter, what the reader calls characters whose name comes later. */
  knownNames?: ReadonlyMap<string, string> | undefined;
}) {
  const untilThen = ({ entityKind, entityRef }: EventParticipant) =>
    entityKind === 'character' ? knownNames?.get(entityRef) : undefined;
  return (
    <Stack>
      <Caption>{`Present (${participants.length})`}</Caption>
      {participants.length === 0 && <Note>No participants stamped.</Note>}
      <ul className="space-y-1 text-sm empty:hidden">
        {participants.map((participant) => (
          <li key={laneKey(participant)} className="flex items-baseline gap-2">
            <span className="w-18 shrink-0 text-xs tracking-wide text-muted uppercase">{participant.entityKind}</span>
            <span className="min-w-0 wrap-anywhere text-muted">
              <span className="font-serif text-text-strong">{participant.entityRef}</span>
              {participant.role && ` — ${participant.role}`}
              {untilThen(participant) && ` — the reader knows only “${untilThen(participant)}” so far`}
            </span>
          </li>
        ))}
      </ul>
    </Stack>
  );
}
