import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { contentTypeOf } from '../../desktop/contentType';
import { findBrowser } from '../../desktop/findBrowser';
import { isAdministrator } from '../../desktop/startBrowser';
import {
  CHANNELS,
  type ChannelListener,
  type ChannelName,
  methodPathOf,
  type PushArgs,
  type PushName,
} from '../../src/shared/types/ipc';

/** What the test answers in place of the main process. A channel it leaves out fails, as an absent handler would. */
export type Answers = {
  [N in ChannelName]?: (
    ...args: Parameters<ChannelListener<N>>
  ) => ReturnType<ChannelListener<N>> | Promise<Awaited<ReturnType<ChannelListener<N>>>>;
};

/** An answer that is under way until the test lets it arrive. */
export function heldBack(): { until: Promise<void>; arrive(): void } {
  let arrive = (): void => undefined;
  const until = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  return { until, arrive: () => arrive() };
}

export type Push = <N extends PushName>(event: N, ...args: PushArgs<N>) => Promise<void>;

export const BUILD = process.env.TALEWEFT_PAGE ?? join(import.meta.dirname, '../../out/renderer');
const ORIGIN = 'http://taleweft.test';

let browser: Browser | undefined;
/** It shows nothing. While it is open, the next page needs no new process: to start one takes longer than most tests. */
let firstPage: Page | undefined;

async function startBrowser(): Promise<Page> {
  const oneProcess = ['--renderer-process-limit=1', '--disable-site-isolation-trials'];
  browser = await chromium.launch({
    executablePath: findBrowser(),
    args: [...oneProcess, ...(isAdministrator() ? ['--no-sandbox'] : [])],
  });
  const context = await browser.newContext({ baseURL: ORIGIN });
  const page = await context.newPage();
  await page.route('**', (route) => route.fulfill({ body: '', contentType: 'text/html' }));
  await page.goto('/');
  return page;
}

export async function closeBrowser(): Promise<void> {
  await browser?.close();
  browser = undefined;
  firstPage = undefined;
}

/** Runs in the page before its own scripts: builds `taleweft` from the contract's rows. */
function installBridge(methods: [channel: string, path: string[]][]): void {
  type Group = { [name: string]: unknown };
  const world = window as unknown as Group & { ask(channel: string, args: unknown[]): Promise<unknown> };
  const listeners = new Map<string, Set<(...args: unknown[]) => void>>();
  const taleweft: Group = {
    on(event: string, listener: (...args: unknown[]) => void) {
      const heard = listeners.get(event) ?? new Set();
      listeners.set(event, heard.add(listener));
      return () => heard.delete(listener);
    },
  };
  for (const [channel, path] of methods) {
    let group = taleweft;
    for (const name of path.slice(0, -1)) {
      group[name] ??= {};
      group = group[name] as Group;
    }
    group[path.at(-1) as string] = (...args: unknown[]) => world.ask(channel, args);
  }
  world.taleweft = taleweft;
  world.push = (event: string, args: unknown[]) => {
    for (const listener of listeners.get(event) ?? []) listener(...args);
  };
}

/** The built page in a real browser, with the test's answers behind the bridge. It is closed when the test ends. */
export async function openPage(
  answer: (push: Push) => Answers,
  viewport = { width: 1280, height: 800 },
  build = BUILD,
  address = '/',
): Promise<{ page: Page; push: Push }> {
  firstPage ??= await startBrowser();
  // What an earlier test left in the browser is not this one's.
  await firstPage.evaluate(() => localStorage.clear());
  const page = await firstPage.context().newPage();
  onTestFinished(() => page.close());
  await page.setViewportSize(viewport);
  const push: Push = (event, ...args) =>
    page.evaluate(([name, sent]) => (window as never as { push(e: string, a: unknown[]): void }).push(name, sent), [
      event,
      args,
    ] as const);
  const answers = answer(push);
  await page.route('**', async (route) => {
    const { origin, pathname } = new URL(route.request().url());
    if (origin !== ORIGIN) return route.abort();
    const file = pathname === '/' ? 'index.html' : pathname;
    const body = await readFile(join(build, file)).catch(() => null);
    return route.fulfill(body ? { body, contentType: contentTypeOf(file) } : { status: 404 });
  });
  await page.exposeFunction('ask', async (channel: ChannelName, args: unknown[]) => {
    const listener = answers[channel] as ((...args: unknown[]) => unknown) | undefined;
    if (!listener) throw new Error(`Error invoking remote method '${channel}': Error: No handler registered`);
    return listener(...args);
  });
  const methods = Object.entries(CHANNELS).flatMap(([channel, { options }]) => {
    const path = methodPathOf(channel, options);
    return path ? [[channel, path] as [string, string[]]] : [];
  });
  await page.addInitScript(installBridge, methods);
  await page.goto(address);
  return { page, push };
}
