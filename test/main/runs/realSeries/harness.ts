import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { getRawDatabase } from '../../../../src/main/db/database';
import { digestAll, withCopyOfSeries, withOpenedSeries } from '../../../../src/main/runs/kit/realSeries';
import { createStandIn, listenOnLoopback } from '../../../../src/main/runs/kit/standIn';
import { skipWithoutSandbox } from '../../../desktop/sandbox';
import { databasesIn, generateInstallation } from './installation';

/** Starts the built program on a generated installation. Each case gets it fresh. */

/** For runs that hang: the longest takes a minute on a busy machine, and three on an overloaded one. */
const PATIENCE_MS = 300_000;

const PROGRAM = join(import.meta.dirname, '../../../../out/main/index.js');

/** The databases of the four series, the user data and the run's working folder. */
export type Scratch = ReturnType<typeof databasesIn> & { userData: string; cwd: string; modelHost: string };

export interface Start {
  variables(at: Scratch): Record<string, string>;
  /** Changes the installation first; `withOpenedSeries(at.main, …)` lets the stores write into a series. */
  prepare?(at: Scratch): unknown;
  /** The exit code, when it isn't 0. */
  code?: number;
  /** What it prints, on either stream. */
  says: string | RegExp | (string | RegExp)[];
  /** Without it, every byte of the user data but the logs has to stay as it was, and no file may appear. */
  writes?: true;
  /** It is stopped by Ctrl+C as soon as it has copied something, and may leave no copy behind. */
  isInterrupted?: true;
  /** Tables of the main series that hold again what they held before the case's first start. */
  restores?: string[];
  /** Whatever else is to be proved; `rowsOf` reads a series. */
  check?(at: Scratch, output: string): unknown;
}

export interface RunCase extends Start {
  name: string;
  /** Serves a stand-in at `modelHost`, which `OLLAMA_HOST` names. */
  model?: Parameters<typeof createStandIn>[0];
  /** It opens a window in the browser's sandbox. */
  needsSandbox?: true;
  /** Further starts on the same installation. */
  next?: Start[];
}

export const rowsOf = (dbPath: string, query: string): Promise<unknown[]> =>
  withCopyOfSeries(dbPath, () => getRawDatabase().prepare(query).all());

/** For what no store would write any more. */
export const changeSeries = (dbPath: string, ...statements: string[]): Promise<unknown> =>
  withOpenedSeries(dbPath, () => getRawDatabase().exec(statements.join(';')));

const tablesOf = (dbPath: string) => withCopyOfSeries(dbPath, () => digestAll(getRawDatabase()));

/** What start-up itself keeps in the user data. */
const START_UP_FILES = /^(logs|running\.lock)/;

function hashesIn(userData: string): Record<string, string> {
  const files = readdirSync(userData, { recursive: true, encoding: 'utf8' }).filter(
    (file) => !START_UP_FILES.test(file) && statSync(join(userData, file)).isFile(),
  );
  const hashOf = (file: string) =>
    createHash('sha256')
      .update(readFileSync(join(userData, file)))
      .digest('hex');
  return Object.fromEntries(files.map((file) => [file, hashOf(file)]));
}

function startProgram(home: string, at: Scratch, start: Start): Promise<{ code: number | null; output: string }> {
  const { PATH, SystemRoot } = process.env;
  const [config, temporary] = [join(home, '.config'), join(home, 'tmp')];
  const env = {
    PATH,
    SystemRoot,
    LANG: 'en_US.UTF-8',
    HOME: home,
    USERPROFILE: home,
    OLLAMA_HOST: at.modelHost,
    APPDATA: config,
    XDG_CONFIG_HOME: config,
    TMPDIR: temporary,
    TEMP: temporary,
    ...start.variables(at),
  };
  const options = { env, cwd: at.cwd, timeout: PATIENCE_MS, maxBuffer: 2 ** 26 };
  return new Promise((done) => {
    const child = execFile(process.execPath, [PROGRAM, `--user-data-dir=${at.userData}`], options, (_, out, errors) =>
      done({ code: child.exitCode, output: out + errors }),
    );
    if (!start.isInterrupted) return;
    const watch = setInterval(() => {
      if (child.exitCode === null && readdirSync(temporary).length === 0) return;
      clearInterval(watch);
      child.kill('SIGINT');
    }, 5);
  });
}

async function prove(home: string, at: Scratch, starts: Start[]): Promise<void> {
  let firstTables: Record<string, string> | undefined;
  for (const start of starts) {
    await start.prepare?.(at);
    if (starts.some(({ restores }) => restores)) firstTables ??= await tablesOf(at.main);
    const before = hashesIn(at.userData);
    const { code, output } = await startProgram(home, at, start);
    expect(code, output).toBe(start.code ?? 0);
    for (const line of [start.says].flat()) expect(output).toMatch(line);
    if (!start.writes) expect(hashesIn(at.userData)).toEqual(before);
    if (start.isInterrupted) expect(readdirSync(join(home, 'tmp'))).toEqual([]);
    if (start.restores) {
      const tables = await tablesOf(at.main);
      for (const table of start.restores) expect(tables[table] ?? 'no such table', table).toBe(firstTables?.[table]);
    }
    await start.check?.(at, output);
  }
}

export function testRuns(cases: RunCase[]): void {
  let folder = '';
  // The registry names its series by their whole paths, so every case finds them where they were generated.
  const homeIn = () => join(folder, 'home');
  const userDataIn = () => join(homeIn(), '.config', 'taleweft');

  beforeAll(async () => {
    folder = mkdtempSync(join(tmpdir(), 'real-series-'));
    await generateInstallation(userDataIn());
    for (const name of ['tmp', 'work']) mkdirSync(join(homeIn(), name));
    cpSync(homeIn(), join(folder, 'generated'), { recursive: true });
  });
  afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));

  for (const { name, model, needsSandbox, next = [], ...first } of cases) {
    test(name, { timeout: 2 * PATIENCE_MS }, async (context) => {
      if (needsSandbox) await skipWithoutSandbox(context);
      const [home, userData] = [homeIn(), userDataIn()];
      rmSync(home, { recursive: true, force: true, maxRetries: 5 });
      cpSync(join(folder, 'generated'), home, { recursive: true });
      const server = model && (await listenOnLoopback(createStandIn(model)));
      // Node.js refuses port 9 at once, so a run without a stand-in never reaches this computer's own models.
      const modelHost = server?.host ?? 'http://127.0.0.1:9';
      try {
        await prove(home, { ...databasesIn(userData), userData, cwd: join(home, 'work'), modelHost }, [first, ...next]);
      } finally {
        await server?.stop();
      }
    });
  }
}
