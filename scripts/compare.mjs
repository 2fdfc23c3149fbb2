// npm run compare                        has the last commit and your changes read the same made novels, and tells what differs
// npm run compare -- <commit> [<lives>]  begins at an older commit, and leads so many lives (100), with 100 texts for each
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { Writable } from 'node:stream';
import { installPackages, root, run } from './setup.mjs';

const [commit = 'HEAD', lives = '100'] = process.argv.slice(2);
const succeeds = (...args) => spawnSync('git', args, { cwd: root }).status === 0;

function refuse(why) {
  console.error(why);
  process.exit(1);
}

if (!succeeds('rev-parse', '--verify', '--quiet', `${commit}^{commit}`)) refuse(`There is no commit "${commit}".`);
if (succeeds('diff', '--quiet', commit, '--', 'src')) refuse(`Nothing in src has changed since ${commit}.`);
if (!/^[1-9]\d*$/.test(lives)) refuse(`"${lives}" is no number of lives.`);
installPackages();

// Inside the project, where it finds the packages. Git and the linters leave such a folder alone.
const older = mkdtempSync(join(root, 'out.compare-'));
process.on('exit', () => rmSync(older, { recursive: true, force: true }));
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => process.exit(1));
// With an index of its own, Git takes no notice of the copy.
const env = { ...process.env, GIT_INDEX_FILE: join(older, '.index') };
run('git', ['--work-tree=.', 'checkout', commit, '--', '.'], 'Copying the older version', { cwd: older, env });

const { startVitest } = await import('vitest/node');
const options = {
  root: join(root, 'scripts/compare'),
  config: false,
  watch: false,
  // They end with this process, however that ends.
  pool: 'threads',
  testTimeout: 0,
  silent: true,
  env: { OLDER: older, LIVES: lives },
};
// Failures go to stderr. The first thread that ends would close this one for the others.
const unread = Object.assign(new Writable({ write: (_chunk, _encoding, done) => done() }), { end() {} });
await startVitest('test', [], options, { cacheDir: join(older, '.cache') }, { stdout: unread });
if (!process.exitCode)
  for (const what of ['texts', 'lives']) console.log(readFileSync(join(older, `.${what}`), 'utf8'));
