import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserPage, openBrowserPage } from '../browserPage';
import { isEmptyWindow, loadPage } from '../loadPage';
import { linkPage } from '../pageLink';
import { BROWSER_GONE } from '../pipe';
import { answerRequests } from '../requests';
import { isAdministrator } from '../startBrowser';
import type { InspectedWindow, InspectionSettings, WindowSettings } from '../types';
import { hearConsole, watchActivity } from './listening';
import { arePagesSandboxed } from './sandboxState';

const CONTROL = 2;
const RUN_IN_PAGE = { awaitPromise: true, returnByValue: true };

function settingsFor(inspection: InspectionSettings, userDataFolder: string): WindowSettings {
  const { bridge, onBridgeFailure } = inspection;
  const isMissing = bridge !== undefined && !existsSync(bridge);
  if (isMissing) onBridgeFailure?.('There is no such file.');
  return {
    ...inspection,
    title: 'Inspection',
    width: 1600,
    height: 1000,
    minWidth: 0,
    minHeight: 0,
    backgroundColor: '#ffffff',
    bridge: isMissing ? undefined : bridge,
    userDataFolder,
    isHidden: true,
    isGuest: true,
    isOwnPage: () => true,
    onForeignAddress: () => undefined,
  };
}

function inspectorOf(page: BrowserPage, settings: WindowSettings): InspectedWindow {
  const link = linkPage(page, {
    bridge: settings.bridge,
    commands: {
      answer: (channel: string, mark: number, ...args: unknown[]) => settings.answer({ channel, args, mark }),
    },
  });
  answerRequests(page, settings);

  async function run<Answer>(expression: string): Promise<Answer> {
    const { result, exceptionDetails } = await page.command('Runtime.evaluate', { expression, ...RUN_IN_PAGE });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }
  const settle = watchActivity(page, run);

  let isFirstLoad = true;
  async function goToPage(): Promise<void> {
    const arrives = new Promise<void>((resolve) => {
      page.on('Page.frameNavigated', ({ frame }: { frame: { url: string } }) => isEmptyWindow(frame.url) || resolve());
    });
    const going = isFirstLoad ? loadPage(page, link, settings) : page.command('Page.navigate', { url: settings.page });
    isFirstLoad = false;
    const ends = page.closed.then((failure) => Promise.reject(failure ?? new Error(BROWSER_GONE)));
    await Promise.race([arrives, going.then(() => arrives), ends]);
  }

  return {
    run,
    settle,
    async load() {
      await goToPage();
      await settle();
      return run<boolean>(`location.protocol !== 'chrome-error:'`);
    },
    async pressWithControl(letter) {
      const capital = letter.toUpperCase();
      const key = {
        modifiers: CONTROL,
        key: letter,
        code: `Key${capital}`,
        windowsVirtualKeyCode: capital.charCodeAt(0),
      };
      for (const type of ['rawKeyDown', 'keyUp']) await page.command('Input.dispatchKeyEvent', { type, ...key });
    },
    preferences: async () => ({
      sandbox: await arePagesSandboxed(page),
      // These are the bridge world's own ways to and from the main process.
      contextIsolation: await run(`!['toMain', 'receive', 'letterBox'].some((name) => name in globalThis)`),
      nodeIntegration: await run(`['require', 'process', 'Buffer'].some((name) => name in globalThis)`),
    }),
  };
}

/**
 * Runs `job` on a hidden window that is shut in as the application's own is, in a browser and a profile that nothing
 * else has used. Both are gone afterwards.
 */
export async function inspectWindow<T>(
  inspection: InspectionSettings,
  job: (window: InspectedWindow) => Promise<T>,
): Promise<T> {
  // The administrator's own temporary folder may lie where the guest can't go.
  const folder = mkdtempSync(join(isAdministrator() ? '/tmp' : tmpdir(), 'window-'));
  const settings = settingsFor(inspection, folder);
  const page = openBrowserPage(settings);
  try {
    hearConsole(page, inspection);
    return await job(inspectorOf(page, settings));
  } finally {
    await page.close();
    // A snap keeps its profile elsewhere. The browser's helpers may write for a moment longer.
    for (const usedFolder of [await page.profileFolder().catch(() => folder), folder]) {
      rmSync(usedFolder, { recursive: true, force: true, maxRetries: 10 });
    }
  }
}
