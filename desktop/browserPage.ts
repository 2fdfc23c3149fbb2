import { EventEmitter } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { BROWSER_GONE, type PipeEvent } from './pipe';
import { type Browser, startBrowser } from './startBrowser';
import type { WindowSettings } from './types';

/** The one page of the browser, from the moment it is asked for. */
export interface BrowserPage {
  /** Commands wait until there is a page, and keep their order. */
  // biome-ignore lint/suspicious/noExplicitAny: the answers are the browser's, each command has its own
  command(method: string, params?: object): Promise<any>;
  /** For what only the browser as a whole answers. */
  browserCommand: BrowserPage['command'];
  /** For what is worth doing only while there is a page. */
  attempt(method: string, params?: object): void;
  on<Params>(event: string, listener: (params: Params) => void): void;
  /** Whether this is the page itself and not a frame within it. */
  isMainFrame(frameId: string): boolean;
  /** A folder in which the browser may read and write. */
  profileFolder(): Promise<string>;
  /** Whether the browser has been told to end. */
  isClosing(): boolean;
  /** Ends the browser; the reason is for an end that the author didn't ask for. */
  close(reason?: Error): Promise<void>;
  /** Fulfilled when the browser is gone: with the reason, unless it was closed as it should be. */
  closed: Promise<Error | null>;
}

export function openBrowserPage(settings: WindowSettings): BrowserPage {
  const events = new EventEmitter();
  let session: string | undefined;
  let mainFrame: string | undefined;
  let endReason: Error | null = new Error(BROWSER_GONE);
  let closing: Promise<void> | undefined;

  function hear({ method, params, sessionId }: PipeEvent): void {
    // Some browsers outlive their last window.
    if (method === 'Target.detachedFromTarget' && params.sessionId === session) void close();
    if (sessionId === session) events.emit(method, params);
  }

  async function findPage({ pipe }: Browser): Promise<string> {
    for (;;) {
      const { targetInfos } = await pipe.send('Target.getTargets');
      const page = targetInfos.find((target: { type: string }) => target.type === 'page');
      if (page) return page.targetId;
      await wait(10);
    }
  }

  async function open(): Promise<Browser> {
    const browser = await startBrowser(settings, hear);
    const targetId = await findPage(browser);
    mainFrame = targetId; // the browser gives both the same name
    session = (await browser.pipe.send('Target.attachToTarget', { targetId, flatten: true })).sessionId;
    return browser;
  }

  const opening = open();

  async function command(method: string, params?: object): Promise<unknown> {
    const browser = await opening;
    return browser.pipe.send(method, params, session);
  }

  async function end(reason: Error | null): Promise<void> {
    endReason = reason;
    const browser = await opening.catch(() => null);
    await browser?.stop();
  }

  function close(reason: Error | null = null): Promise<void> {
    closing ??= end(reason);
    return closing;
  }

  async function closed(): Promise<Error | null> {
    try {
      await (await opening).ended;
      return endReason;
    } catch (failure) {
      return failure as Error;
    }
  }

  return {
    command,
    browserCommand: async (method, params) => (await opening).pipe.send(method, params),
    attempt: (method, params) => void command(method, params).catch(() => undefined),
    isMainFrame: (frameId) => frameId === mainFrame,
    profileFolder: async () => (await opening).profileFolder,
    on: (event, listener) => void events.on(event, listener),
    isClosing: () => closing !== undefined,
    close,
    closed: closed(),
  };
}
