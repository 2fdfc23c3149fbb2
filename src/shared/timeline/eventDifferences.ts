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
export function eventDifferences(one: StoryEvent | null, other: StoryEvent | null): string[] {
  if (!one || !other) return one || other ? ['existence'] : [];
  const fields = (['id', ...FIELDS] as const).filter((field) => (one[field] ?? null) !== (other[field] ?? null));
  return participantKeys(one) === participantKeys(other) ? fields : [...fields, 'participants'];
}
