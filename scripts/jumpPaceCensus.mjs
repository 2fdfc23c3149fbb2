// npm run census:jump-pace   lists every leg of every mover in the author's series, from copies
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { buildWhenStale, installPackages, root } from './setup.mjs';

installPackages();
await buildWhenStale();
const { status } = spawnSync(process.execPath, [join(root, 'out/main/index.js'), ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: { ...process.env, KELMO_JUMP_PACE_CENSUS: '1' },
});
process.exit(status ?? 1);
