import { expect, test } from 'vitest';
import { mergeItems } from '../../../../src/main/services/ingestion/reading/itemMerge';
import { buildExtraction } from '../../../../src/main/services/lanes/extraction/answer';

test('findings that came without a title are not taken for one thing', () => {
  const found = [
    ['character', { name: 'Mara' }],
    ['character', { name: 'Tobin' }],
    ['character', { name: 'mara', occupation: 'ferryman' }],
    ['setup_payoff', { setup: 'The bell is cracked.' }],
    ['setup_payoff', { setup: 'The oar is missing.' }],
  ].map(([candidate_type, payload]) => ({ candidate_type, payload }));
  const { items } = buildExtraction('chunk', { items: found, confidence: 'high' }, false);
  const { merged } = mergeItems(items.map((item) => ({ ...item, chunkId: 'chunk' })));
  expect(merged.map(({ title, payload }) => [title, payload])).toEqual([
    ['Mara', { name: 'Mara', occupation: 'ferryman' }],
    ['Tobin', { name: 'Tobin' }],
    ['', { setup: 'The bell is cracked.' }],
    ['', { setup: 'The oar is missing.' }],
  ]);
});
