/*
 * Puts together a desktop window from a browser page and hands the caller an object to steer it
 * with. Requests from the page come in through `link` and are dealt out by its table of commands;
 * titles, pushes, notifications and questions go the other way over the same link. Events of the
 * page become `loaded`, `document` and `closed` on one emitter, which the `on…` methods subscribe
 * to. Title, open state and notifications live in the closure of `openWindow`, so each window has
 * its own.
 */
import { EventEmitter } from 'node:events';
import { openBrowserPage } from './browserPage';
import { CRASH_NOTICE, reopenAfterCrash } from './crashes';
import { fileDialogs } from './fileDialogs';
import { guardLeaving } from './leaving';
import { loadPage } from './loadPage';
import { linkPage } from './pageLink';
import { answerRequests } from './requests';
import type { DesktopWindow, Leaving, MessageQuestion, Notification, WindowSettings } from './types';
import { bringForward, closeNewWindows, keepMinimumSize } from './windowFrame';

/** Opens the window and returns at once; browser and page follow. What keeps them away is told to `onClosed`. */
export function openWindow(settings: WindowSettings): DesktopWindow {
  const events = new EventEmitter<{ loaded: []; document: []; closed: [Error | null] }>();
  const page = openBrowserPage(settings);
  const notifications: Notification[] = [];
  let title = settings.title;
  let isOpen = true;

  // The commands name `files` and `leave`, which are declared further down because they need
  // `ask`, and that needs `link`. This works as long as no command is called before those lines
  // have run.
  const link = linkPage(page, {
    bridge: settings.bridge,
    dialogColours: settings.dialogColours,
    commands: {
      answer: (channel: string, mark: number, ...args: unknown[]) => answerPage(settings, { channel, args, mark }),
      go: (address: string, opensNewWindow: boolean) => {
        // Only an own address that stays in this window is navigated to here. An own address that
        // wants a new window goes to `onForeignAddress` too, with `true`.
        if (!opensNewWindow && settings.isOwnPage(address)) page.attempt('Page.navigate', { url: address });
        else settings.onForeignAddress(address, opensNewWindow);
      },
      leave: (leaving: Leaving) => leave(leaving),
      notificationClicked: (number: number) => notifications[number]?.onClick(),
      look: (path: string) => files.look(path),
      choose: (folder: string, names: string[]) => files.choose(folder, names),
    },
  });

  // Anything but a number as the answer counts as the cancel button, or as button 0 if the
  // question names none.
  async function ask(question: MessageQuestion): Promise<number> {
    const cancelButton = question.cancelButton ?? 0;
    const button = await link.ask('askQuestion', question);
    return typeof button === 'number' ? button : cancelButton;
  }

  const files = fileDialogs(link, ask);
  const { leave, reload, beforeLeaving } = guardLeaving(page, settings.isOwnPage, ask);
  answerRequests(page, settings);
  keepMinimumSize(page, settings);

  link.onDocument(() => events.emit('document'));
  page.on('Page.loadEventFired', () => {
    if (!link.hasPage()) return; // the empty window that stood there first
    // A newly loaded document doesn't know a title that progress has set since, so it is told
    // before `loaded` goes out.
    if (title !== settings.title) link.send('showTitle', title);
    events.emit('loaded');
  });
  closeNewWindows(page, settings);
  reopenAfterCrash(page, settings.page, () => {
    events.once('loaded', () => void ask(CRASH_NOTICE));
  });

  void page.closed.then((failure) => {
    // Set before the event goes out, so that a listener of `closed` already finds `isOpen()`
    // false.
    isOpen = false;
    events.emit('closed', failure);
  });
  // The author may close the window while it opens; `closed` tells what kept the browser away.
  loadPage(page, link, settings).catch(() => undefined);

  const hearOf = (event: 'loaded' | 'document' | 'closed') => (listener: (failure: Error | null) => void) => {
    events.on(event, listener);
    return () => void events.off(event, listener);
  };

  return {
    isOpen: () => isOpen && !page.isClosing(),
    async browserVersions() {
      const { product, jsVersion } = await page.command('Browser.getVersion');
      return { browser: product, engine: jsVersion };
    },
    send: (channel, ...args) => link.send('push', channel, ...args),
    onLoaded: hearOf('loaded'),
    onDocument: hearOf('document'),
    onClosed: hearOf('closed'),
    beforeLeaving,
    bringForward: () => void bringForward(page).catch(() => undefined),
    reload,
    close: () => page.close(),
    setProgress(progress) {
      // 0.456 gives "45%", 1 gives "100%" and 2 gives "working". A negative value brings back the
      // plain title.
      const words = progress > 1 ? 'working' : `${Math.floor(progress * 100)}%`;
      const newTitle = progress < 0 ? settings.title : `${settings.title} (${words})`;
      if (newTitle !== title) link.send('showTitle', newTitle);
      title = newTitle;
    },
    notifications: {
      isSupported: () => isOpen,
      // `push` returns the new length, so the first notification gets number 0. Nothing is taken
      // out of the list, which keeps the number valid when `notificationClicked` brings it back.
      show: (notification) =>
        link.send('notify', notifications.push(notification) - 1, notification.title, notification.body),
    },
    ask,
    ...files.dialogs,
  };
}

async function answerPage(
  settings: WindowSettings,
  request: Parameters<WindowSettings['answer']>[0],
): Promise<unknown> {
  try {
    // Without `await` here, a rejected answer would pass the `catch` by and keep its own wording.
    return await settings.answer(request);
  } catch (failure) {
    const sentence = failure instanceof Error ? failure.message : String(failure);
    throw new Error(`Error invoking remote method '${request.channel}': Error: ${sentence}`);
  }
}
