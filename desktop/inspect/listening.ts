import type { BrowserPage } from '../browserPage';
import { isEmptyWindow } from '../loadPage';
import { BRIDGE_WORLD } from '../pageLink';
import type { InspectionSettings } from '../types';

interface Shown {
  value?: unknown;
  description?: string;
}

interface Thrown {
  text: string;
  exception?: Shown;
  executionContextId?: number;
}

const textOf = ({ value, description }: Shown): string => description ?? String(value);

/** Hears what a developer's console would show: the page's words, the browser's complaints, and what nobody caught. */
export function hearConsole(page: BrowserPage, settings: InspectionSettings): void {
  // What the browser says of the empty window that stands there first is not the page's.
  let listener: InspectionSettings | undefined;
  page.on('Page.frameNavigated', ({ frame }: { frame: { url: string } }) => {
    if (!isEmptyWindow(frame.url)) listener = settings;
  });
  // The numbers begin anew in each of the browser's processes, so the latest world with a number has it.
  const worlds = new Map<number | undefined, string>();
  page.on('Runtime.executionContextCreated', ({ context }: { context: { id: number; name: string } }) => {
    worlds.set(context.id, context.name);
  });
  page.on('Runtime.consoleAPICalled', ({ type, args }: { type: string; args: Shown[] }) =>
    listener?.onConsole?.({ text: args.map(textOf).join(' '), isError: type === 'error' || type === 'assert' }),
  );
  page.on('Log.entryAdded', ({ entry }: { entry: { level: string; text: string } }) =>
    listener?.onConsole?.({ text: entry.text, isError: entry.level === 'error' }),
  );
  page.on('Runtime.exceptionThrown', ({ exceptionDetails }: { exceptionDetails: Thrown }) => {
    const { text, exception, executionContextId } = exceptionDetails;
    const failure = exception ? (textOf(exception).split('\n    at ')[0] as string) : '';
    if (worlds.get(executionContextId) === BRIDGE_WORLD) listener?.onBridgeFailure?.(failure || text);
    else listener?.onConsole?.({ text: `${text} ${failure}`, isError: true });
  });
  page.attempt('Log.enable');
}

/** Runs in the page: lets it load, draw and come to rest, and answers whether the document changed meanwhile. */
async function changesWhileDrawing(): Promise<boolean> {
  let hasChanged = document.readyState !== 'complete';
  const observer = new MutationObserver(() => {
    hasChanged = true;
  });
  observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  await new Promise((rested) => requestIdleCallback(rested, { timeout: 1000 }));
  observer.disconnect();
  return hasChanged;
}

/** Rounds, not seconds: a busy machine takes longer for each. A page that never rests is taken as it is in the end. */
const QUIET_ROUNDS = 2;
const MOST_ROUNDS = 300;

/** Answers a function that waits until the page neither changes nor asks for anything nor waits for an answer. */
export function watchActivity(page: BrowserPage, run: (script: string) => Promise<unknown>): () => Promise<void> {
  const loading = new Set<string>();
  let hasAsked = false;
  page.on('Runtime.bindingCalled', () => {
    hasAsked = true;
  });
  page.on('Network.requestWillBeSent', ({ requestId }: { requestId: string }) => {
    hasAsked = true;
    loading.add(requestId);
  });
  for (const end of ['Network.loadingFinished', 'Network.loadingFailed']) {
    page.on(end, ({ requestId }: { requestId: string }) => void loading.delete(requestId));
  }
  page.attempt('Network.enable');

  return async () => {
    for (let round = 0, quiet = 0; quiet < QUIET_ROUNDS && round < MOST_ROUNDS; round += 1) {
      hasAsked = loading.size > 0;
      const hasChanged = await run(`(${changesWhileDrawing})()`);
      quiet = hasChanged || hasAsked ? 0 : quiet + 1;
    }
  };
}
