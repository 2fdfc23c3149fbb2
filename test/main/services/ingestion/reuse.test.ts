import { expect, test } from 'vitest';
import { renderSystemBlocks } from '../../../../src/main/services/ai/extractionPrompt';
import {
  bankKeyFor,
  bookKey,
  modelsWithin,
  priorKeyFromBlocks,
  readerModelsOf,
} from '../../../../src/main/services/ingestion/reuse';

// Series files hold these keys; the values come from sha256sum.
test('the recipes of the stored keys stay as they are', () => {
  expect(bookKey({ title: 'Salé', logline: '' })).toBe('9f3b01b2618934ae');
  expect(priorKeyFromBlocks(['one', 'two'])).toBe('f1687a1c91e7dabb');
});

test('the prior key changes when the model is shown something else, and only then', () => {
  const keyOf = (logline: string) =>
    priorKeyFromBlocks(renderSystemBlocks({ title: 'Salt', logline }, []).map(({ text }) => text));
  expect(new Set(['a road', 'a road', 'a river'].map(keyOf)).size).toBe(2);
});

test.each([
  ['', ['big'], ''],
  ['key', [' '], 'key'],
  ['key', ['small', ' BIG', 'big'], 'key|big,small'],
])('the bank key of "%s" and %j is "%s"', (priorKey, models, key) => {
  expect(bankKeyFor(priorKey, models)).toBe(key);
});

test('work is within a reader only when all of its models are known and read now', () => {
  const models = readerModelsOf({ triage: ' ', extraction: 'big', escalation: 'big' });
  expect(models).toEqual(['big']);
  expect([[' Big'], ['big', 'small'], []].map((recorded) => modelsWithin(recorded, new Set(models)))).toEqual([
    true,
    false,
    false,
  ]);
});
