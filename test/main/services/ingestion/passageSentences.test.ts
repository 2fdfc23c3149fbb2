import { expect, test } from 'vitest';
import { readPassage } from '../../../../src/main/services/ingestion/earlierFindings/passageSentences';

test('a sentence that is quoted for her doesn’t end behind “Mrs.” or an initial', () => {
  const { sentences } = readPassage(
    'She was so put out by Mrs. Lane and M. J. Hart that she left! So was I. He stayed.',
  );
  expect(sentences.map(({ text }) => text)).toEqual([
    'She was so put out by Mrs. Lane and M. J. Hart that she left',
    'So was I',
    'He stayed',
  ]);
});
