import type { Page } from 'playwright-core';
import { type Label, labelled, show } from './figures';
import { median } from './timing';

/**
 * From the author's click or key until the frame is drawn in which `isShown` holds. The page takes the time itself:
 * the driver's own waits would be longer than what is measured.
 */
export async function shownAfterMs(page: Page, event: 'click' | 'keydown', act: () => Promise<void>, isShown: string) {
  await page.evaluate(`void (window.shownAfter = new Promise((answer) =>
    addEventListener('${event}', ({ timeStamp }) => {
      const look = () => (${isShown}) ? setTimeout(() => answer(performance.now() - timeStamp)) : requestAnimationFrame(look);
      requestAnimationFrame(look);
    }, { capture: true, once: true })))`);
  await act();
  return page.evaluate<number>('window.shownAfter');
}

/** Times acts that are done several times, each after a pause, and shows the median of each. */
export function createStopwatch(page: Page, pauseMs = 0) {
  const times = new Map<string, { label: Label; taken: number[] }>();
  return {
    async time(label: Label, event: 'click' | 'keydown', act: () => Promise<void>, isShown: string): Promise<void> {
      await page.waitForTimeout(pauseMs);
      const { what } = labelled(label);
      const taken = [...(times.get(what)?.taken ?? []), await shownAfterMs(page, event, act, isShown)];
      times.set(what, { label, taken });
    },
    showMedians(): void {
      for (const { label, taken } of times.values()) show(label, median(taken));
    },
  };
}

export const has = (selector: string): string => `document.querySelector('${selector}')`;
