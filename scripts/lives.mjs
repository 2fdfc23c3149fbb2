// npm run lives -- storyPlace          leaves out each condition of that file in turn, and names the life that goes wrong without it
// npm run lives -- storyPlace rulings  asks other tests of the main process than the lives of an author
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { installPackages, root } from './setup.mjs';

const [word = '', tests = 'ingestion/lives'] = process.argv.slice(2);
const files = readdirSync(join(root, 'src/main'), { recursive: true })
  .map((name) => join(root, 'src/main', name))
  .filter((path) => path.endsWith(`${word}.ts`));
if (!word || files.length !== 1) {
  console.error(files.length > 1 ? `Which one?\n${files.join('\n')}` : 'Name a file of the main process.');
  process.exit(1);
}
installPackages();
console.error('This takes a minute or two.');

const { startVitest } = await import('vitest/node');
const { withTrials } = await import('./lives/trials.mjs');
const [file] = files;
const { code, trials } = withTrials(readFileSync(file, 'utf8'));
const heldBy = new Map();
const passed = new Set();
const reporter = {
  onTestCaseResult(test) {
    const { held = [], lived = [], isBroken } = test.meta();
    if (isBroken) console.error(`"${test.name}" fails anyway.`);
    for (const id of held) heldBy.set(id, test.name);
    for (const id of lived) passed.add(id);
  },
};
const options = {
  root,
  config: false,
  watch: false,
  silent: true,
  reporters: [reporter],
  include: ['test/main/**/*.test.ts'],
  // Lives at random would be led anew for each condition.
  exclude: ['test/main/runs/**', '**/atRandom.test.ts'],
  isolate: false,
  setupFiles: ['test/main/sharedProcess.ts'],
  runner: 'scripts/lives/runner.ts',
  testTimeout: 0,
};
const plugin = {
  name: 'trials',
  enforce: 'pre',
  transform: (_, id) => (id.split('?')[0] === file ? { code, map: null } : undefined),
};
await startVitest('test', [tests], options, { plugins: [plugin] });

for (const [id, { line, what }] of trials.entries()) {
  const why = passed.has(id) ? 'no life minds' : 'never makes a difference here';
  console.log(`${String(line).padStart(4)}  ${what}\n      ${heldBy.get(id) ?? `— ${why}`}`);
}
console.log(`\n${trials.length} conditions, ${heldBy.size} of them held by ${tests}`);
