import { chmodSync, mkdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { closeUserDataFolder } from '../../desktop';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';

test.skipIf(process.platform === 'win32')('other users are kept out of the own folder, not of a chosen one', () =>
  withTemporaryFolder((home) => {
    onTestFinished(() => void vi.unstubAllEnvs());
    for (const variable of ['XDG_CONFIG_HOME', 'HOME']) vi.stubEnv(variable, home);
    const folder = join(home, process.platform === 'darwin' ? 'Library/Application Support' : '', 'tales');
    mkdirSync(folder, { recursive: true });
    chmodSync(folder, 0o755);
    const rights = () => (statSync(folder).mode & 0o777).toString(8);

    process.argv.push(`--user-data-dir=${folder}`);
    closeUserDataFolder('tales');
    process.argv.pop();
    expect(rights()).toBe('755');
    closeUserDataFolder('tales');
    expect(rights()).toBe('700');
  }),
);
