import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type CDPSession, chromium, type Page } from 'playwright-core';
import { afterAll } from 'vitest';

/** What a test adds to a window's settings to drive it unseen. */
export const DRIVEN = { isHidden: true, browserOptions: ['--remote-debugging-port=0'] };

/** Asks again and again until there is an answer. The test's own time limit ends it. */
export async function until<T>(ask: () => T | Promise<T>): Promise<NonNullable<T>> {
  for (;;) {
    const answer = await ask();
    if (answer) return answer;
    await wait(20);
  }
}

/** The browser writes here where it can be driven. */
const portFile = (userDataFolder: string): string => join(userDataFolder, 'window', 'DevToolsActivePort');

/** The page of a driven window, by the user-data folder it was opened on. */
export async function drivePage(userDataFolder: string): Promise<Page> {
  const file = portFile(userDataFolder);
  const port = await until(() => existsSync(file) && readFileSync(file, 'utf8').split('\n')[0]);
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const page = await until(() => browser.contexts()[0]?.pages()[0]);
  // Without a listener the driver agrees to every close by itself, at times sooner than the application can ask.
  page.on('dialog', () => undefined);
  await until(() => page.url().startsWith('file:'));
  await page.waitForLoadState();
  return page;
}

export interface Application {
  userDataFolder: string;
  page: Page;
  /** Everything it has written so far. */
  output(): string;
  /** Its exit code, once it has ended. */
  ended: Promise<number | null>;
  pid: number;
  /** Closes the window as the author would, and waits for the end. */
  close(): Promise<void>;
}

const running = new Set<ChildProcess>();
function endAll(): void {
  for (const child of running) child.kill('SIGKILL');
}
// A test that fails leaves its application behind. The benchmarks use this file too, and there is no test around them.
if (process.env.VITEST) afterAll(endAll);

export interface StartOptions {
  userDataFolder?: string;
  environment?: Record<string, string | undefined>;
}

/** Starts the built program. Without `environment` its window is driven and never shown. */
export function startProgram({ userDataFolder = newFolder(), environment = {} }: StartOptions) {
  const program = join(import.meta.dirname, '../../out/main/index.js');
  const stale = portFile(userDataFolder);
  if (existsSync(stale)) rmSync(stale);
  const child = spawn(process.execPath, [program, `--user-data-dir=${userDataFolder}`], {
    env: { ...process.env, KELMO_HIDDEN_WINDOW: '1', ...environment },
  });
  running.add(child);
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.on('data', (text) => {
      output += text;
    });
  }
  const ended = new Promise<number | null>((resolve) => child.on('close', resolve));
  void ended.then(() => running.delete(child));
  return { userDataFolder, output: () => output, ended, pid: child.pid as number };
}

/** Starts the built program and waits for its page. */
export async function startApplication(options: StartOptions = {}): Promise<Application> {
  const program = startProgram(options);
  const failed = program.ended.then(() => {
    throw new Error(`The application ended before its page was there:\n${program.output()}`);
  });
  const page = await Promise.race([drivePage(program.userDataFolder), failed]);
  return {
    ...program,
    page,
    async close() {
      await page.close();
      await program.ended;
      rmSync(program.userDataFolder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

export const newFolder = (): string => mkdtempSync(join(tmpdir(), 'taleweft-window-'));

interface Node {
  nodeName: string;
  nodeValue: string;
  backendNodeId: number;
  attributes?: string[];
  children?: Node[];
  shadowRoots?: Node[];
  shadowRootType?: string;
}

const below = (node: Node): Node[] => [node, ...(node.children ?? []).flatMap(below)];
const textOf = (node: Node): string =>
  below(node)
    .map((inner) => inner.nodeValue)
    .join('');

/** The window's own dialogs. They lie where no script of the page reaches them, so the browser is asked. */
export class Dialogs {
  private constructor(
    private readonly page: Page,
    private readonly session: CDPSession,
  ) {}

  static async of(page: Page): Promise<Dialogs> {
    return new Dialogs(page, await page.context().newCDPSession(page));
  }

  /** One that was answered stays for a moment, closed. */
  private async drawn(): Promise<Node[]> {
    const { root } = await this.session.send('DOM.getDocument', { depth: -1, pierce: true });
    const page = (root as Node).children?.find((node) => node.nodeName === 'HTML');
    const shadows = page?.children?.flatMap((node) => node.shadowRoots ?? []) ?? [];
    return shadows
      .filter((shadow) => shadow.shadowRootType === 'closed')
      .flatMap(below)
      .filter((node) => node.nodeName === 'DIALOG');
  }

  /** The elements of the dialog that lies on top, if there is one. */
  private async top(nodeName: string): Promise<Node[]> {
    const top = (await this.drawn()).findLast(({ attributes = [] }) => attributes.includes('open'));
    return top ? below(top).filter((node) => node.nodeName === nodeName) : [];
  }

  /** Waits for a dialog. */
  async title(): Promise<string> {
    return textOf(await until(async () => (await this.top('H1'))[0]));
  }

  /** What stands below the title. */
  async text(): Promise<string> {
    return (await this.top('P')).map(textOf).join('\n');
  }

  async press(button: string): Promise<void> {
    const { backendNodeId } = await until(async () =>
      (await this.top('BUTTON')).find((node) => textOf(node) === button),
    );
    const { model } = await this.session.send('DOM.getBoxModel', { backendNodeId });
    const [left = 0, top = 0, , , right = 0, bottom = 0] = model.border;
    await this.page.mouse.click((left + right) / 2, (top + bottom) / 2);
  }

  /** Waits for a file dialog, and answers it. */
  async typePath(path: string): Promise<void> {
    await this.title();
    await this.page.keyboard.press('Control+a');
    await this.page.keyboard.type(path);
    await this.page.keyboard.press('Enter');
  }

  /** Waits until none is left. */
  async closed(): Promise<void> {
    await until(async () => (await this.drawn()).length === 0);
  }
}
