import { expect, test } from 'vitest';
import { createMultiSearch } from '../../../src/shared/common/multiSearch';

function hitsIn(text: string, needles: string[]): string[] {
  const hits: string[] = [];
  createMultiSearch(needles)(text, (index, end) => hits.push(`${needles[index]} ${end}`));
  return hits;
}

test.each([
  {
    what: 'needles in one another',
    text: 'ushers',
    needles: ['he', 'she', 'hers', 'his'],
    hits: ['she 4', 'he 4', 'hers 6'],
  },
  { what: 'occurrences that overlap', text: 'anana', needles: ['ana', ''], hits: ['ana 3', 'ana 5'] },
  // The codes of "!" and "a" are 64 apart.
  { what: 'no letters that only share a column', text: '!nn ann', needles: ['ann', '!n'], hits: ['!n 2', 'ann 7'] },
])('finds $what', ({ text, needles, hits }) => {
  expect(hitsIn(text, needles)).toEqual(hits);
});
