import type { Exposed } from '../bridge';
import type { Item, linkWorlds as LinkWorlds } from './linkWorlds';

/** Asks the main process something of the window's own; the page has no part in it. */
export type AskMain = (name: string, ...args: unknown[]) => Promise<unknown>;
/** What the main process can have done in this world. */
export type Commands = Record<string, (...args: never[]) => unknown>;

/** What a text from the main process is: the answer to an earlier question, or a command, whose answer may be wanted. */
export interface Head {
  answers?: number;
  command?: string;
  id?: number;
}

type BridgeScript = (require: (name: string) => unknown, module: object, exports: object) => void;

/** Runs in the bridge's world, which alone can reach the main process, and starts the bridge script there. */
export function bridgeWorld(
  name: string,
  linkWorlds: typeof LinkWorlds,
  makeCommands: (askMain: AskMain) => Commands,
  bridgeScript: BridgeScript,
): void {
  const { toMain } = globalThis as unknown as { toMain(text: string): void };
  const page = linkWorlds(name, 'bridge');
  const resolvers = new Map<number, (text: string) => void>();
  const listeners = new Map<string, Set<(...args: unknown[]) => void>>();
  let lastId = 0;

  const send = (command: string, args: unknown[]): Promise<string> =>
    new Promise((resolve) => {
      lastId += 1;
      resolvers.set(lastId, resolve);
      toMain(`{"command":"${command}","id":${lastId},"args":[${args.map(page.write).join()}]}`);
    });

  const askMain: AskMain = async (command, ...args) => page.read(JSON.parse(await send(command, args)) as Item);

  const bridge = {
    async ask(channel: string, args: readonly unknown[], mark = 0) {
      return new page.Unread(await send('answer', [channel, mark, ...args]));
    },
    hear(channel: string, listener: (...args: unknown[]) => void) {
      const hearing = listeners.get(channel) ?? new Set();
      listeners.set(channel, hearing.add(listener));
      return () => void hearing.delete(listener);
    },
    expose(global: string, api: Exposed) {
      const lend = (_: string, value: unknown) => (typeof value === 'function' ? JSON.parse(page.write(value)) : value);
      page.emit('expose', JSON.stringify([global, api], lend));
    },
  };

  const commands: Commands = {
    ...makeCommands(askMain),
    push(channel: string, ...args: unknown[]) {
      for (const listener of [...(listeners.get(channel) ?? [])]) {
        try {
          listener(...args);
        } catch {
          // It has told the console, and the others still want to hear.
        }
      }
    },
  };

  async function runCommand({ command = '', id }: Head, args: unknown[]): Promise<void> {
    const answer = await commands[command]?.(...(args as never[]));
    if (id !== undefined) toMain(`{"answers":${id},"args":[${page.write(answer)}]}`);
  }

  function take(head: Head, text: string): void {
    if (head.answers === undefined) return void runCommand(head, (JSON.parse(text) as Item[]).map(page.read));
    resolvers.get(head.answers)?.(text);
    resolvers.delete(head.answers);
  }

  // The main process calls `receive`, and has put a long text into the letter box before.
  const letterBox = document.createElement('input');
  letterBox.type = 'file';
  async function receive(head: Head, text?: string): Promise<void> {
    take(head, text ?? ((await letterBox.files?.[0]?.text()) as string));
  }
  Object.assign(globalThis, { letterBox, receive });

  page.on('open', (address) => void askMain('go', address, true));

  const module = { exports: {} };
  const require = (moduleName: string): unknown => {
    if (moduleName === 'desktop-bridge') return bridge;
    throw new Error(`The bridge script can load "desktop-bridge" and nothing else, not "${moduleName}".`);
  };
  bridgeScript(require, module, module.exports);
}
