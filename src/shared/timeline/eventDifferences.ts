import type { StoryEvent } from '../types/timeline/timeline';

/** Who set the date is not among them: the story clock may claim a date that it finds unchanged. */
const FIELDS = [
  'seqIndex',
  'title',
  'description',
  'timeAnchor',
  'anchorKind',
  'duration',
  'uncertain',
  'occurredKind',
  'occurredRef',
  'revealChapter',
] as const;

const participantKeys = ({ participants }: StoryEvent): string =>
  JSON.stringify(
    participants.map(({ entityKind, entityRef, role }) => `${entityKind}:${entityRef}:${role ?? ''}`).sort(),
  );

/** The fields in which two readings of an event differ. */
export function eventDifferences(event: StoryEvent | null, otherEvent: StoryEvent | null): string[] {
  if (!event || !otherEvent) return event || otherEvent ? ['existence'] : [];
  const fields = (['id', ...FIELDS] as const).filter((field) => (event[field] ?? null) !== (otherEvent[field] ?? null));
  return participantKeys(event) === participantKeys(otherEvent) ? fields : [...fields, 'participants'];
}
