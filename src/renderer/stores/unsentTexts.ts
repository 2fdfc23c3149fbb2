import { useState } from 'react';
import { registerSeriesScopedStore } from './seriesScope';
import { markTyping } from './typing';

/** What stands in the boxes for a model, also while another chapter, tab or page is shown. */
const texts = new Map<string, string>();
/** What was sent last of those that stay in their box. */
const sent = new Map<string, string>();
registerSeriesScopedStore('unsentTexts', () => {
  for (const box of texts.keys()) forgetUnsentText(box);
  sent.clear();
});

export const messageBox = (chapterId: string): string => `message ${chapterId}`;

/** For a box that is gone for good: she would be asked about a text that she can't find. */
export function forgetUnsentText(box: string): void {
  texts.delete(box);
  markTyping(box, false);
}

/** For a box that keeps its text after it was sent. */
export function noteSentText(box: string, text: string): void {
  sent.set(box, text);
  if (texts.get(box) === text) markTyping(box, false);
}

/**
 * The state of a box whose text is sent and not saved: it is there again when the author comes back to the box. With a
 * `name` she is asked before the series or the window closes over it, unless it is one of the `examples`.
 */
export function useUnsentText(
  box: string,
  name?: string,
  examples: readonly string[] = [],
): [text: string, setText: (text: string) => void] {
  const [text, setShown] = useState(() => texts.get(box) ?? '');
  const isHers = (one = '') => one.trim() !== '' && one !== sent.get(box) && !examples.includes(one);
  function setText(next: string): void {
    const [was, is] = [texts.get(box), next].map(isHers);
    texts.set(box, next);
    setShown(next);
    if (name && was !== is) markTyping(box, Boolean(is), { name, outlivesPage: true, discard: () => setText('') });
  }
  return [text, setText];
}
