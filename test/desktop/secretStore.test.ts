import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { openSecretStore } from '../../desktop';
import { until } from '../window/kit';

const home = mkdtempSync(join(tmpdir(), 'keychain-'));
let bus: ChildProcess | undefined;

afterAll(() => {
  bus?.kill(); // and the keychain goes with it
  rmSync(home, { recursive: true, force: true, maxRetries: 5 });
});

/** Gives this process a desktop session of its own, so that nobody's real keychain is touched. */
async function startKeychain(): Promise<void> {
  const session = spawn('dbus-daemon', ['--session', '--nofork', '--print-address']);
  bus = session;
  process.env.DBUS_SESSION_BUS_ADDRESS = await new Promise<string>((resolve, reject) => {
    session.on('error', reject);
    session.stdout.once('data', (line) => resolve(String(line).trim()));
  });
  execFileSync('gnome-keyring-daemon', ['--unlock', '--components=secrets'], {
    input: 'a password',
    env: { ...process.env, HOME: home, XDG_DATA_HOME: home, XDG_RUNTIME_DIR: home },
  });
  // It answers a moment after it has started, and a process that has looked in vain never looks again.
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

test('a sealed secret opens after the next start, and only as it was', async ({ skip }) => {
  const hasKeychain = process.platform === 'linux' && ['dbus-daemon', 'gnome-keyring-daemon'].every(isInstalled);
  skip(!hasKeychain, 'It needs Linux with dbus and gnome-keyring installed.');
  await startKeychain();
  const first = await openSecretStore('taleweft-test');
  const sealed = first.seal('sk-Ångström');
  const store = await openSecretStore('taleweft-test');
  expect(store.open(sealed)).toBe('sk-Ångström');
  expect(Buffer.from(sealed).includes('sk-')).toBe(false);
  for (const at of [0, 5, 20, sealed.length - 1]) {
    const spoilt = Uint8Array.from(sealed, (byte, place) => (place === at ? byte ^ 1 : byte));
    expect(store.open(spoilt), `with byte ${at} changed`).toBeNull();
  }
  expect(store.open(sealed.subarray(0, 10))).toBeNull();
});
