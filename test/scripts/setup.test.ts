import { spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';

const LOADS = 'module.exports = class { close() {} }';
const FOREIGN = "throw Object.assign(new Error('NODE_MODULE_VERSION 1'), { code: 'ERR_DLOPEN_FAILED' })";

test.skipIf(process.platform === 'win32').each([
  { packages: 'of this Node.js stay', before: LOADS, after: LOADS, installs: false, status: 0 },
  { packages: 'of another Node.js are installed again', before: FOREIGN, after: LOADS, installs: true, status: 0 },
  { packages: 'that still do not load stop the start', before: FOREIGN, after: FOREIGN, installs: true, status: 1 },
])('packages $packages', ({ before, after, installs, status }) =>
  withTemporaryFolder((folder) => {
    cpSync(join(import.meta.dirname, '../../scripts'), join(folder, 'scripts'), { recursive: true });
    const binding = join(folder, 'node_modules', 'better-sqlite3.js');
    mkdirSync(join(folder, 'node_modules'));
    writeFileSync(binding, before);
    writeFileSync(join(folder, 'npm'), `#!/bin/sh\necho "${after}" > '${binding}'\n`, { mode: 0o755 });
    const install = "import('./scripts/setup.mjs').then((setup) => setup.installPackages())";
    const ended = spawnSync(process.execPath, ['--eval', install], { cwd: folder, env: { PATH: folder } });
    expect([ended.stdout.includes('Installing'), ended.status]).toEqual([installs, status]);
  }),
);
