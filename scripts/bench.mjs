// npm run bench            measures everything on a long series
// npm run bench -- <word>  runs only the measurements whose file holds the word
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { buildWhenStale, installBrowser, installPackages, root } from './setup.mjs';

installPackages();
installBrowser();
buildWhenStale();
const { createServer } = await import('vite');
const words = process.argv.slice(2);
for (const file of readdirSync(join(root, 'bench'))) {
  if (!words.every((word) => file.includes(word))) continue;
  // Open until the measurement has ended: some handlers load their modules only when they are asked.
  const loader = await createServer({
    root,
    configFile: false,
    optimizeDeps: { noDiscovery: true },
    server: { middlewareMode: true, hmr: false, ws: false, watch: null },
  });
  const module = await loader.environments.ssr.runner.import(join(root, 'bench', file));
  await module.measure?.();
  await loader.close();
}
