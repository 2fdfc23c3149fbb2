import { setTimeout as wait } from 'node:timers/promises';
import type { DesktopWindow, PageRequest } from '../../../desktop';
import type { SeriesRecord } from '../../shared/types/app/series';
import {
  CHANNELS,
  type ChannelListener,
  type ChannelName,
  type PushArgs,
  type PushName,
  type SeriesWriteName,
} from '../../shared/types/ipc';
import { currentDatabasePath, openDatabasePath, runInSeriesContext } from '../db/database';
import { exclusiveWorkOn } from '../db/exclusiveWork';
import { seriesNameForPath } from '../db/queries/series/series';
import { failureMessage } from '../services/app/failureMessage';
import { createLogger } from '../services/app/logger';
import type { GraphClient } from '../services/graph/GraphClient';
import { rebuildGraphForSeriesSwitch } from '../services/series/GraphRebuilder';
import { letOthersWork } from '../services/tasks/inSlices';

const log = createLogger('IPC');

/** What the handlers of the running program work with. */
export interface HandlerContext {
  window: DesktopWindow;
  graphClient: GraphClient;
  userDataFolder: string;
}

type Handler<L extends (...args: never[]) => unknown> = (
  ...args: Parameters<L>
) => ReturnType<L> | Promise<Awaited<ReturnType<L>>>;

const handlers = new Map<string, (...args: unknown[]) => unknown>();

let context: HandlerContext | null = null;

/** The series that the page has shown since its document began; a request's mark says which one it was showing. */
let shownSeries: string[] = [];

export function getHandlerContext(): HandlerContext {
  if (!context) throw new Error('No window is open.');
  return context;
}

export function bindHandlerContext(handlerContext: HandlerContext): void {
  context = handlerContext;
  shownSeries = [openDatabasePath()];
  handlerContext.window.onDocument(() => {
    shownSeries = [openDatabasePath()];
  });
}

function register(name: string, listener: (...args: never[]) => unknown): void {
  if (handlers.has(name)) throw new Error(`The channel ${name} has two handlers.`);
  handlers.set(name, listener as (...args: unknown[]) => unknown);
}

/** Answers a channel of the contract; its row gives the types. */
export function handle<N extends Exclude<ChannelName, SeriesWriteName>>(
  name: N,
  listener: Handler<ChannelListener<N>>,
): void {
  register(name, listener);
}

/** Answers a channel whose write may wait: it stays with the series it began in, whatever the author opens meanwhile. */
export function handleSeriesWrite<N extends SeriesWriteName>(name: N, listener: Handler<ChannelListener<N>>): void {
  register(name, listener);
}

/** Stops the program at its start when a row of the contract has no handler. */
export function assertEveryChannelHandled(): void {
  const silent = Object.keys(CHANNELS).filter((name) => !handlers.has(name));
  if (silent.length > 0) throw new Error(`These channels have no handler: ${silent.join(', ')}.`);
}

export function pushToPage<N extends PushName>(event: N, ...args: PushArgs<N>): void {
  context?.window.send(event, ...args);
}

const switchListeners: (() => void)[] = [];

/** Hears of every switch, right after the page has. */
export function onSeriesSwitched(listener: () => void): void {
  switchListeners.push(listener);
}

export function pushSeriesSwitched(series: SeriesRecord): void {
  shownSeries.push(series.dbPath);
  pushToPage('series:switched', series);
  for (const listener of switchListeners) listener();
}

/**
 * Runs a job on a connection of its own to a series. When the author has opened another one meanwhile, the graph, which
 * holds one series at a time, is read again from the one now open: it may have received a part of the job.
 */
export async function runPinnedToSeries<T>(dbPath: string, job: () => T | Promise<T>): Promise<T> {
  const openAtFirst = openDatabasePath();
  try {
    return await runInSeriesContext(dbPath, job);
  } finally {
    if (openDatabasePath() !== openAtFirst) {
      // The rows are written: the job has not failed because the graph did.
      await rebuildGraphForSeriesSwitch(getHandlerContext().graphClient).catch((failure) =>
        log.error('The graph is behind', failure),
      );
    }
  }
}

/** For the series that is in force now, so it is taken before a request's first wait. */
export function pinToSeries(): <T>(job: () => T | Promise<T>) => Promise<T> {
  const series = currentDatabasePath();
  return (job) => runPinnedToSeries(series, job);
}

/** As `runPinnedToSeries`, and tells the author when the work was saved to a book that is no longer open. */
export async function pinWriteToEntry<T>(dbPath: string, write: () => T | Promise<T>): Promise<T> {
  try {
    return await runPinnedToSeries(dbPath, write);
  } finally {
    if (openDatabasePath() !== dbPath) pushToPage('writing:savedElsewhere', seriesNameForPath(dbPath));
  }
}

const isSeriesWrite = (name: string): boolean => {
  const { options } = CHANNELS[name as ChannelName];
  return 'write' in options && options.write === 'series';
};

type FailureListener = (channel: string, message: string) => void;
let failureListener: FailureListener = () => undefined;

/** Hears of every request that fails. The page hears of it all the same. */
export function onHandlerFailure(listener: FailureListener): void {
  failureListener = listener;
}

let askedAt = 0;

/** Fulfilled once the page has asked for nothing during so many milliseconds, or when the second time is over. */
export async function pageRests(restMs: number, longestMs: number): Promise<void> {
  const latest = performance.now() + longestMs;
  for (let ms = restMs; ms > 0; ms = Math.min(askedAt + restMs, latest) - performance.now()) await wait(ms);
}

/** Answers one request of the page, on the series that the page was showing when it asked. */
export async function answer(request: PageRequest): Promise<unknown> {
  askedAt = performance.now();
  try {
    return await answerOnItsSeries(request);
  } catch (failure) {
    const message = failureMessage(failure);
    failureListener(request.channel, message);
    throw new Error(message, { cause: failure });
  }
}

/** No write waits for another: an act commits as it arrives, whatever the graph still has to do for earlier ones. */
const unfinishedWrites = new Set<Promise<unknown>>();

function trackWrite(write: () => Promise<unknown>): Promise<unknown> {
  const unfinishedWrite = write().finally(() => unfinishedWrites.delete(unfinishedWrite));
  unfinishedWrites.add(unfinishedWrite);
  return unfinishedWrite;
}

/** Fulfilled once every save is done that the page has asked for. */
export async function finishSaves(): Promise<void> {
  await Promise.allSettled(unfinishedWrites);
}

async function answerOnItsSeries({ channel, args, mark }: PageRequest): Promise<unknown> {
  const listener = handlers.get(channel);
  if (!listener) throw new Error(`No handler registered for '${channel}'`);
  const dbPath = shownSeries[mark] ?? openDatabasePath();
  // A write would stop the main loop at a series that is being compacted, and then fail. Any request may be one.
  const compacting = exclusiveWorkOn(channel.startsWith('series:') ? undefined : dbPath);
  // One after another then too, since a page takes what it reads behind a write for what the write has left.
  const answerAgain = () => answerOnItsSeries({ channel, args, mark });
  if (compacting) return trackWrite(() => compacting.then(letOthersWork).then(answerAgain));
  if (isSeriesWrite(channel)) return pinWriteToEntry(dbPath, () => trackWrite(async () => listener(...args)));
  // While a switch is under way the page still shows the earlier series. What manages whole series is not in one.
  const asksOfAnother = dbPath !== openDatabasePath() && !channel.startsWith('series:');
  return asksOfAnother ? runInSeriesContext(dbPath, () => listener(...args)) : listener(...args);
}
