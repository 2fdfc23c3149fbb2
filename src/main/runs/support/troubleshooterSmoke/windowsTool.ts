/*
 * Starts the Windows PowerShell tool twice, once against a path that does not exist and once
 * against the built program, and checks its printed lines. startTool runs the script and returns
 * its exit code and output, which both checks then search. Their reports go to a temporary folder
 * that checkWindowsTool creates and removes. On other systems nothing is started.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { HEALTH_STATUS_WORDS } from '../../../../shared/support/healthWords';
import type { Recorder } from '../../kit/selfCheck';
import { pathOf, TOOLS } from './tools';

/**
 * These must equal the app's own row labels to the letter, because the second check looks for them
 * in the tool's output.
 */
const RELAYED_LABELS = [
  'Where your writing is kept',
  'The database',
  'The graph engine',
  'Saving AI keys',
  'AI keys set outside the app',
  'Ollama (a model on this computer)',
  'Graphics card',
];

const NEEDS_ATTENTION = /RESULT: \d+ thing\(s\) need attention/;

function startTool(env: NodeJS.ProcessEnv, ...args: string[]) {
  // -File has to come last, since PowerShell hands everything after the script path to the script
  // itself. That is why the caller's arguments are appended behind these.
  const options = ['-NoProfile', '-ExecutionPolicy', 'Bypass', '-File', pathOf(TOOLS.winPs1)];
  const ended = spawnSync('powershell.exe', [...options, ...args], { env, encoding: 'utf8', timeout: 180_000 });
  // stdout is null when the process could not be started. The empty string lets the caller's check
  // fail with a message instead of throwing.
  const output = ended.stdout ?? '';
  return { code: ended.status, output, lines: output.split(/\r?\n/) };
}

function checkAgainstNothing({ ok }: Recorder, env: NodeJS.ProcessEnv, folder: string): void {
  const report = join(folder, 'report-a.txt');
  // Even the parent folder is missing, so no file can be there by chance.
  const nothing = join(folder, 'no-such', 'Taleweft.exe');
  const { code, output, lines } = startTool(env, '-AppPath', nothing, '-ReportPath', report);
  // A report that was not written reads as empty text, which NEEDS_ATTENTION rejects below. Screen
  // and file are tested with the same pattern.
  const saved = existsSync(report) ? readFileSync(report, 'utf8') : '';
  ok(
    '7a. ★ the Windows tool, pointed at nothing: "Not working · Taleweft · nothing at …", exit 1, report saved with the same RESULT',
    code === 1 &&
      output.includes('Not working · Taleweft · nothing at ') &&
      [output, saved].every((text) => NEEDS_ATTENTION.test(text)),
    `exit ${code}; ${lines.filter((line) => /RESULT|Taleweft ·/.test(line)).join(' / ') || output.slice(0, 200)}`,
  );
}

function checkAgainstBuild({ ok }: Recorder, env: NodeJS.ProcessEnv, folder: string, program: string): void {
  // Asked before the tool starts, because an open Taleweft changes what the tool is expected to
  // print. With no match tasklist prints a notice, so the text is searched for the program name
  // and not tested for being empty.
  const running = spawnSync('tasklist', ['/FI', 'IMAGENAME eq Taleweft.exe', '/NH'], { encoding: 'utf8' }).stdout ?? '';
  // The current executable with the built script as its argument is the same pair that checkProbe
  // starts.
  const args = ['-AppPath', process.execPath, '-AppArgs', program, '-ReportPath', join(folder, 'report-b.txt')];
  const { code, output, lines } = startTool(env, ...args);
  if (/Taleweft\.exe/i.test(running)) {
    ok(
      '7b. the Windows tool, pointed at the dev build while the installed Taleweft is OPEN: it says so and does not start a second copy',
      output.includes('is open right now') && output.includes('not started: it is already open'),
      output.slice(0, 300),
    );
    return;
  }
  // Any of the status words will do, because the state of each part differs from machine to
  // machine. What is fixed is the form: two spaces, a word, the label, with the dots between them.
  const isRelayed = (label: string): boolean =>
    Object.values(HEALTH_STATUS_WORDS).some((word) => lines.some((line) => line.startsWith(`  ${word} · ${label} · `)));
  const missing = RELAYED_LABELS.filter((label) => !isRelayed(label));
  ok(
    `7b. ★ the Windows tool, pointed at the dev build: all ${RELAYED_LABELS.length} Doctor rows come through, in the app's words`,
    output.includes('Taleweft started and checked itself') && missing.length === 0,
    `exit ${code}; missing: ${missing.join(', ') || 'none'}; ${lines.filter((line) => line.includes('· Taleweft ·')).join(' / ')}`,
  );
}

export function checkWindowsTool(recorder: Recorder, env: NodeJS.ProcessEnv, program: string): void {
  if (process.platform !== 'win32') {
    console.log('  · 7. the Windows tool NOT RUN: this is not Windows (counted as nothing, not as a pass)');
    return;
  }
  const folder = mkdtempSync(join(tmpdir(), 'kelmo-troubleshooter-gate-'));
  // Both checks run synchronously, so the folder goes only after they have ended, and it also goes
  // when one of them throws.
  try {
    checkAgainstNothing(recorder, env, folder);
    checkAgainstBuild(recorder, env, folder, program);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
