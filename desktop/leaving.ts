import type { BrowserPage } from './browserPage';
import type { Leaving, MessageQuestion } from './types';

interface Asker {
  question(leaving: Leaving): MessageQuestion | null;
  onAgreed(): void;
}

/**
 * Lets the author think again before a reload or a close. Keys come through `leave`; the window's own button, the
 * system's keys and the browser's menu through the question that a browser puts before it unloads a document.
 */
export function guardLeaving(
  page: BrowserPage,
  isOwnPage: (address: string) => boolean,
  ask: (question: MessageQuestion) => Promise<number>,
) {
  const askers: Asker[] = [];
  let isAsking = false;
  let isAgreed = false;
  let navigation: { url: string } | null = null;

  function reload(): void {
    isAgreed = true;
    page.attempt('Page.reload');
  }

  /** One question, whoever asks: the last of them, with what each has to say. */
  async function agreesToAll(leaving: Leaving): Promise<boolean> {
    const asking = askers.filter(({ question }) => question(leaving) !== null);
    const questions = asking.flatMap(({ question }) => question(leaving) ?? []);
    const lastQuestion = questions.at(-1);
    if (!lastQuestion) return true;
    const detail = questions.flatMap((question) => question.detail ?? []).join('\n\n');
    if ((await ask({ ...lastQuestion, detail })) === (lastQuestion.cancelButton ?? 0)) return false;
    for (const { onAgreed } of asking) onAgreed();
    return true;
  }

  async function leave(leaving: Leaving): Promise<void> {
    if (isAsking) return;
    isAsking = true;
    const agrees = await agreesToAll(leaving).finally(() => {
      isAsking = false;
    });
    if (!agrees) return;
    if (leaving === 'reload') reload();
    else await page.close();
  }

  page.on('Page.frameStartedNavigating', (event: { url: string; navigationType: string }) => {
    if (!event.navigationType.startsWith('sameDocument')) navigation = event;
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
    const accept = isAgreed || staysAnyway || askers.every(({ question }) => question(leaving) === null);
    page.attempt('Page.handleJavaScriptDialog', { accept });
    if (!accept) void leave(leaving);
  });

  return {
    leave,
    reload,
    beforeLeaving(question: Asker['question'], onAgreed: Asker['onAgreed'] = () => undefined) {
      askers.push({ question, onAgreed });
    },
  };
}
