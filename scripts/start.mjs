import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildWhenStale, installPackages, root } from './setup.mjs';

installPackages();
buildWhenStale();
const program = spawn(process.execPath, [join(root, 'out/main/index.js'), ...process.argv.slice(2)], {
  stdio: 'inherit',
});
program.on('exit', (code) => process.exit(code ?? 1));
