// npm run bench            measures everything on a long series
// npm run bench -- <word>  runs only the measurements whose file holds the word
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { buildWhenStale, installBrowser, installPackages, root } from './setup.mjs';

installPackages();
installBrowser();
buildWhenStale();
const { runnerImport } = await import('vite');
const words = process.argv.slice(2);
for (const file of readdirSync(join(root, 'bench'))) {
  if (!words.every((word) => file.includes(word))) continue;
  const { module } = await runnerImport(join(root, 'bench', file), { root, configFile: false });
  await module.measure?.();
}
