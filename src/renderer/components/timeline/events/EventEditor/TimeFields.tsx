import { anchorSetByWords, anchorTyped, type EventForm, isDateTouched } from '../../../../../shared/timeline/eventForm';
import { isReadableDate } from '../../../../../shared/timeline/timeAnchors';
import type { StoryEvent } from '../../../../../shared/types/timeline/timeline';
import { Choice, type Option } from '../../../shared/fields/Choice';
import { Field, NumberField } from '../../../shared/fields/Field';
import { Note } from '../../../shared/status/Note';

type KindOption = Option<EventForm['anchorKind']>;

const ANCHOR_KINDS: KindOption[] = [
  { value: '', label: '—' },
  { value: 'absolute_date', label: 'absolute date' },
  { value: 'relative_label', label: 'relative label' },
];
/** Only the voyage solver sets it. */
const SOLVED: KindOption = { value: 'solved_date', label: 'solved date (computed)', disabled: true };

const whoseDate = (form: EventForm, event: StoryEvent): string | null =>
  isDateTouched(form, event)
    ? 'Saving makes this date yours. The clock never changes it.'
    : anchorSetByWords(event.anchorSetBy, event.anchorKind);

/** Where an event stands in the story, and when. `event` is the stored one, or null for a new one. */
export function TimeFields({
  form,
  event,
  onChange,
}: {
  form: EventForm;
  event: StoryEvent | null;
  onChange(fields: Partial<EventForm>): void;
}) {
  const dateNote = event && whoseDate(form, event);
  const typed = form.timeAnchor.trim();
  const isUnread = typed !== '' && !isReadableDate(typed);
  const unreadNotes: Partial<Record<EventForm['anchorKind'], string>> = {
    absolute_date: `“${typed}” can’t be read as a date, so it gives no time. Write it like 1805-06-12.`,
    '': `“${typed}” is kept as words, and gives no time. A date is written like 1805-06-12.`,
  };
  return (
    <>
      <div className="flex flex-wrap gap-3 *:last:grow *:last:basis-28">
        <NumberField label="Position" value={form.seqIndex} onChange={(seqIndex) => onChange({ seqIndex })} />
        <Field
          label="Duration"
          placeholder="e.g. 2 hours"
          value={form.duration}
          onChange={(duration) => onChange({ duration })}
        />
      </div>
      <div className="flex flex-wrap gap-3 *:grow *:basis-44">
        <Field
          label="Time anchor"
          placeholder="e.g. Day 3 / 1805-06-12"
          note={isUnread && unreadNotes[form.anchorKind]}
          value={form.timeAnchor}
          onChange={(timeAnchor) => onChange(anchorTyped(timeAnchor))}
        />
        <Choice
          wide
          label="Anchor kind"
          value={form.anchorKind}
          options={form.anchorKind === SOLVED.value ? [...ANCHOR_KINDS, SOLVED] : ANCHOR_KINDS}
          onChange={(anchorKind) => onChange({ anchorKind })}
        />
      </div>
      {dateNote && <Note>{dateNote}</Note>}
    </>
  );
}
