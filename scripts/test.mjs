// npm test            proves everything
// npm test -- <word>  runs only the test files and the self-checks that have the word in their names
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildWhenStale, installBrowser, installKeychain, installPackages, root, run } from './setup.mjs';

const bin = (...path) => join(root, 'node_modules', ...path);
const words = process.argv.slice(2);
const test = (...args) => run(process.execPath, [bin('vitest/vitest.mjs'), 'run', ...args], 'The tests');

/** The self-checks stand in one file, so they are found by the variables that start them. */
function chosenSelfChecks() {
  const variables = readFileSync(join(root, 'src/main/runs/dispatch.ts'), 'utf8').match(/(?<=selfCheck\(\s*')\w+/g);
  return variables.filter((variable) => words.some((word) => variable.toLowerCase().includes(word.toLowerCase())));
}

installPackages();
installBrowser();
installKeychain();
if (words.length === 0) {
  run(process.execPath, [bin('typescript/bin/tsc'), '--noEmit'], 'Checking the types');
  run(process.execPath, [bin('@biomejs/biome/bin/biome'), 'check', '.'], 'Checking format and lint');
}
buildWhenStale();
const selfChecks = chosenSelfChecks();
if (selfChecks.length > 0) test('test/selfChecks', '-t', `(${selfChecks.join('|')})$`);
test(...words, ...(selfChecks.length > 0 ? ['--passWithNoTests'] : []));
