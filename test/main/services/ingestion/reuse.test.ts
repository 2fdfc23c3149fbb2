import { afterEach, expect, test } from 'vitest';
import { closeDatabase } from '../../../../src/main/db/database';
import { renderSystemBlocks } from '../../../../src/main/services/ai/extractionPrompt';
import { bankKeyFor, bookKey, priorKeyFromBlocks, readerModelsOf } from '../../../../src/main/services/ingestion/reuse';
import { modelsWithin } from '../../../../src/shared/ai/modelNames';
import { BIBLE_FIELDS } from '../../../../src/shared/facts/bibleFields';
import type { BiblePrior } from '../../../../src/shared/types/ingestion/extraction';
import { openEmptySeries } from '../../emptySeries';

afterEach(closeDatabase);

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

test('every author pays for every book again when this value changes: take the wording back, never the new value', () => {
  openEmptySeries();
  const prior: BiblePrior = {
    entries: [
      { candidateType: 'character', title: 'Mara', aliases: ['The Fox'], missingFields: [...BIBLE_FIELDS.character] },
    ],
    entitiesOmitted: 1,
    connections: { tied: [{ from: 'Mara', to: 'Tom', relType: 'SIBLING' }], untied: [], pairsOmitted: 0 },
    lexicon: { held: [{ term: 'saltglass' }], targets: [], termsOmitted: 0 },
  };
  const blocks = renderSystemBlocks({ title: 'Salt', logline: 'A road.' }, [], prior);
  expect(priorKeyFromBlocks(blocks.map(({ text }) => text))).toBe('4f977aaec9a39f11');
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
