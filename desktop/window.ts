import { EventEmitter } from 'node:events';
import { type BrowserPage, openBrowserPage } from './browserPage';
import { fileDialogs } from './fileDialogs';
import { guardLeaving } from './leaving';
import { linkPage, type PageLink } from './pageLink';
import { answerRequests } from './requests';
import type { DesktopWindow, Leaving, MessageQuestion, Notification, WindowSettings } from './types';
import { bringForward, keepMinimumSize } from './windowFrame';

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
  attached: boolean;
}

/** Opens the window and returns at once; browser and page follow. What keeps them away is told to `onClosed`. */
export function openWindow(settings: WindowSettings): DesktopWindow {
  const events = new EventEmitter<{ loaded: []; document: []; closed: [Error | null] }>();
  const page = openBrowserPage(settings);
  const notifications: Notification[] = [];
  let title = settings.title;
  let isOpen = true;

  const link = linkPage(page, {
    bridge: settings.bridge,
    deeds: {
      answer: (channel: string, mark: number, ...args: unknown[]) => answerPage(settings, { channel, args, mark }),
      go: (address: string, opensNewWindow: boolean) => {
        if (!opensNewWindow && settings.isOwnPage(address)) page.attempt('Page.navigate', { url: address });
        else settings.onForeignAddress(address, opensNewWindow);
      },
      leave: (leaving: Leaving) => leave(leaving),
      notificationClicked: (number: number) => notifications[number]?.onClick(),
      look: (path: string) => files.look(path),
      choose: (folder: string, names: string[]) => files.choose(folder, names),
    },
  });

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
    if (title !== settings.title) link.tell('showTitle', title);
    events.emit('loaded');
  });
  reopenAfterCrash(page, settings.page, () => {
    events.once('loaded', () => void ask(CRASH_NOTICE));
  });
  // One that opens although new windows are held back, as through the browser's own menu.
  page.on('Target.targetCreated', ({ targetInfo }: { targetInfo: TargetInfo }) => {
    if (targetInfo.type !== 'page' || targetInfo.attached) return;
    page.attempt('Target.closeTarget', { targetId: targetInfo.targetId });
    if (!settings.isOwnPage(targetInfo.url)) settings.onForeignAddress(targetInfo.url, true);
  });

  void page.closed.then((failure) => {
    isOpen = false;
    events.emit('closed', failure);
  });
  // The author may close the window while it opens; `closed` tells what kept the browser away.
  showPage(page, link, settings).catch(() => undefined);

  const hearOf = (event: 'loaded' | 'document' | 'closed') => (listener: (failure: Error | null) => void) => {
    events.on(event, listener);
    return () => void events.off(event, listener);
  };

  return {
    isOpen: () => isOpen,
    send: (channel, ...args) => link.tell('push', channel, ...args),
    onLoaded: hearOf('loaded'),
    onDocument: hearOf('document'),
    onClosed: hearOf('closed'),
    beforeLeaving,
    bringForward: () => void bringForward(page).catch(() => undefined),
    reload,
    close: () => page.close(),
    setProgress(progress) {
      const words = progress > 1 ? 'working' : `${Math.floor(progress * 100)}%`;
      const next = progress < 0 ? settings.title : `${settings.title} (${words})`;
      if (next !== title) link.tell('showTitle', next);
      title = next;
    },
    notifications: {
      isSupported: () => isOpen,
      show: (notification) =>
        link.tell('notify', notifications.push(notification) - 1, notification.title, notification.body),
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
    return await settings.answer(request);
  } catch (failure) {
    const sentence = failure instanceof Error ? failure.message : String(failure);
    throw new Error(`Error invoking remote method '${request.channel}': Error: ${sentence}`);
  }
}

const colourOf = (hex: string) => {
  const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  return { r, g, b, a: 1 };
};

/** The browser goes to the empty window's document by itself, and would take it for the newer one of two. */
function emptyWindowStands(page: BrowserPage): Promise<void> {
  const isEmpty = ({ url }: { url: string }): boolean => url.startsWith('data:');
  return new Promise((resolve, reject) => {
    page.on('Page.frameNavigated', ({ frame }: { frame: { url: string } }) => {
      if (isEmpty(frame)) resolve();
    });
    page.command('Page.getFrameTree').then(({ frameTree }) => {
      if (isEmpty(frameTree.frame)) resolve();
    }, reject);
  });
}

async function showPage(page: BrowserPage, link: PageLink, settings: WindowSettings): Promise<void> {
  // None waits for the one before: the browser takes them in this order.
  await Promise.all([
    page.command('Page.enable'),
    page.command('Runtime.enable'),
    page.command('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    page.command('Target.setDiscoverTargets', { discover: true }),
    // No white flash between two documents.
    page.command('Emulation.setDefaultBackgroundColorOverride', { color: colourOf(settings.backgroundColor) }),
    page.command('Browser.setDownloadBehavior', { behavior: 'deny' }),
    page.command('Browser.grantPermissions', {
      permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite', 'notifications'],
    }),
    link.install(),
    emptyWindowStands(page),
  ]);
  await page.command('Page.navigate', { url: settings.page });
  await page.command('Page.resetNavigationHistory');
}

/** A page that stops again this soon after it was opened again has no prospect. */
const HOPELESS_MS = 60_000;
const CRASH_NOTICE: MessageQuestion = {
  title: 'The page stopped working and was opened again.',
  message: 'Everything you had saved is safe. Typing that was not saved is lost.',
  buttons: ['OK'],
  kind: 'warning',
};

function reopenAfterCrash(page: BrowserPage, address: string, onReopen: () => void): void {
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
