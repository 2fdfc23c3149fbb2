import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { HEADLESS_RUNS } from '../../src/main/runs/runTable';

/** What the script prints of its choice, in a process of its own: it is plain JavaScript. */
function ask(...words: string[]): { files: string[]; selfChecks: string[]; unknown: string[]; builds: boolean } {
  const script = `import('./scripts/chosenTests.mjs').then(({ chooseTests, needBuild }) => {
    const chosen = chooseTests(${JSON.stringify(words)});
    console.log(JSON.stringify({ ...chosen, builds: needBuild(chosen.files) }));
  })`;
  const { stdout } = spawnSync(process.execPath, ['--eval', script], { cwd: join(import.meta.dirname, '../..') });
  return JSON.parse(String(stdout));
}

test('without a word every self-check of the table is chosen', () => {
  const all = Object.values(HEADLESS_RUNS).flatMap((runs) => runs.filter(({ isSelfCheck }) => isSelfCheck));
  expect(ask().selfChecks).toEqual(all.map(({ variable }) => variable));
});

test.each([
  { word: 'records/location', selfChecks: ['KELMO_LOC_SMOKE'], builds: true },
  { word: 'readySignal', selfChecks: ['KELMO_READY_SIGNAL_SMOKE'], builds: true },
  { word: 'shared/records/kinship', files: ['test/shared/records/kinship.test.ts'], builds: false },
  { word: 'sections/chapters.test', builds: true },
  { word: 'no such test', files: [], unknown: ['no such test'] },
])('npm test -- "$word"', ({ word, ...chosen }) => {
  expect(ask(word)).toMatchObject(chosen);
});
