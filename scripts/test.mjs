// npm test            proves everything
// npm test -- <word>  runs only the tests whose file or name holds the word
import { join } from 'node:path';
import { buildWhenStale, installBrowser, installKeychain, installPackages, root, run } from './setup.mjs';

const bin = (...path) => join(root, 'node_modules', ...path);
const words = process.argv.slice(2);

installPackages();
installBrowser();
installKeychain();
if (words.length === 0) {
  run(process.execPath, [bin('typescript/bin/tsc'), '--noEmit'], 'Checking the types');
  run(process.execPath, [bin('@biomejs/biome/bin/biome'), 'check', '.'], 'Checking format and lint');
}
buildWhenStale();
run(process.execPath, [bin('vitest/vitest.mjs'), 'run', ...words], 'The tests');
