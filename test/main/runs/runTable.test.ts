import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { isHeadlessRunSelected } from '../../../src/main/runs/dispatch';
import { entriesOf, loadEntry } from '../../../src/main/runs/headlessRun';
import { HEADLESS_RUNS } from '../../../src/main/runs/runTable';

const folder = join(import.meta.dirname, '../../../src/main/runs');
const runs = Object.values(HEADLESS_RUNS).flat();

test('no variable starts two runs', () => {
  const variables = runs.map((run) => run.variable);
  expect(variables).toEqual([...new Set(variables)]);
});

test('a harvest is selected only together with its run', () => {
  const selected = ['', 'a run'].map((runId) => {
    vi.stubEnv('KELMO_HARVEST', '1').stubEnv('KELMO_HARVEST_RUN', runId);
    return isHeadlessRunSelected();
  });
  vi.unstubAllEnvs();
  expect(selected).toEqual([false, true]);
});

test('every run has its row, or nothing would ever start it', async () => {
  const started = new Set(await Promise.all(runs.map(loadEntry)));
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((file) => file.endsWith('.ts'));
  const imports = files.flatMap((file) => readFileSync(join(folder, file), 'utf8').match(/^import \{[^}]*\}/gm) ?? []);
  const isStepOfAnother = ({ name }: { name: string }) => imports.some((names) => names.split(/\W+/).includes(name));
  const withoutRow: string[] = [];
  for (const file of files) {
    const entries = entriesOf(await import(join(folder, file)));
    if (entries.some((entry) => !started.has(entry) && !isStepOfAnother(entry))) withoutRow.push(file);
  }
  expect(withoutRow).toEqual([]);
});
