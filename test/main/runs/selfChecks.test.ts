import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { HEADLESS_RUNS } from '../../../src/main/runs/runTable';
import { skipWithoutSandbox } from '../../desktop/sandbox';

const root = join(import.meta.dirname, '../../..');
const selfChecks = Object.values(HEADLESS_RUNS).flatMap((runs) => runs.filter((run) => run.isSelfCheck));

/** The limit is for a run that hangs; a busy machine may take its time. */
const TIME_LIMIT_MS = 300_000;

/** Those that `npm test -- <word>` means; all of them when Vitest is started by itself. */
const wanted: string[] | null = JSON.parse(process.env.SELF_CHECKS ?? 'null');
const chosen = selfChecks.filter(({ variable }) => wanted?.includes(variable) ?? true);

/** Each self-check runs in a process, an environment and folders of its own. */
function runAlone(variable: string): Promise<{ code: number | null; output: string }> {
  const home = mkdtempSync(join(tmpdir(), 'self-check-'));
  const temporary = join(home, 'tmp');
  mkdirSync(temporary);
  // This one writes into its user data, and refuses unless that folder is named to it as a throwaway.
  const profile = variable === 'KELMO_FIRST_RUN' ? join(home, 'profile') : undefined;
  const options = profile ? [`--user-data-dir=${profile}`] : [];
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
    KELMO_FIRST_RUN_PROFILE: profile,
    [variable]: '1',
  };
  return new Promise((done) => {
    const child = spawn(process.execPath, [join(root, 'out/main/index.js'), ...options], {
      cwd: root,
      env,
      timeout: TIME_LIMIT_MS,
      killSignal: 'SIGKILL',
    });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', (text) => {
        output += text;
      });
    }
    child.on('close', (code) => {
      if (child.killed) output += `\n  ✗ killed: no end after ${TIME_LIMIT_MS / 1000} s`;
      rmSync(home, { recursive: true, force: true, maxRetries: 5 });
      done({ code, output });
    });
  });
}

/** The assertions that failed; what a run said last when it names none. */
function reasonIn(output: string): string {
  const lines = output.trimEnd().split('\n');
  const failed = lines.filter((line) => line.includes('✗'));
  return [...new Set([...failed, ...lines.slice(failed.length > 0 ? -1 : -40)])].join('\n');
}

for (const { variable } of chosen) {
  test.concurrent(variable, { timeout: TIME_LIMIT_MS + 30_000 }, async (context) => {
    if (variable === 'KELMO_WINDOW_LOCK_SMOKE') await skipWithoutSandbox(context);
    const { code, output } = await runAlone(variable);
    expect({ code, hasCross: output.includes('✗') }, reasonIn(output)).toEqual({ code: 0, hasCross: false });
  });
}
