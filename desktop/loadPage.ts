import type { BrowserPage } from './browserPage';
import type { PageLink } from './pageLink';
import type { WindowSettings } from './types';
import { fitToScreen } from './windowFrame';

const colourOf = (hex: string) => {
  const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  return { r, g, b, a: 1 };
};

export const isEmptyWindow = (address: string): boolean => address.startsWith('data:');

const arrivesAt = (page: BrowserPage, isThere: (address: string) => boolean): Promise<void> =>
  new Promise((resolve) => {
    page.on('Page.frameNavigated', ({ frame }: { frame: { url: string } }) => {
      if (isThere(frame.url)) resolve();
    });
  });

/** The browser goes to the empty window's document by itself, and would take it for the newer one of two. */
async function emptyWindowStands(page: BrowserPage): Promise<void> {
  const arrives = arrivesAt(page, isEmptyWindow);
  const { frameTree } = await page.command('Page.getFrameTree');
  if (!isEmptyWindow(frameTree.frame.url)) await arrives;
}

/** Shuts the window in and brings it from its empty colour to the page. */
export async function loadPage(page: BrowserPage, link: PageLink, settings: WindowSettings): Promise<void> {
  // None waits for the one before: the browser takes them in this order.
  await Promise.all([
    page.command('Page.enable'),
    page.command('Runtime.enable'),
    page.command('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    page.command('Target.setDiscoverTargets', { discover: true }),
    // No white flash between two documents.
    page.command('Emulation.setDefaultBackgroundColorOverride', { color: colourOf(settings.backgroundColor) }),
    page.command('Browser.setDownloadBehavior', { behavior: 'deny' }),
    link.install(),
    emptyWindowStands(page),
  ]);
  const fits = fitToScreen(page).then(
    () => true,
    () => false,
  );
  await settings.loadsAfter;
  const arrives = arrivesAt(page, (address) => !isEmptyWindow(address));
  await page.command('Page.navigate', { url: settings.page });
  await arrives;
  // The browser takes its time over this, and no page asks for any of it before its first view stands.
  page.attempt('Browser.grantPermissions', {
    permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite', 'notifications'],
  });
  // The page's arrival may have come between. A window that keeps its size is no reason to go without the page.
  if (!(await fits)) await fitToScreen(page).catch(() => undefined);
  // "Back" must not lead to the empty window.
  await page.command('Page.resetNavigationHistory');
}
