import { expect, test } from 'vitest';
import { classifyDateClue, pickEventDate, scanClues } from '../../../src/shared/timeline/clockClues';

test.each([
  ['🌊 On The 21ST of\ndecember', [{ charStart: 5, charEnd: 25, value: { month: 12, day: 21, year: null } }]],
  ['Log.\n_2nd October, 10 a.m._', [{ text: '2nd October' }]],
  ['It was 2nd October.\n2nd october.\n2 May came, the 32nd of May, the 3rd of Maybe', []],
  [
    'a hundred miles an hour, a ten-knot wind',
    [{ value: { magnitude: 100, unit: 'mph' } }, { value: { magnitude: 10, unit: 'knots' } }],
  ],
  [
    '1,000 hours and seventeen days',
    [{ value: { magnitude: 1000, unit: 'hours' } }, { value: { magnitude: 17, unit: 'days' } }],
  ],
  ['In 1872, days passed. They often days, hours waited', []],
])('the clues of %j', (text, clues) => {
  expect(scanClues(text)).toMatchObject(clues);
});

test('a table of figures is scanned at once', () => {
  expect(scanClues('1,'.repeat(200_000))).toEqual([]);
});

test.each([
  ['He would have sailed on #', 'counterfactual', 'would have sailed'],
  ['Will he arrive on #?', 'scheduled', 'will he arrive'],
  ['It was the appointed day, #', 'deadline', 'appointed day'],
  ['It was #, 1805', 'historical', 'year 1805'],
  ['It was #, 1872', 'ownNow', 'it was'],
  ['#, the day of the theft', 'lookBack', 'the day of'],
  ['Not since #', 'lookBack', 'since'],
  ['The boat was to\nsail on #', 'scheduled', 'was to sail'],
  ['Round it in eighty days; on #', 'deadline', 'in eighty days'],
  ['They reached Suez on #', 'ownNow', 'reached suez on'],
  ['He had left. Nearby, on #', 'narrated', ''],
])('"%s" is %s', (sentence, cls, why) => {
  const text = sentence.replace('#', 'the 3rd of May');
  const dates = scanClues(text).filter((clue) => clue.kind === 'date');
  expect(dates.map((clue) => classifyDateClue(text, clue, 1872))).toEqual([{ cls, why }]);
});

test('a date framed as now goes before one told in passing', () => {
  const text = 'It rained on the 1st of June. On the morning of the 4th of June they rode.';
  expect(pickEventDate(scanClues(text), text, null)).toMatchObject({ month: 6, day: 4 });
});
