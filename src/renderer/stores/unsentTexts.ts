import { useState } from 'react';
import { registerSeriesScopedStore } from './seriesScope';
import { markTyping } from './typing';

/** What stands in the boxes for a model, also while another chapter, tab or page is shown. */
const texts = new Map<string, string>();
registerSeriesScopedStore('unsentTexts', () => {
  for (const box of texts.keys()) forgetUnsentText(box);
});

export const messageBox = (chapterId: string): string => `message ${chapterId}`;

/** For a box that is gone for good: she would be asked about a text that she can't find. */
export function forgetUnsentText(box: string): void {
  texts.delete(box);
  markTyping(box, false);
}

/**
 * The state of a box whose text is sent and not saved: it is there again when the author comes back to the box. With a
 * `name` she is asked before the series or the window closes over it.
 */
export function useUnsentText(box: string, name?: string): [text: string, setText: (text: string) => void] {
  const [text, setShown] = useState(() => texts.get(box) ?? '');
  function setText(next: string): void {
    const [was, is] = [texts.get(box), next].map((one = '') => one.trim() !== '');
    texts.set(box, next);
    setShown(next);
    if (name && was !== is) markTyping(box, Boolean(is), { name, outlivesPage: true, discard: () => setText('') });
  }
  return [text, setText];
}
