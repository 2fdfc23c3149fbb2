import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';
import { until } from '../window/kit';

const home = mkdtempSync(join(tmpdir(), 'keychain-'));
let bus: ChildProcess | undefined;

afterAll(() => {
  bus?.kill(); // and the keychain goes with it
  rmSync(home, { recursive: true, force: true, maxRetries: 5 });
});

/**
 * Gives this process, and what it starts, a desktop session of its own, so that nobody's real keychain is touched. A new
 * keychain would have its user choose a password, and has no screen to ask on.
 */
export async function startKeychain({ isNew = false } = {}): Promise<void> {
  const { DISPLAY: _, WAYLAND_DISPLAY: __, ...withoutScreen } = process.env;
  const session = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], { env: withoutScreen });
  bus = session;
  process.env.DBUS_SESSION_BUS_ADDRESS = await new Promise<string>((resolve, reject) => {
    session.on('error', reject);
    session.stdout.once('data', (line) => resolve(String(line).trim()));
  });
  execFileSync('gnome-keyring-daemon', [isNew ? '--start' : '--unlock', '--components=secrets'], {
    input: isNew ? undefined : 'a password',
    env: { ...process.env, HOME: home, XDG_DATA_HOME: home, XDG_RUNTIME_DIR: home },
  });
  // It answers a moment after it has started.
  const toBus = ['--session', '--print-reply', '--dest=org.freedesktop.DBus', '/org/freedesktop/DBus'];
  await until(() =>
    execFileSync('dbus-send', [
      ...toBus,
      'org.freedesktop.DBus.NameHasOwner',
      'string:org.freedesktop.secrets',
    ]).includes('true'),
  );
}

const isInstalled = (program: string): boolean => !spawnSync(program, ['--version']).error;

export const hasKeychain = (): boolean =>
  process.platform === 'linux' && ['dbus-daemon', 'gnome-keyring-daemon'].every(isInstalled);
export const NEEDS_KEYCHAIN = 'It needs Linux with dbus and gnome-keyring installed.';
