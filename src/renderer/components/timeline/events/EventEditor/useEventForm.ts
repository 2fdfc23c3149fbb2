import { useState } from 'react';
import type { EventForm } from '../../../../../shared/timeline/eventForm';

/**
 * The form shows its seed until the author changes something, and from then on what she made of it: on a map the seed
 * follows the playhead, which runs on while she types. Only another `subject` starts it afresh.
 */
export function useEventForm(seed: EventForm, subject: string) {
  const [typed, setTyped] = useState<{ subject: string; from: EventForm; form: EventForm } | null>(null);
  if (typed && typed.subject !== subject) setTyped(null);
  return {
    form: typed?.form ?? seed,
    isChanged: typed !== null && JSON.stringify(typed.form) !== JSON.stringify(typed.from),
    change: (fields: Partial<EventForm>): void =>
      setTyped((last) => ({ subject, from: last?.from ?? seed, form: { ...(last?.form ?? seed), ...fields } })),
    discard: (): void => setTyped(null),
  };
}
