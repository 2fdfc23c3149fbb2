import type { Page } from 'playwright-core';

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

export const has = (selector: string): string => `document.querySelector('${selector}')`;
