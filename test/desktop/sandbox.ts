import { spawnSync } from 'node:child_process';
import type { TestContext } from 'vitest';
import { inspectWindow } from '../../desktop';
import { GUEST } from '../../desktop/guestAccount';
import { isAdministrator } from '../../desktop/startBrowser';

function grantsUserNamespaces(): boolean {
  const account = isAdministrator() ? { uid: GUEST, gid: GUEST } : {};
  return spawnSync('unshare', ['--map-root-user', 'true'], { ...account, cwd: '/' }).status === 0;
}

/**
 * False only where the system refuses the browser a sandbox, as many containers do. Whatever else keeps the browser
 * from starting is left for the test to find.
 */
async function hasSandbox(): Promise<boolean> {
  if (process.platform !== 'linux' || grantsUserNamespaces()) return true;
  // The browser may have a helper of its own for it, or a permission that others lack.
  const unloaded = { page: import.meta.url, browser: process.env.KELMO_BROWSER, answer: () => null };
  return inspectWindow(unloaded, (window) => window.run<boolean>('true')).catch(
    (failure) => !/sandbox|zygote/i.test(String(failure)),
  );
}

export async function skipWithoutSandbox({ skip, task }: TestContext): Promise<void> {
  if (await hasSandbox()) return;
  const reason = 'It needs the browser’s sandbox, and this machine grants no user namespaces.';
  // Past the console, which Vitest silences for every test that doesn't fail.
  process.stderr.write(`"${task.name}" is skipped. ${reason}\n`);
  skip(reason);
}
