import type { BrowserPage } from './browserPage';
import type { Leaving, MessageQuestion } from './types';

/**
 * Lets the author think again before a reload or a close. Keys come through `leave`; the window's own button, the
 * system's keys and the browser's menu through the question that a browser puts before it unloads a document.
 */
export function guardLeaving(
  page: BrowserPage,
  isOwnPage: (address: string) => boolean,
  ask: (question: MessageQuestion) => Promise<number>,
) {
  let questionBefore: (leaving: Leaving) => MessageQuestion | null = () => null;
  let onAgreed: () => void = () => undefined;
  let isAsking = false;
  let isAgreed = false;
  let navigation: { url: string } | null = null;

  function reload(): void {
    isAgreed = true;
    page.attempt('Page.reload');
  }

  async function leave(leaving: Leaving): Promise<void> {
    if (isAsking) return;
    const question = questionBefore(leaving);
    if (question) {
      isAsking = true;
      const answer = await ask(question);
      isAsking = false;
      if (answer === (question.cancelButton ?? 0)) return;
      onAgreed();
    }
    if (leaving === 'reload') reload();
    else await page.close();
  }

  page.on('Page.frameStartedNavigating', (begun: { url: string; navigationType: string }) => {
    if (!begun.navigationType.startsWith('sameDocument')) navigation = begun;
  });
  page.on('Page.frameStoppedLoading', () => {
    navigation = null;
  });
  page.on('Page.frameNavigated', () => {
    isAgreed = false;
  });
  page.on('Page.javascriptDialogOpening', ({ type }: { type: string }) => {
    if (type !== 'beforeunload') return page.attempt('Page.handleJavaScriptDialog', { accept: false });
    const leaving = navigation ? 'reload' : 'close';
    // A foreign address is refused later on, and the document stays.
    const staysAnyway = navigation !== null && !isOwnPage(navigation.url);
    const accept = isAgreed || staysAnyway || questionBefore(leaving) === null;
    page.attempt('Page.handleJavaScriptDialog', { accept });
    if (!accept) void leave(leaving);
  });

  return {
    leave,
    reload,
    beforeLeaving(question: (leaving: Leaving) => MessageQuestion | null, agreed = () => undefined) {
      questionBefore = question;
      onAgreed = agreed;
    },
  };
}
