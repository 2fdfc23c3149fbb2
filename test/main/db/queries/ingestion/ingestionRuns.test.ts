import { expect, test } from 'vitest';
import {
  addRunUsage,
  finishRun,
  getLastMeasuredRun,
  getRun,
  openRun,
} from '../../../../../src/main/db/queries/ingestion/ingestionRuns';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

const usage = { inputTokens: 10, outputTokens: 2, cacheReadTokens: 3, cacheWriteTokens: 4 };

test('the first close stands, and what is billed after it still counts', () => {
  openRun({ id: 'run', kind: 'ingest' });
  addRunUsage('run', usage);
  expect([finishRun('run', 'cancelled', 'stopped'), finishRun('run', 'done')]).toEqual([true, false]);
  addRunUsage('run', usage);
  expect(getRun('run')).toMatchObject({ state: 'cancelled', error: 'stopped', inputTokens: 20, cacheWriteTokens: 8 });
});

test('a price is anchored in a measured run of the same provider, of the same document if there is one', () => {
  const runs = [
    { id: 'unlabelled', provider: '', documentId: 'first' },
    { id: 'first', provider: 'google', documentId: 'first' },
    { id: 'second', provider: 'google', documentId: 'second' },
  ];
  for (const run of runs) {
    addRunUsage(openRun({ ...run, kind: 'ingest' }), usage);
    finishRun(run.id, 'done');
  }
  addRunUsage(openRun({ id: 'under way', kind: 'ingest', provider: 'ollama' }), usage);
  expect(getLastMeasuredRun('second', 'anthropic')?.id).toBe('unlabelled');
  expect(['first', 'second'].map((document) => getLastMeasuredRun(document, 'google')?.id)).toEqual([
    'first',
    'second',
  ]);
  expect(getLastMeasuredRun('first', 'ollama')).toBeNull();
});
