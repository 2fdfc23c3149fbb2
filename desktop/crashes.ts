import type { BrowserPage } from './browserPage';
import type { MessageQuestion } from './types';

/** A page that stops again this soon after it was opened again has no prospect. */
const HOPELESS_MS = 60_000;

export const CRASH_NOTICE: MessageQuestion = {
  title: 'The page stopped working and was opened again.',
  message: 'Everything you had saved is safe. Typing that was not saved may be lost.',
  buttons: ['OK'],
  kind: 'warning',
};

/** Opens a page that has crashed again; a second crash soon after the first closes the window. */
export function reopenAfterCrash(page: BrowserPage, address: string, onReopen: () => void): void {
  let lastCrash = Number.NEGATIVE_INFINITY;
  page.on('Inspector.targetCrashed', () => {
    if (Date.now() - lastCrash < HOPELESS_MS) {
      const why = 'The page stopped working twice within a minute, so its window was closed.';
      return void page.close(new Error(`${why} Everything you had saved is safe: start again.`));
    }
    lastCrash = Date.now();
    onReopen();
    page.attempt('Page.navigate', { url: address });
  });
}
