// npm run bench            measures everything on a long series
// npm run bench -- <word>  runs only the measurements whose file holds the word
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { installPackages, root } from './setup.mjs';

installPackages();
const { runnerImport } = await import('vite');
const words = process.argv.slice(2);
const files = readdirSync(join(root, 'bench')).filter((file) => file.endsWith('.bench.ts'));
for (const file of files.filter((file) => words.every((word) => file.includes(word)))) {
  const { module } = await runnerImport(join(root, 'bench', file));
  await module.measure();
}
