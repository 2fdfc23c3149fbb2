import type { BrowserPage } from './browserPage';
import type { WindowSettings } from './types';

/** How long a window keeps still before its size counts as the author's. */
const SETTLED_MS = 300;

interface Area {
  left: number;
  top: number;
  width: number;
  height: number;
}

interface Bounds extends Area {
  windowState: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

const placeOf = (page: BrowserPage): Promise<{ windowId: number; bounds: Bounds }> =>
  page.command('Browser.getWindowForTarget');

/** The part of the window's screen that the system leaves to windows. */
async function screenOf(page: BrowserPage): Promise<Area> {
  const expression =
    '({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight })';
  return (await page.command('Runtime.evaluate', { expression, returnByValue: true })).result.value;
}

const between = (least: number, value: number, most: number): number => Math.max(least, Math.min(value, most));

/** Gives the window the size that `sizeFor` wants, and moves it so that all of it is on the screen at that size. */
async function resize(page: BrowserPage, sizeFor: (side: 'width' | 'height', size: number, room: number) => number) {
  const [{ windowId, bounds }, screen] = await Promise.all([placeOf(page), screenOf(page)]);
  const width = sizeFor('width', bounds.width, screen.width);
  const height = sizeFor('height', bounds.height, screen.height);
  if (bounds.windowState !== 'normal' || (width === bounds.width && height === bounds.height)) return;
  const left = between(screen.left, bounds.left, screen.left + screen.width - width);
  const top = between(screen.top, bounds.top, screen.top + screen.height - height);
  await page.command('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } });
}

/** A browser opens its window as large as it is told to, also on a smaller screen. */
export const fitToScreen = (page: BrowserPage): Promise<void> =>
  resize(page, (_side, size, room) => Math.min(size, room));

/** A browser lets a window shrink below any size, so it is put right once the author lets go, as far as there is room. */
export function keepMinimumSize(page: BrowserPage, { minWidth, minHeight }: WindowSettings): void {
  const least = { width: minWidth, height: minHeight };
  const putRight = () => resize(page, (side, size, room) => Math.max(size, Math.min(least[side], room)));
  let settling: NodeJS.Timeout | undefined;
  page.on('Page.frameResized', () => {
    clearTimeout(settling);
    settling = setTimeout(() => void putRight().catch(() => undefined), SETTLED_MS);
  });
}

export async function bringForward(page: BrowserPage): Promise<void> {
  const { windowId, bounds } = await placeOf(page);
  if (bounds.windowState === 'minimized') {
    await page.command('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
  }
  await page.command('Page.bringToFront');
}

interface Target {
  targetId: string;
  type: string;
  url: string;
  attached: boolean;
}

/** Closes windows that open although they are held back, as through the browser's own menu. */
export function closeNewWindows(page: BrowserPage, { isOwnPage, onForeignAddress }: WindowSettings): void {
  page.on('Target.targetCreated', ({ targetInfo }: { targetInfo: Target }) => {
    const { targetId, type, url, attached } = targetInfo;
    if (type !== 'page' || attached || url.startsWith('devtools:')) return;
    page.attempt('Target.closeTarget', { targetId });
    if (url !== '' && url !== 'about:blank' && !isOwnPage(url)) onForeignAddress(url, true);
  });
}
