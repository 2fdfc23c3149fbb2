import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { ALLOCATOR, buildWhenStale, installBrowser, installPackages, root } from './setup.mjs';

installPackages();
installBrowser();
await buildWhenStale();
const program = spawn(process.execPath, [join(root, 'out/main/index.js'), ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: { ...ALLOCATOR, ...process.env },
});
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => program.kill(signal));
program.on('exit', (code) => process.exit(code ?? 1));
