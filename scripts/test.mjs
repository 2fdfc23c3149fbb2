// npm test            proves everything
// npm test -- <word>  runs only the test files and the self-checks that have the word in their names
import { join } from 'node:path';
import {
  buildWhenStale,
  installBrowser,
  installKeychain,
  installPackages,
  npm,
  npmOptions,
  root,
  run,
} from './setup.mjs';

const bin = (...path) => join(root, 'node_modules', ...path);
const words = process.argv.slice(2);

/** The self-checks stand in one test file, which chooses among them by the words and fails on one that finds nothing. */
function runTests() {
  const selfChecks = words.length > 0 ? ['test/main/runs/selfChecks.test.ts'] : [];
  const env = { ...process.env, TEST_WORDS: JSON.stringify(words) };
  run(process.execPath, [bin('vitest/vitest.mjs'), 'run', ...selfChecks, ...words], 'The tests', { env });
}

installPackages();
installBrowser();
installKeychain();
if (words.length === 0) run(npm, ['run', '--silent', 'lint'], 'Checking types and lint', npmOptions);
buildWhenStale();
runTests();
