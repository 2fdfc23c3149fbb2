import { expect, test } from 'vitest';
import { quotedRuns } from '../../../src/shared/disclosure/anchoring/locate';
import { windowsToWalk } from '../../../src/shared/disclosure/anchoring/windows';

test.each([
  ['"eleven char" and " eleven char "', []],
  ['‘twelve chars” then "the longer of the two", "twelve chars"', ['the longer of the two', 'twelve chars']],
  ['“the board in the purser’s cabin”', ['the board in the purser']],
])('the quoted runs of %s', (sentence, runs) => {
  expect(quotedRuns(sentence)).toEqual(runs);
});

const chapters = [
  { charStart: 100, charEnd: 200 },
  { charStart: 200, charEnd: 300 },
];

test.each([
  { walk: 'no chapters', chapters: [], cited: 13000, lookback: 3, windows: '12000-24000 0-12000' },
  { walk: 'no offset', chapters: [], cited: null, lookback: 1, windows: '24000-30000 12000-24000' },
  { walk: 'cited in the front matter', chapters, cited: 5, lookback: 3, windows: '200-300 100-200' },
  { walk: 'no lookback', chapters, cited: 200, lookback: 0, windows: '200-300' },
  { walk: 'a lookback below 0', chapters, cited: 200, lookback: -2, windows: '' },
  { walk: 'no span', chapters: [{ charStart: null, charEnd: null }], cited: 5, lookback: 3, windows: '0-30000' },
])('the windows to walk: $walk', ({ chapters, cited, lookback, windows }) => {
  const walked = windowsToWalk({ length: 30000, chapters }, cited, lookback);
  expect(walked.map(({ charStart, charEnd }) => `${charStart}-${charEnd}`).join(' ')).toBe(windows);
});
