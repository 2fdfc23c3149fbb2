import { expect, test } from 'vitest';
import { inQuotes } from '../../../src/shared/common/inQuotes';

test.each([
  ['She took the helm.', '“She took the helm.”'],
  ['“Alone,” he said.', '“Alone,” he said.'],
  ['He said “no”', 'He said “no”'],
  ['« Non »', '« Non »'],
])('%s is shown as %s', (text, shown) => {
  expect(inQuotes(text)).toBe(shown);
});
