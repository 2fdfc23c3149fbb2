import { EventEmitter } from 'node:events';
import type { PipeEvent } from './pipe';
import { type Browser, startBrowser } from './startBrowser';
import type { WindowSettings } from './types';

/** The one page of the browser, from the moment it is asked for. */
export interface BrowserPage {
  /** Commands wait until there is a page, and keep their order. */
  // biome-ignore lint/suspicious/noExplicitAny: the answers are the browser's, each command has its own
  command(method: string, params?: object): Promise<any>;
  /** For what is worth doing only while there is a page. */
  attempt(method: string, params?: object): void;
  on<Params>(event: string, listener: (params: Params) => void): void;
  /** A folder in which the browser may read and write. */
  profileFolder(): Promise<string>;
  /** Ends the browser. */
  close(): Promise<void>;
  /** Fulfilled when the browser is gone: with the reason when nobody had closed it. */
  closed: Promise<Error | null>;
}

export function openBrowserPage(settings: WindowSettings): BrowserPage {
  const events = new EventEmitter();
  let page: { targetId: string; sessionId: string } | null = null;
  let isClosing = false;

  function hear({ method, params, sessionId }: PipeEvent): void {
    const isGone = method === 'Target.targetDestroyed' && params.targetId === page?.targetId;
    // Where a browser outlives its last window, it is ended here.
    if (isGone) void close();
    const isOwnTarget = method === 'Target.targetCreated' && params.targetInfo.targetId === page?.targetId;
    if (!isOwnTarget && (!sessionId || sessionId === page?.sessionId)) events.emit(method, params);
  }

  async function findPage(browser: Browser): Promise<string> {
    for (;;) {
      const { targetInfos } = await browser.pipe.send('Target.getTargets');
      const found = targetInfos.find((target: { type: string }) => target.type === 'page');
      if (found) return found.targetId;
    }
  }

  async function open(): Promise<Browser> {
    const browser = await startBrowser(settings, hear);
    const targetId = await findPage(browser);
    const { sessionId } = await browser.pipe.send('Target.attachToTarget', { targetId, flatten: true });
    page = { targetId, sessionId };
    return browser;
  }

  const opening = open();

  async function command(method: string, params: object = {}): Promise<unknown> {
    const browser = await opening;
    const isForBrowser = method.startsWith('Browser.') || method.startsWith('Target.');
    return browser.pipe.send(method, params, isForBrowser ? undefined : page?.sessionId);
  }

  async function close(): Promise<void> {
    isClosing = true;
    await (await opening.catch(() => null))?.stop();
  }

  async function closed(): Promise<Error | null> {
    try {
      await (await opening).ended;
    } catch (failure) {
      return failure as Error;
    }
    if (isClosing) return null;
    return new Error(
      'The browser that showed the window has ended unexpectedly. Everything you had saved is safe: start again.',
    );
  }

  return {
    command,
    attempt: (method, params) => void command(method, params).catch(() => undefined),
    profileFolder: async () => (await opening).profileFolder,
    on: (event, listener) => void events.on(event, listener),
    close,
    closed: closed(),
  };
}
