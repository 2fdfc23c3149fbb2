import { expect, test } from 'vitest';
import { rankModelChoices } from '../../../src/shared/ai/constants';

test('finished models come before previews, newer before older, and those that write no text are left out', () => {
  const listed = [
    'alpha',
    'alpha-2.0-flash',
    'alpha-2.5-pro',
    'alpha-2.5-flash-preview',
    'alpha-1.5-pro-latest',
    'alpha-2.5-flash-image',
    'Gemma-3-27b',
    'text-embedding-4',
  ];
  expect(rankModelChoices(listed)).toEqual([
    'alpha-2.5-pro',
    'alpha-2.0-flash',
    'alpha',
    'alpha-2.5-flash-preview',
    'alpha-1.5-pro-latest',
  ]);
});
