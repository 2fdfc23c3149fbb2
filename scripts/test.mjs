// npm test            proves everything
// npm test -- <word>  runs only the test files and the self-checks that have the word in their names
import { join } from 'node:path';
import { chooseTests, needBuild, SELF_CHECKS } from './chosenTests.mjs';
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
const given = process.argv.slice(2);
/** What follows is Vitest's own, such as `-t "a name"`. */
const firstOption = given.findIndex((word) => word.startsWith('-'));
const words = firstOption < 0 ? given : given.slice(0, firstOption);

const { files, selfChecks, unknown } = chooseTests(words);
if (unknown.length > 0) {
  console.error(`No test file and no self-check has ${unknown.map((word) => `"${word}"`).join(' or ')} in its name.`);
  process.exit(1);
}

/** The self-checks stand in one test file, which runs those that it is told. */
function runTests() {
  // The words themselves: Vitest also takes the number of a line.
  const chosen = words.length > 0 && selfChecks.length > 0 ? [...words, SELF_CHECKS] : words;
  const env = { ...process.env, SELF_CHECKS: JSON.stringify(selfChecks) };
  const options = given.slice(words.length);
  run(process.execPath, [bin('vitest/vitest.mjs'), 'run', ...chosen, ...options], 'The tests', { env });
}

installPackages();
installBrowser();
installKeychain();
if (words.length === 0) run(npm, ['run', '--silent', 'lint'], 'Checking types and lint', npmOptions);
if (needBuild(files)) await buildWhenStale();
runTests();
if (words.length > 0) console.log('Types and lint were not checked. `npm run lint` does that, and so does `npm test`.');
