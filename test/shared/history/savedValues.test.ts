import { expect, test } from 'vitest';
import { compareWithNow, listChanges, orderedFields, shownValue } from '../../../src/shared/history/savedValues';

const text = (words: string) => ({ kind: 'text', text: words });
const list = (...items: string[]) => ({ kind: 'list', items });
const EMPTY = { kind: 'empty' };

test.each<[unknown, object]>([
  [false, text('No')],
  [0, text('0')],
  ['[]', EMPTY],
  [['', null], EMPTY],
  ['[sic] a pilot', text('[sic] a pilot')],
  ['[{"name":"Fencing","level":"expert"},{"name":"Knots","level":""}]', list('Fencing (expert)', 'Knots')],
  [[{ fileName: 'a.png', caption: '', sourceNote: 'a sketch' }], list('A picture with no caption (a sketch)')],
  [
    [{ from: 'Mara', to: 'Bram', type: 'WORKS_FOR', since: '1871', history: ' ' }],
    list('works for → Bram · Since when: 1871'),
  ],
  [[{ from: 'Bram', to: 'Mara', type: 'KNOWS' }], list('knows ← Bram')],
  [[{ with: 'Bram', ruling: 'deferred', reason: 'too soon' }], list('Not now: Bram (too soon)')],
  [{ name: 'Mara', level: '', tags: ['x'] }, text('Mara · ["x"]')],
])('the value %j', (value, shown) => expect(shownValue(value, 'Mara')).toEqual(shown));

test.each([
  ['gender', 'NON_BINARY', 'Non-binary'],
  ['pronouns', 'HE_HIM', 'he/him'],
  ['gender', 'TWO_SPIRIT', 'two spirit'],
  ['role', 'MALE', 'MALE'],
])('the %s %s reads “%s”', (field, value, shown) => expect(shownValue(value, 'Mara', field)).toEqual(text(shown)));

test.each<[string, unknown, unknown, object | null]>([
  ['no list', ['a'], '[sic]', null],
  ['the first save', undefined, '["a"]', { added: ['a'], removed: [], changed: [] }],
  ['an exchange', ['a', 'b'], ['c', 'b'], { added: ['c'], removed: ['a'], changed: [] }],
  [
    'another caption and another level',
    [
      { fileName: 'a.png', caption: 'Young' },
      { name: 'Knots', level: '' },
    ],
    [
      { fileName: 'a.png', caption: 'Old' },
      { name: 'Knots', level: 'fair' },
    ],
    {
      added: [],
      removed: [],
      changed: [
        { before: 'Young', after: 'Old' },
        { before: 'Knots', after: 'Knots (fair)' },
      ],
    },
  ],
])('what changed in a list: %s', (_, before, after, changes) => {
  expect(listChanges(before, after, 'Mara')).toEqual(changes);
});

test('a save is shown and compared without its id, and a list equals its JSON text', () => {
  const saved = { id: '1', name: 'Mara', aliases: '["Em"]', notes: '', age: '30' };
  expect(orderedFields(saved)).toEqual({ filled: ['name', 'aliases', 'age'], empty: ['notes'] });
  const { differ, same } = compareWithNow(saved, { id: '2', rank: 'mate', name: 'Mara', aliases: ['Em'], age: '31' });
  expect([differ.map(({ field }) => field), same]).toEqual([['age', 'rank'], 3]);
});
