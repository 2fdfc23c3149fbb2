import { readFileSync } from 'node:fs';
import { randomUUID } from 'node:crypto';
import { bridgeWorld, type Head } from './page/bridgeWorld';
import { type Item, linkWorlds } from './page/linkWorlds';
import { pageWorld } from './page/pageWorld';
import { windowKeeper } from './page/windowKeeper';
import type { PipeEvent } from './pipe';

/** A longer text costs less as an answer to a request of the bridge's than as a call. */
const LONGEST_CALL = 100_000;
/** Below eight million bytes, whatever the letters. */
const PIECE = 2_500_000;
const WORLD = 'bridge';

type Command = (method: string, params?: object) => Promise<{ result?: { value?: unknown } }>;

export interface PageLink {
  /** Has something done in the page; without a page that hears it, it is lost. */
  tell(deed: string, ...args: unknown[]): void;
  /** As `tell`, and hands back the answer; absent when the page goes away first. */
  ask(deed: string, ...args: unknown[]): Promise<unknown>;
  hear(event: PipeEvent): void;
  /** A piece of a long text that the bridge fetches. */
  takePiece(address: string): string | null;
  /** The scripts to run before each document's own. */
  install(): Promise<unknown>;
}

const writeItem = (value: unknown): string => (value === undefined ? '{}' : `{"value":${JSON.stringify(value)}}`);
const writeFailure = (failure: unknown): string =>
  JSON.stringify({ failure: failure instanceof Error ? failure.message : String(failure) });

const scriptOf = (run: (...args: never[]) => void, ...args: string[]): string => `(${run})(${args.join()});`;

/**
 * The talk between the main process and the page. Everything arrives in the order in which it was sent: while the
 * bridge fetches a long text, later ones wait.
 */
export function linkPage(
  command: Command,
  settings: {
    bridge?: string;
    /** Where the page's files lie; the pieces of long texts have addresses there. */
    folderAddress: string;
    /** What the page can have done in the main process, by name. */
    deeds: Record<string, (...args: never[]) => unknown>;
    onDocument(): void;
  },
): PageLink {
  // No script of the page can guess the name and so speak for the bridge.
  const name = randomUUID();
  const waiting = new Map<number, (answer: unknown) => void>();
  const pieces = new Map<string, string>();
  let heldBack: (() => void)[] | null = null;
  let lastId = 0;
  let lastPiece = 0;
  let world: string | null = null;

  function cut(text: string): string[] {
    const addresses: string[] = [];
    for (let start = 0; start < text.length; ) {
      // Both halves of a character beyond the first 65,536 belong into the same piece.
      const isHalf = (text.codePointAt(start + PIECE - 1) ?? 0) > 0xffff;
      const end = start + PIECE + (isHalf ? 1 : 0);
      lastPiece += 1;
      const address = `${settings.folderAddress}${name}/${lastPiece}`;
      pieces.set(address, text.slice(start, end));
      addresses.push(address);
      start = end;
    }
    return addresses;
  }

  function deliver(to: string, head: Head, text: string): void {
    if (heldBack) return void heldBack.push(() => deliver(to, head, text));
    const evaluate = (what: string | string[], awaitPromise: boolean) =>
      command('Runtime.evaluate', {
        expression: `receive(${JSON.stringify(head)},${JSON.stringify(what)})`,
        uniqueContextId: to,
        awaitPromise,
      }).catch(() => undefined); // its document is gone
    if (text.length <= LONGEST_CALL) return void evaluate(text, false);
    heldBack = [];
    const addresses = cut(text);
    void evaluate(addresses, true).then(() => {
      for (const address of addresses) pieces.delete(address);
      const held = heldBack ?? [];
      heldBack = null;
      for (const next of held) next();
    });
  }

  async function act(from: string, deed: string, id: number, args: unknown[]): Promise<void> {
    let answer: string;
    try {
      answer = writeItem(await settings.deeds[deed]?.(...(args as never[])));
    } catch (failure) {
      answer = writeFailure(failure);
    }
    deliver(from, { answers: id }, answer);
  }

  function forgetDocument(): void {
    world = null;
    for (const resolve of waiting.values()) resolve(undefined);
    waiting.clear();
  }

  function takeMessage(text: string): void {
    const { deed, id, answers, args } = JSON.parse(text);
    const values = (args as Item[]).map((item) => item.value);
    if (deed && world) return void act(world, deed, id, values);
    waiting.get(answers)?.(values[0]);
    waiting.delete(answers);
  }

  return {
    tell(deed, ...args) {
      if (world) deliver(world, { deed }, `[${args.map(writeItem).join()}]`);
    },
    async ask(deed, ...args) {
      if (!world) return undefined;
      const to = world;
      return new Promise((resolve) => {
        lastId += 1;
        waiting.set(lastId, resolve);
        deliver(to, { deed, id: lastId }, `[${args.map(writeItem).join()}]`);
      });
    },
    hear({ method, params }) {
      if (method === 'Runtime.executionContextsCleared') forgetDocument();
      if (method === 'Runtime.bindingCalled') takeMessage(params.payload);
      if (method !== 'Runtime.executionContextCreated') return;
      const { name: worldName, uniqueId } = params.context as { name: string; uniqueId: string };
      if (worldName !== WORLD) return;
      forgetDocument();
      world = uniqueId;
      settings.onDocument();
    },
    takePiece: (address) => pieces.get(address) ?? null,
    install() {
      const script = settings.bridge ? readFileSync(settings.bridge, 'utf8') : '';
      const link = String(linkWorlds);
      const bridgeScript = `function (require, module, exports) {${script}\n}`;
      return Promise.all([
        command('Runtime.addBinding', { name: 'toMain', executionContextName: WORLD }),
        command('Page.addScriptToEvaluateOnNewDocument', { source: scriptOf(pageWorld, JSON.stringify(name), link) }),
        command('Page.addScriptToEvaluateOnNewDocument', {
          worldName: WORLD,
          source: scriptOf(bridgeWorld, JSON.stringify(name), link, `[${windowKeeper}]`, bridgeScript),
        }),
      ]);
    },
  };
}
