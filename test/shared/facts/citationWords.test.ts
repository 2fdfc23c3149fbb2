import { expect, test } from 'vitest';
import { missSentence } from '../../../src/shared/facts/citationWords';
import { strongRangesWithin } from '../../../src/shared/facts/strongRanges';
import type { MissDescription } from '../../../src/shared/types/facts/citation';

const [CHANGED, DROPPED, ADDED] = [
  { book: 'helm', quote: 'wheel' },
  { book: 'said', quote: null },
  { book: null, quote: 'old' },
];

test.each<[Partial<MissDescription> & Pick<MissDescription, 'kind'>, string]>([
  [{ kind: 'one-word', differences: [CHANGED] }, 'One word differs: the book says “helm”, the quote “wheel”.'],
  [
    { kind: 'two-words', differences: [DROPPED, ADDED] },
    'Two words differ: the quote leaves out “said”; the quote adds “old”.',
  ],
  [{ kind: 'speech-tag', differences: [DROPPED, CHANGED, DROPPED] }, 'The book’s words, with “said said” left out.'],
  [
    { kind: 'elided', fragments: { found: 3, absent: 1, repeated: 0 } },
    '3 of 4 pieces joined by “…” are in this passage; 1 is not.',
  ],
  [
    { kind: 'elided', fragments: { found: 0, absent: 2, repeated: 1 } },
    '0 of 3 pieces joined by “…” are in this passage; 2 are not; 1 appears more than once.',
  ],
  [{ kind: 'elided' }, ''],
  [{ kind: 'ambiguous' }, ''],
])('what differs: %j', (miss, sentence) => {
  expect(missSentence({ differences: [], ...miss })).toBe(sentence);
});

test.each([
  ['overlapping', '2-5 4-8', '2-5'],
  ['out of order', '6-9 2-4', '6-9'],
  ['touching', '2-4 4-6', '2-4 4-6'],
  ['across an edge, or empty', '1-3 4-4 5-6 8-11', '5-6'],
])('bold ranges of a passage: %s', (_, given, kept) => {
  const rangesOf = (text: string) =>
    text.split(' ').map((range) => ({ start: Number(range.split('-')[0]), end: Number(range.split('-')[1]) }));
  expect(strongRangesWithin({ start: 2, end: 10 }, rangesOf(given))).toEqual(rangesOf(kept));
});
