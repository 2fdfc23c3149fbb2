import type { BrowserPage } from './browserPage';
import type { WindowSettings } from './types';

/** How long a window keeps still before its size counts as the author's. */
const SETTLED_MS = 300;

interface Bounds {
  width: number;
  height: number;
  windowState: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

const placeOf = (page: BrowserPage): Promise<{ windowId: number; bounds: Bounds }> =>
  page.command('Browser.getWindowForTarget');

/** A browser lets a window shrink below any size, so it is put right once the author lets go. */
export function keepMinimumSize(page: BrowserPage, { minWidth, minHeight }: WindowSettings): void {
  async function putRight(): Promise<void> {
    const { windowId, bounds } = await placeOf(page);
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
