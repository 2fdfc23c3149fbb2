import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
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

/** An address of the same origin, without a page. */
const EMPTY = '/nothing';
/** The folder of the page that is shown. */
let build = BUILD;
/** The browser keeps these files, compiled. Handed to it by the driver, they would be read anew for every test. */
const server = createServer(({ url = '/', headers }, response) => {
  const [path = '/'] = url.split('?');
  const file = join(build, path === '/' ? 'index.html' : path);
  const etag = `"${file}"`;
  if (!existsSync(file)) response.writeHead(404).end('There is no such file.');
  else if (headers['if-none-match'] === etag) response.writeHead(304).end();
  else {
    response.writeHead(200, { 'content-type': contentTypeOf(file), 'cache-control': 'no-cache', etag });
    response.end(readFileSync(file));
  }
});

interface Tab {
  page: Page;
  answers: Answers;
}
let context: BrowserContext | undefined;
/** The tab of an earlier test, which the next one takes over: a new one costs the browser as much as the page in it. */
let freeTab: Tab | undefined;

const TURNED_OFF = [
  // For the address bar, which nobody sees, the browser would load two pages of its own with every first tab.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  // The driver turns these off too, but the browser heeds only the last such list.
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
];

/** It serves all test files of this process, and ends with it. */
async function startBrowser(): Promise<BrowserContext> {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // Other tests keep the other cores busy, so helping threads only cost more.
  const oneProcess = ['--renderer-process-limit=1', '--disable-site-isolation-trials', '--js-flags=--single-threaded'];
  // A short name: the browser puts a socket there, whose path may not be long.
  const temporary = mkdtempSync(join(tmpdir(), 'b-'));
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    env: { ...process.env, TMPDIR: temporary },
    args: [...oneProcess, `--disable-features=${TURNED_OFF}`, ...(isAdministrator() ? ['--no-sandbox'] : [])],
  });
  // The driver kills the browser when this process exits. Left to a signal, or to the end of the run, it wouldn't.
  process.once('exit', () => rmSync(temporary, { recursive: true, force: true, maxRetries: 5 }));
  for (const end of ['SIGTERM', 'disconnect']) process.once(end, () => process.exit());
  return browser.newContext({ baseURL: `http://127.0.0.1:${(server.address() as AddressInfo).port}` });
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

async function openTab(): Promise<Tab> {
  context ??= await startBrowser();
  const page = await context.newPage();
  const tab: Tab = { page, answers: {} };
  await page.exposeFunction('ask', async (channel: ChannelName, args: unknown[]) => {
    const listener = tab.answers[channel] as ((...args: unknown[]) => unknown) | undefined;
    if (!listener) throw new Error(`Error invoking remote method '${channel}': Error: No handler registered`);
    return listener(...args);
  });
  const methods = Object.entries(CHANNELS).flatMap(([channel, { options }]) => {
    const path = methodPathOf(channel, options);
    return path ? [[channel, path] as [string, string[]]] : [];
  });
  await page.addInitScript(installBridge, methods);
  await page.goto(EMPTY);
  return tab;
}

/** The built page in a real browser, with the test's answers behind the bridge. It is gone when the test ends. */
export async function openPage(
  answer: (push: Push) => Answers,
  viewport = { width: 1280, height: 800 },
  from = BUILD,
  address = '/',
): Promise<{ page: Page; push: Push }> {
  const tab = freeTab ?? (await openTab());
  freeTab = undefined;
  const { page } = tab;
  onTestFinished(async () => {
    if (page.isClosed()) return;
    await page.goto(EMPTY);
    tab.answers = {};
    freeTab = tab;
  });
  // What an earlier test left in the browser is not this one's.
  await page.evaluate(() => localStorage.clear());
  await page.setViewportSize(viewport);
  const push: Push = (event, ...args) =>
    page.evaluate(([name, sent]) => (window as never as { push(e: string, a: unknown[]): void }).push(name, sent), [
      event,
      args,
    ] as const);
  tab.answers = answer(push);
  build = from;
  await page.goto(address);
  return { page, push };
}
