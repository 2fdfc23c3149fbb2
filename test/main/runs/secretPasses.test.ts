import { execFile } from 'node:child_process';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createDatabase, readSeriesFile } from '../../../src/main/db/database';
import { countDisclosures } from '../../../src/main/db/queries/disclosure/factDisclosures';
import { updateSecretProfile } from '../../../src/main/db/queries/records/secretProfiles';
import { LAMP, MIRROR, plantProse } from '../../../src/main/runs/disclosure/disclosureSmoke/anchoring/fixture';
import { createStandIn, type Listener, listenOnLoopback } from '../../../src/main/runs/kit/standIn';

/** The built program, pointed at the secrets of a series file. */

const PROGRAM = join(import.meta.dirname, '../../../out/main/index.js');
const MODEL = { KELMO_ANCHOR_PROSE_MODEL: 'qwen2.5:7b' };

const standIn = createStandIn({
  answer: ({ user }) => ({ json: { found: user.includes(LAMP), quote: LAMP } }),
});
let [home, series, server] = ['', '', null as Listener | null];

beforeEach(async () => {
  standIn.reset();
  home = mkdtempSync(join(tmpdir(), 'secrets-'));
  series = join(home, 'series.db');
  await createDatabase(series, () => {
    plantProse();
    updateSecretProfile('Secret N', { knownBy: ['Nelly'] });
  });
  server = await listenOnLoopback(standIn);
});
afterEach(async () => {
  await server?.stop();
  rmSync(home, { recursive: true, force: true, maxRetries: 5 });
});

function start(variables: Record<string, string>): Promise<{ code: number | null; output: string }> {
  const { PATH, SystemRoot } = process.env;
  const env = { PATH, SystemRoot, HOME: home, USERPROFILE: home, OLLAMA_HOST: server?.host, ...variables };
  return new Promise((done) => {
    const child = execFile(process.execPath, [PROGRAM, `--user-data-dir=${join(home, 'data')}`], { env }, (_, output) =>
      done({ code: child.exitCode, output }),
    );
  });
}

const ending = (code: number, line: string | RegExp) => ({ code, output: expect.stringMatching(line) });
const rowsIn = (dbPath: string): number => readSeriesFile(dbPath, countDisclosures);

test.each([
  { variable: 'KELMO_CONVERT_MEMBERSHIP', rows: 1 },
  { variable: 'KELMO_ANCHOR_PROSE', rows: 3 },
])('$variable writes only when told to, and keeps a backup of before each write', async ({ variable, rows }) => {
  const [bytes, backups] = [readFileSync(series), join(home, 'data', 'backups')];
  expect(await start({ [variable]: series, ...MODEL })).toEqual(ending(0, `rows would be: ${rows}\n`));
  expect([readFileSync(series).equals(bytes), existsSync(backups)]).toEqual([true, false]);

  const write = () => start({ [variable]: series, [`${variable}_WRITE`]: '1', ...MODEL });
  expect([await write(), await write()]).toEqual(Array(2).fill(ending(0, /_OK \(committed\)/)));
  const kept = readdirSync(backups)
    .sort()
    .map((folder) => rowsIn(join(backups, folder, 'series.db')));
  expect([...kept, rowsIn(series)]).toEqual([0, rows, rows]);
});

test('made-up words fail the pass, and what was refused is kept in its files', async () => {
  standIn.reset({ answer: () => ({ json: { found: true, quote: MIRROR } }) });
  const names = ['REFUSALS', 'COUNTERFACTUALS', 'PROGRESS', 'RUN_RECORD'];
  const files = Object.fromEntries(names.map((name) => [`KELMO_ANCHOR_${name}`, join(home, name)]));
  expect(await start({ KELMO_ANCHOR_PROSE: series, KELMO_ANCHOR_COUNTERFACTUAL: '1', ...MODEL, ...files })).toEqual(
    ending(2, '100.0%   ceiling 10%  🔴 OVER'),
  );
  expect(names.map((name) => JSON.parse(readFileSync(join(home, name), 'utf8')))).toMatchObject([
    { klass: 'invented', returned: MIRROR },
    { outcome: 'fabricated' },
    { complete: true, asked: 1, requested: { temperature: null } },
    { wrote: false, report: { anchored: 2, seam: { model: 'qwen2.5:7b' } } },
  ]);
});

test('a run that could read nothing does not end well', async () => {
  const [anchor, empty] = [{ KELMO_ANCHOR_PROSE: series, ...MODEL }, join(home, 'empty.db')];
  writeFileSync(empty, '');
  standIn.reset({ fault: () => ({ connection: 'dropped' }) });
  const cases: [Record<string, string>, number, string][] = [
    [anchor, 3, 'requests that FAILED        : 2'],
    [{ ...anchor, KELMO_ANCHOR_PROSE_MODEL: 'qwen2.5' }, 1, 'is a FLOATING tag'],
    [{ ...anchor, KELMO_ANCHOR_PROSE_TEMPERATURE: 'warm' }, 1, 'not a usable sampling temperature'],
    [{ KELMO_CONVERT_MEMBERSHIP: join(home, 'missing.db') }, 1, 'no database at'],
    [{ KELMO_CONVERT_MEMBERSHIP: empty }, 1, 'is not the database of a series'],
    [{ KELMO_ANCHOR_LADDER: series }, 1, 'no model could be priced'],
  ];
  for (const [variables, code, line] of cases) expect(await start(variables)).toEqual(ending(code, line));
});

test('the ladder lists what can hold the ask by what it needs, and asks no model', async () => {
  const GB = 1024 ** 3;
  const localModels = {
    'fits:1': { bytes: 7 * GB },
    'tight:1': { bytes: 11 * GB },
    'spills:1': { bytes: 14 * GB },
    'narrow:1': { context: 512 },
    'embeds:1': { capabilities: ['embedding'] },
    'floats:latest': {},
  };
  standIn.reset({ localModels });
  const KELMO_ANCHOR_LADDER_MODELS = [...Object.keys(localModels), 'absent:1'].join(', ');
  const run = await start({ KELMO_ANCHOR_LADDER: series, KELMO_ANCHOR_LADDER_MODELS });
  expect(run).toEqual(ending(0, /chapter #2 "Two".*ANCHOR_LADDER_OK 6 priced, 1 not pulled/s));
  expect(Array.from(run.output.matchAll(/• (\S+).*\((.*)\)/g), (found) => found.slice(1))).toEqual([
    ['fits:1', 'fits'],
    ['tight:1', 'tight'],
    ['spills:1', '~2.56 GB on the CPU'],
  ]);
  expect(standIn.questions).toEqual([]);
});
