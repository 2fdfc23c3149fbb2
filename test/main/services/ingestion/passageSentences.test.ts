import { expect, test } from 'vitest';
import { readPassage } from '../../../../src/main/services/ingestion/earlierFindings/passageSentences';

test('a sentence that is quoted for her doesn’t end behind “Mrs.”', () => {
  const { sentences } = readPassage('She was so put out by Mrs. Lane and Dr. Hart that she left! He stayed.');
  expect(sentences.map(({ text }) => text)).toEqual([
    'She was so put out by Mrs. Lane and Dr. Hart that she left',
    'He stayed',
  ]);
});
