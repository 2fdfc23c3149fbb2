import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { HEADLESS_RUNS } from '../../../src/main/runs/dispatch';

const root = join(import.meta.dirname, '../../..');
const runs = Object.values(HEADLESS_RUNS).flat();

/** Each self-check runs in a process, an environment and folders of its own. */
function runAlone(variable: string): Promise<{ code: number | null; output: string }> {
  const home = mkdtempSync(join(tmpdir(), 'self-check-'));
  const temporary = join(home, 'tmp');
  mkdirSync(temporary);
  const env = {
    PATH: process.env.PATH,
    SystemRoot: process.env.SystemRoot,
    LANG: 'en_US.UTF-8',
    HOME: home,
    USERPROFILE: home,
    XDG_CONFIG_HOME: join(home, '.config'),
    APPDATA: join(home, '.config'),
    TMPDIR: temporary,
    TEMP: temporary,
    [variable]: '1',
  };
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [join(root, 'out/main/index.js')], { cwd: root, env });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', (text) => {
        output += text;
      });
    }
    child.on('close', (code) => {
      rmSync(home, { recursive: true, force: true, maxRetries: 5 });
      resolve({ code, output });
    });
  });
}

/** The assertions that failed; what a run said last when it names none. */
function reasonIn(output: string): string {
  const lines = output.trimEnd().split('\n');
  const failed = lines.filter((line) => line.startsWith('  ✗'));
  return [...failed, ...lines.slice(failed.length > 0 ? -1 : -40)].join('\n');
}

test('no variable starts two runs', () => {
  const variables = runs.map((run) => run.variable);
  expect(variables).toEqual([...new Set(variables)]);
});

describe.concurrent('self-checks', () => {
  for (const { variable } of runs.filter((run) => run.isSelfCheck)) {
    test(variable, { timeout: 300_000 }, async () => {
      const { code, output } = await runAlone(variable);
      expect(code, reasonIn(output)).toBe(0);
    });
  }
});
