import type { DesktopWindow, PageRequest } from '../../../desktop/types';
import {
  CHANNELS,
  type ChannelListener,
  type ChannelName,
  type PushArgs,
  type PushName,
  type SeriesWriteName,
} from '../../shared/types/ipc';

type Answering<L extends (...args: never[]) => unknown> = (
  ...args: Parameters<L>
) => ReturnType<L> | Promise<Awaited<ReturnType<L>>>;

const handlers = new Map<string, (...args: unknown[]) => unknown>();

function register(name: string, listener: (...args: never[]) => unknown): void {
  if (handlers.has(name)) throw new Error(`The channel ${name} has two handlers.`);
  handlers.set(name, listener as (...args: unknown[]) => unknown);
}

/** Answers a channel of the contract; its row gives the types. */
export function handle<N extends Exclude<ChannelName, SeriesWriteName>>(
  name: N,
  listener: Answering<ChannelListener<N>>,
): void {
  register(name, listener);
}

/** Stops the program at its start when a row of the contract has no handler. */
export function assertEveryChannelAnswers(): void {
  const silent = Object.keys(CHANNELS).filter((name) => !handlers.has(name));
  if (silent.length > 0) throw new Error(`These channels have no handler: ${silent.join(', ')}.`);
}

export async function answer({ channel, args }: PageRequest): Promise<unknown> {
  const listener = handlers.get(channel);
  if (!listener) throw new Error(`No handler registered for '${channel}'`);
  return listener(...args);
}

/** Tells the page something it didn't ask for. */
export function tell<N extends PushName>(window: DesktopWindow, event: N, ...args: PushArgs<N>): void {
  window.send(event, ...args);
}
