import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { BrowserPage } from './browserPage';
import { type JsonText, lengthOf, piecesOf, wholeOf, writeJson } from './jsonText';
import { bridgeWorld, type Head } from './page/bridgeWorld';
import { dialogFrame } from './page/dialogFrame';
import { dialogStyle } from './page/dialogStyle';
import { fileDialog } from './page/fileDialog';
import { type Item, linkWorlds } from './page/linkWorlds';
import { pageWorld } from './page/pageWorld';
import { questionDialog } from './page/questionDialog';
import { windowKeeper } from './page/windowKeeper';
import type { DialogColours } from './types';

/** A longer text reaches the page sooner as a file. */
const LONGEST_CALL = 250_000;
/** A message of more than a hundred million bytes ends the connection, and each letter may take up to six. */
const LONGEST_MESSAGE = 16_000_000;
export const BRIDGE_WORLD = 'bridge';
/** The origin of the empty window that stands there first. On a slow start the scripts find their way into it too. */
const NOWHERE = '://';

interface World {
  name: string;
  uniqueId: string;
  origin: string;
  auxData: { frameId: string };
}

export interface PageLink {
  /** Has something done in the page; without a page that hears it, it is lost. */
  send(command: string, ...args: unknown[]): void;
  /** As `send`, and hands back the answer; absent when the page goes away first. */
  ask(command: string, ...args: unknown[]): Promise<unknown>;
  /** When a new document begins, before its first request. */
  onDocument(listener: () => void): void;
  hasPage(): boolean;
  /** Has the scripts run before those of each document to come. */
  install(): Promise<unknown>;
}

const writeItem = (value: unknown): JsonText => writeJson({ value });
const writeItems = (values: unknown[]): JsonText => [
  '[',
  ...values.flatMap((value, place) => [place === 0 ? '' : ',', ...writeItem(value)]),
  ']',
];
const writeFailure = (failure: unknown): JsonText =>
  writeJson({ failure: failure instanceof Error ? failure.message : String(failure) });

/**
 * The talk between the main process and the page. Everything arrives in the order in which it was sent: while a long
 * text is on its way, later ones wait.
 */
export function linkPage(
  page: BrowserPage,
  settings: {
    bridge?: string;
    dialogColours?: Partial<DialogColours>;
    /** What the page can have done in the main process, by name. */
    commands: Record<string, (...args: never[]) => unknown>;
  },
): PageLink {
  // No script of the page can guess the name and so speak for the bridge.
  const name = randomUUID();
  const resolvers = new Map<number, (answer: unknown) => void>();
  let heldBack: (() => void)[] | null = null;
  let lastId = 0;
  let world: string | null = null;
  let documentBegins = (): void => undefined;

  async function evaluate(to: string, expression: string, awaitPromise = false): Promise<{ objectId?: string }> {
    const command = { expression, uniqueContextId: to, awaitPromise };
    const { result, exceptionDetails } = await page.command('Runtime.evaluate', command);
    if (exceptionDetails) throw new Error(exceptionDetails.text);
    return result;
  }

  /** The browser reads the text from its own folder, where only this user can; nothing else comes near that speed. */
  async function deliverFile(to: string, head: string, text: JsonText): Promise<void> {
    const file = join(await page.profileFolder(), 'letter');
    try {
      await writeFile(file, piecesOf(text), { mode: 0o600 });
      const { objectId } = await evaluate(to, 'letterBox');
      await page.command('DOM.setFileInputFiles', { files: [file], objectId });
      await evaluate(to, `receive(${head})`, true);
      page.attempt('Runtime.releaseObject', { objectId });
    } catch {
      // A full disk is no reason to show nothing.
      const refusal = writeFailure('There is too little room on the disk to show something that long.');
      const message = wholeOf(lengthOf(text) <= LONGEST_MESSAGE ? text : refusal);
      await evaluate(to, `void receive(${head},${JSON.stringify(message)})`);
    } finally {
      await rm(file, { force: true });
    }
  }

  function deliver(to: string, head: Head, text: JsonText): void {
    if (heldBack) return void heldBack.push(() => deliver(to, head, text));
    const headText = JSON.stringify(head);
    if (lengthOf(text) <= LONGEST_CALL) {
      return void evaluate(to, `void receive(${headText},${JSON.stringify(wholeOf(text))})`).catch(() => undefined);
    }
    heldBack = [];
    void deliverFile(to, headText, text)
      .catch(() => undefined) // its document is gone
      .then(() => {
        const deliveries = heldBack ?? [];
        heldBack = null;
        for (const delivery of deliveries) delivery();
      });
  }

  async function runCommand(from: string, command: string, id: number, args: unknown[]): Promise<void> {
    let answer: JsonText;
    try {
      answer = writeItem(await settings.commands[command]?.(...(args as never[])));
    } catch (failure) {
      answer = writeFailure(failure);
    }
    deliver(from, { answers: id }, answer);
  }

  function forgetDocument(): void {
    world = null;
    for (const resolve of resolvers.values()) resolve(undefined);
    resolvers.clear();
  }

  function takeMessage(text: string): void {
    const { command, id, answers, args } = JSON.parse(text);
    const values = (args as Item[]).map((item) => item.value);
    if (command && world) return void runCommand(world, command, id, values);
    resolvers.get(answers)?.(values[0]);
    resolvers.delete(answers);
  }

  page.on('Runtime.bindingCalled', ({ payload }: { payload: string }) => takeMessage(payload));
  page.on('Runtime.executionContextsCleared', forgetDocument);
  page.on('Runtime.executionContextCreated', ({ context }: { context: World }) => {
    if (context.name !== BRIDGE_WORLD || context.origin === NOWHERE || !page.isMainFrame(context.auxData.frameId))
      return;
    forgetDocument();
    world = context.uniqueId;
    documentBegins();
  });
  void page.closed.then(forgetDocument);

  return {
    send(command, ...args) {
      if (world) deliver(world, { command }, writeItems(args));
    },
    async ask(command, ...args) {
      if (!world) return undefined;
      const to = world;
      return new Promise((resolve) => {
        lastId += 1;
        resolvers.set(lastId, resolve);
        deliver(to, { command, id: lastId }, writeItems(args));
      });
    },
    onDocument(listener) {
      documentBegins = listener;
    },
    hasPage: () => world !== null,
    install() {
      const link = String(linkWorlds);
      const frame = `(${dialogFrame})(${JSON.stringify(dialogStyle(settings.dialogColours))})`;
      const parts = `(askMain) => {
        const frame = ${frame};
        return { ...(${windowKeeper})(askMain), ...(${questionDialog})(frame), ...(${fileDialog})(frame, askMain) };
      }`;
      const script = settings.bridge ? readFileSync(settings.bridge, 'utf8') : '';
      const bridgeScript = `function (require, module, exports) {${script}\n}`;
      // A frame within the page gets nothing of all this.
      const run = (source: string, worldName?: string) =>
        page.command('Page.addScriptToEvaluateOnNewDocument', { source: `if (window === top) ${source}`, worldName });
      return Promise.all([
        page.command('Runtime.addBinding', { name: 'toMain', executionContextName: BRIDGE_WORLD }),
        run(`(${pageWorld})("${name}", ${link});`),
        run(`(${bridgeWorld})("${name}", ${link}, ${parts}, ${bridgeScript});`, BRIDGE_WORLD),
      ]);
    },
  };
}
