import { useState } from 'react';
import { useUnsavedTyping } from './useUnsavedTyping';

export interface CardDraft<Value> {
  /** The draft of that card; null while it is only shown. */
  of(key: string): Value | null;
  /** Ends the draft of any other card, and asks first when something was typed there. */
  begin(key: string, value: Value): void;
  change(value: Value): void;
  /** Leaves alone a draft that was begun on another card while this one was being saved. */
  end(key: string): void;
}

/** The one card of a list that is being edited. Its draft is kept here, since a card out of view isn't drawn. */
export function useCardDraft<Value>(): CardDraft<Value> {
  const [draft, setDraft] = useState<{ key: string; value: Value; isTouched: boolean } | null>(null);
  const { leaveBy } = useUnsavedTyping(draft?.isTouched ?? false, { discard: () => setDraft(null) });
  return {
    of: (key) => (draft?.key === key ? draft.value : null),
    begin: (key, value) => leaveBy(() => setDraft({ key, value, isTouched: false })),
    change: (value) => setDraft((open) => open && { key: open.key, value, isTouched: true }),
    end: (key) => setDraft((open) => (open?.key === key ? null : open)),
  };
}
