import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { HEADLESS_RUNS } from '../src/main/dispatch';

const program = join(import.meta.dirname, '../out/main/index.js');

/** Each self-check runs in a process, an environment and folders of its own. */
function runAlone(variable: string): Promise<{ code: number | null; output: string }> {
  const home = mkdtempSync(join(tmpdir(), 'self-check-'));
  const folders = { HOME: home, TMPDIR: join(home, 'tmp'), XDG_CONFIG_HOME: join(home, 'config') };
  mkdirSync(folders.TMPDIR);
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [program], {
      cwd: join(import.meta.dirname, '..'),
      env: { PATH: process.env.PATH, LANG: 'en_US.UTF-8', ...folders, [variable]: '1' },
    });
    let output = '';
    child.stdout.on('data', (text) => {
      output += text;
    });
    child.stderr.on('data', (text) => {
      output += text;
    });
    child.on('close', (code) => {
      rmSync(home, { recursive: true, force: true, maxRetries: 5 });
      resolve({ code, output });
    });
  });
}

describe.concurrent('self-checks', () => {
  test('no variable is listed twice', () => {
    const variables = HEADLESS_RUNS.map((run) => run.variable);
    expect(new Set(variables).size).toBe(variables.length);
  });
  for (const { variable, selfCheck } of HEADLESS_RUNS) {
    if (!selfCheck) continue;
    test(variable, { timeout: 300_000 }, async () => {
      const { code, output } = await runAlone(variable);
      expect(
        code,
        output
          .split('\n')
          .filter((line) => !line.startsWith('  ✓'))
          .slice(-40)
          .join('\n'),
      ).toBe(0);
    });
  }
});
