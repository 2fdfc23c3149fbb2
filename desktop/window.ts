import { EventEmitter } from 'node:events';
import { type BrowserPage, openBrowserPage } from './browserPage';
import { fileDialogs } from './fileDialogs';
import { guardLeaving } from './leaving';
import { linkPage, type PageLink } from './pageLink';
import { answerRequests } from './requests';
import type { DesktopWindow, MessageQuestion, Notification, WindowSettings } from './types';

/** A page that crashes again this soon after it was opened again has no prospect. */
const HOPELESS_MS = 60_000;
/** How long a window keeps still before its size counts as the author's. */
const SETTLED_MS = 300;

/** Opens the window and returns at once; browser and page follow. What keeps them away is told to `onClosed`. */
export function openWindow(settings: WindowSettings): DesktopWindow {
  const events = new EventEmitter<{ loaded: []; document: []; closed: [Error | null] }>();
  const page = openBrowserPage(settings);
  let isOpen = true;
  let hopeless: Error | null = null;

  const link: PageLink = linkPage(page, {
    bridge: settings.bridge,
    deeds: {
      answer: (channel: string, mark: number, ...args: unknown[]) => answerPage(settings, channel, mark, args),
      go(address: string, opensNewWindow: boolean) {
        if (!opensNewWindow && settings.isOwnPage(address)) page.attempt('Page.navigate', { url: address });
        else settings.onForeignAddress(address, opensNewWindow);
      },
      leave: (leaving: 'reload' | 'close') => leaver.leave(leaving),
      notificationClicked: (id: number) => notifications.get(id)?.onClick(),
      look: (path: string) => files.deeds.look(path),
      choose: (folder: string, names: string[]) => files.deeds.choose(folder, names),
    },
  });

  async function ask(question: MessageQuestion): Promise<number> {
    const cancelButton = question.cancelButton ?? 0;
    const button = await link.ask('askQuestion', { ...question, cancelButton });
    return typeof button === 'number' ? button : cancelButton;
  }

  const files = fileDialogs(link, ask);
  const leaver = guardLeaving(page, settings.isOwnPage, ask);
  answerRequests(page, settings);
  closeNewWindows(page, settings);
  keepMinimumSize(page, settings);

  let title = settings.title;
  const notifications = new Map<number, Notification>();

  link.onDocument(() => events.emit('document'));
  page.on('Page.loadEventFired', () => {
    if (!link.hasPage()) return; // the empty window that stood there first
    if (title !== settings.title) link.tell('showTitle', title);
    events.emit('loaded');
  });

  let crashedAt = Number.NEGATIVE_INFINITY;
  page.on('Inspector.targetCrashed', () => {
    if (Date.now() - crashedAt < HOPELESS_MS) {
      hopeless = new Error(
        'The page stopped working twice within a minute, so its window was closed. Everything you had saved is safe: start again.',
      );
      return void page.close();
    }
    crashedAt = Date.now();
    page.attempt('Page.navigate', { url: settings.page });
    events.once('loaded', () => {
      void ask({
        title: 'The page was opened again',
        message: 'The page stopped working and was opened again.',
        detail: 'Everything you had saved is safe. Typing that was not saved is lost.',
        buttons: ['OK'],
        kind: 'warning',
      });
    });
  });

  void page.closed.then((failure) => {
    isOpen = false;
    events.emit('closed', hopeless ?? failure);
  });
  void showPage(page, link, settings);

  const on = (name: 'loaded' | 'document' | 'closed') => (listener: (failure: Error | null) => void) => {
    events.on(name, listener);
    return () => void events.off(name, listener);
  };

  return {
    isOpen: () => isOpen,
    send: (channel, ...args) => link.tell('push', channel, ...args),
    onLoaded: on('loaded'),
    onDocument: on('document'),
    onClosed: on('closed'),
    beforeLeaving: leaver.beforeLeaving,
    bringForward: () => void bringForward(page).catch(() => undefined),
    reload: leaver.reload,
    close: () => page.close(),
    setProgress(progress) {
      const words = progress > 1 ? 'working' : `${Math.floor(progress * 100)}%`;
      const next = progress < 0 ? settings.title : `${settings.title} (${words})`;
      if (next !== title) link.tell('showTitle', next);
      title = next;
    },
    notifications: {
      isSupported: () => isOpen,
      show(notification) {
        const id = notifications.size;
        notifications.set(id, notification);
        link.tell('notify', id, notification.title, notification.body);
      },
    },
    ask,
    ...files.dialogs,
  };
}

async function answerPage(settings: WindowSettings, channel: string, mark: number, args: unknown[]): Promise<unknown> {
  try {
    return await settings.answer({ channel, args, mark });
  } catch (failure) {
    const sentence = failure instanceof Error ? failure.message : String(failure);
    throw new Error(`Error invoking remote method '${channel}': Error: ${sentence}`);
  }
}

const colourOf = (hex: string) => {
  const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  return { r, g, b, a: 1 };
};

async function showPage(page: BrowserPage, link: PageLink, settings: WindowSettings): Promise<void> {
  // One after another without a wait: the browser takes them in this order.
  const steps = [
    page.command('Page.enable'),
    page.command('Runtime.enable'),
    page.command('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    page.command('Target.setDiscoverTargets', { discover: true }),
    page.command('Emulation.setDefaultBackgroundColorOverride', { color: colourOf(settings.backgroundColor) }),
    page.command('Browser.setDownloadBehavior', { behavior: 'deny' }),
    page.command('Browser.grantPermissions', {
      permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite', 'notifications'],
    }),
    link.install(),
    page.command('Page.navigate', { url: settings.page }),
    page.command('Page.resetNavigationHistory'),
  ];
  // The window may be closed while it opens; `closed` tells of every failure to start.
  await Promise.all(steps).catch(() => undefined);
}

/** A window that opens although new ones are held back, as through the browser's own menu. */
function closeNewWindows(page: BrowserPage, settings: WindowSettings): void {
  page.on('Target.targetCreated', ({ targetInfo }: { targetInfo: { targetId: string; type: string; url: string } }) => {
    if (targetInfo.type !== 'page') return;
    console.log(targetInfo);
    page.attempt('Target.closeTarget', { targetId: targetInfo.targetId });
    if (!settings.isOwnPage(targetInfo.url)) settings.onForeignAddress(targetInfo.url, true);
  });
}

/** A browser lets a window shrink below any size, so it is put right once the author lets go. */
function keepMinimumSize(page: BrowserPage, { minWidth, minHeight }: WindowSettings): void {
  async function putRight(): Promise<void> {
    const { windowId, bounds } = await page.command('Browser.getWindowForTarget');
    const width = Math.max(bounds.width, minWidth);
    const height = Math.max(bounds.height, minHeight);
    if (bounds.windowState !== 'normal' || (width === bounds.width && height === bounds.height)) return;
    await page.command('Browser.setWindowBounds', { windowId, bounds: { width, height } });
  }
  let settling: NodeJS.Timeout | undefined;
  page.on('Page.frameResized', () => {
    clearTimeout(settling);
    settling = setTimeout(() => void putRight().catch(() => undefined), SETTLED_MS);
  });
}

async function bringForward(page: BrowserPage): Promise<void> {
  const { windowId, bounds } = await page.command('Browser.getWindowForTarget');
  if (bounds.windowState === 'minimized') {
    await page.command('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
  }
  await page.command('Page.bringToFront');
}
