import { expect, test } from 'vitest';
import { item, revealed } from '../../../../src/main/runs/ingestion/kit/items';
import { underEarlierTitle } from '../../../../src/main/services/ingestion/earlierFindings/earlierTitles';

const scene = (title: string, ...quotes: [synopsis: string, mood: string, setting: string]) =>
  item(
    'scene',
    title,
    {},
    ['synopsis', 'mood', 'setting'].map((field, at) => revealed(field, quotes[at] ?? '')),
  );

test.each([
  [
    'another telling of it',
    'The train stopped at eight.',
    'Sir Francis was furious, and so was Passepartout!',
    'The halt',
  ],
  ['a new scene in the same place', 'A stranger got in.', 'Nobody laughed.', 'The end of the line'],
  ['a new scene that shares only a few words', 'A stranger got in.', 'Sir Francis was furious', 'The end of the line'],
])('%s', (_, synopsis, mood, title) => {
  const halt = scene(
    'The halt',
    'The train stopped',
    'Sir Francis was furious, and so was Passepartout.',
    'In the forest of Kholby.',
  );
  const found = scene('The end of the line', synopsis, mood, 'in the forest of Kholby');
  expect(underEarlierTitle(found, [halt]).title).toBe(title);
});
