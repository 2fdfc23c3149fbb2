import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createStandIn, type Listener, listenOnLoopback, STAND_IN_KEYS } from '../../../src/main/runs/kit/standIn';
import { AI_PROVIDERS, type AiProvider } from '../../../src/shared/ai/constants';
import { isTriage, madeUpBook, readPassage } from '../ipc-handlers/passageReader';
import { TIERS } from '../services/lanes/standInProviders';

/** The built program, reading from the console as an author would start it. */

const PROGRAM = join(import.meta.dirname, '../../../out/main/index.js');

const standIn = createStandIn({ answer: readPassage });
let [home, server, child] = ['', null as Listener | null, null as ChildProcess | null];

beforeEach(async () => {
  standIn.reset();
  home = mkdtempSync(join(tmpdir(), 'funnel-'));
  writeFileSync(join(home, 'book.md'), madeUpBook());
  server = await listenOnLoopback(standIn);
});
afterEach(async () => {
  await server?.stop();
  rmSync(home, { recursive: true, force: true, maxRetries: 5 });
});

function start(
  provider: AiProvider,
  variables: Record<string, string>,
): Promise<{ code: number | null; output: string }> {
  const env = {
    PATH: process.env.PATH,
    SystemRoot: process.env.SystemRoot,
    HOME: home,
    USERPROFILE: home,
    ANTHROPIC_BASE_URL: server?.host,
    GOOGLE_GEMINI_BASE_URL: server?.host,
    OLLAMA_HOST: server?.host,
    ANTHROPIC_API_KEY: STAND_IN_KEYS.anthropic,
    GEMINI_API_KEY: STAND_IN_KEYS.google,
    KELMO_INGEST_PROVIDER: provider,
    KELMO_MODEL_TIERS: Object.values(TIERS[provider]).join(),
    ...variables,
  };
  const started = spawn(process.execPath, [PROGRAM, `--user-data-dir=${join(home, 'data')}`], { env });
  child = started;
  let output = '';
  for (const stream of [started.stdout, started.stderr]) {
    stream.setEncoding('utf8').on('data', (text) => {
      output += text;
    });
  }
  return new Promise((done) => started.on('close', (code) => done({ code, output })));
}

const read = (provider: AiProvider, variables: Record<string, string> = {}) =>
  start(provider, { KELMO_FUNNEL_FILE: join(home, 'book.md'), KELMO_FUNNEL_SERIES: 'Salt Road', ...variables });

const ending = (code: number, line: string | RegExp) => ({ code, output: expect.stringMatching(line) });
const ALL_READ = ending(0, /^FUNNEL_OK .*"candidatesCreated":8,/m);

test.each(AI_PROVIDERS)('%s reads a file into a new series', async (provider) => {
  expect(await read(provider, { KELMO_ALLOW_SPEND: '1' })).toEqual(ALL_READ);
});

test('nothing is sent for a price sheet, nor without leave to spend', async () => {
  expect(await read('anthropic', { KELMO_FUNNEL_PREFLIGHT_ONLY: '1' })).toEqual(ending(0, '\nFUNNEL_PREFLIGHT_OK'));
  expect(await read('anthropic')).toEqual(ending(1, 'FUNNEL ABORT'));
  expect(await start('anthropic', { KELMO_CONSOLIDATE: '1' })).toEqual(
    ending(1, 'CONSOLIDATE_FAIL The door was declined'),
  );
  expect(standIn.questions).toEqual([]);
});

test.skipIf(process.platform === 'win32').each([
  ['SIGKILL', { code: null }],
  ['SIGINT', ending(0, 'FUNNEL_OK null')],
] as const)('after a %s half-way, the next reading asks only for the rest', async (signal, end) => {
  const extractions = () => standIn.questions.filter((question) => !isTriage(question));
  standIn.script.fault = ({ path, body }) => {
    if (path !== '/api/chat' || !body.format || extractions().length < 2) return undefined;
    child?.kill(signal);
    return { connection: 'hangs' };
  };
  expect(await read('ollama')).toMatchObject(end);
  const answered = standIn.questions.map(({ user }) => user);

  standIn.reset();
  expect(await read('ollama', { KELMO_FUNNEL_SERIES: 'SALT ROAD!' })).toEqual(ALL_READ);
  expect(standIn.questions.filter((question) => isTriage(question) || answered.includes(question.user))).toEqual([]);
});

test('the tools beside it work on the series that a reading has left', async () => {
  expect(await read('ollama', { KELMO_FUNNEL_FILE: 'mistyped.md' })).toEqual(ending(1, 'FUNNEL_FAIL ENOENT'));
  expect(await start('ollama', { KELMO_SEED_CANDIDATES: '1' })).toEqual(ending(1, 'SEED_CANDIDATES_SKIP'));
  await read('ollama');
  expect(await start('ollama', { KELMO_SEED_CANDIDATES: '1' })).toEqual(ending(0, 'SEED_CANDIDATES_OK 7'));
  expect(await start('ollama', { KELMO_CONSOLIDATE: '1' })).toEqual(ending(0, 'CONSOLIDATE_OK {"eligible":10,'));
  const series = join(home, 'data', 'series', 'salt-road', 'taleweft.db');
  expect(await start('ollama', { KELMO_PRIOR_DUMP: series })).toEqual(ending(0, 'PRIOR entries=0 omitted=0'));
});
