import { expect, test } from 'vitest';
import { inOrderOfWeight } from '../../../../../src/main/services/writing/room/orderOfWeight';

const person = (name: string, { aliases = [] as string[], ties = 0 } = {}) => ({
  name,
  aliases,
  relationships: Array.from({ length: ties }, () => ({ other: 'Somebody', type: 'KNOWS' })),
});

const CAST = [
  person('Ann Fairfax', { ties: 2 }),
  person('Jane Eyre', { ties: 1 }),
  person('Mrs. Reed'),
  person('Mrs. Poole'),
  person('The Old Porter'),
  person('Elizabeth Scatcherd', { aliases: ['Patty'] }),
  person('山田 花子'),
  person('Will Ladislaw'),
  ...Array.from({ length: 13 }, (_, at) => person(`Sister Agnes ${at}0`)),
  ...Array.from({ length: 13 }, (_, at) => person(`${at}1 Forsyte`)),
  person('Irene Forsyte'),
];

test.each([
  {
    what: 'who was named last',
    prose: 'Fairfax met Jane Eyre and Poole.',
    first: ['Mrs. Poole', 'Jane Eyre', 'Ann Fairfax'],
  },
  { what: 'an alias', prose: 'It was Patty.', first: ['Elizabeth Scatcherd', 'Ann Fairfax'] },
  {
    what: 'a first name typed small',
    prose: 'Then she left.',
    asked: 'and then jane?',
    first: ['Jane Eyre', 'Ann Fairfax'],
  },
  {
    what: 'not everybody of a title',
    prose: 'Old Mrs. Reed left. The rest stayed, the old too.',
    first: ['Mrs. Reed', 'Ann Fairfax'],
  },
  { what: 'an ordinary word with its others', prose: 'The old porter left.', first: ['The Old Porter', 'Ann Fairfax'] },
  { what: 'a name without capitals', prose: '花子は笑った。', first: ['山田 花子', 'Ann Fairfax'] },
  { what: 'none of many namesakes', prose: 'Sister Agnes prayed.', first: ['Ann Fairfax', 'Jane Eyre'] },
  {
    what: 'one of many by the whole name',
    prose: 'Sister Agnes 70 prayed.',
    first: ['Sister Agnes 70', 'Ann Fairfax'],
  },
  {
    what: 'one of a large family by the whole name',
    prose: 'Then Mrs. Reed left.',
    asked: 'What does Irene Forsyte want?',
    first: ['Irene Forsyte', 'Mrs. Reed'],
  },
  {
    what: 'a name that is a word',
    prose: 'She will come, and Jane too.',
    asked: 'Where was Will I wonder?',
    first: ['Will Ladislaw', 'Jane Eyre'],
  },
])('told first: $what', ({ prose, asked = '', first }) => {
  const ranked = inOrderOfWeight({ characters: CAST, locations: [], arcs: [] }, prose, asked);
  expect(ranked.slice(0, first.length).map(({ name }) => name)).toEqual(first);
});
