import { expect, test } from 'vitest';
import { item, revealed } from '../../../../src/main/runs/ingestion/kit/items';
import { underEarlierTitles } from '../../../../src/main/services/ingestion/earlierFindings/earlierTitles';
import { readPassage } from '../../../../src/main/services/ingestion/earlierFindings/passageSentences';

const scene = (title: string, ...quotes: [synopsis: string, mood: string, setting: string]) =>
  item(
    'scene',
    title,
    {},
    ['synopsis', 'mood', 'setting'].map((field, at) => revealed(field, quotes[at] ?? '')),
  );

const HALT =
  'The train stopped at eight in the forest of Kholby. Sir Francis was furious, and so was Passepartout. They had to walk.';
const STRANGER =
  'A stranger got in at the next stop in the forest of Kholby. Nobody laughed. Sir Francis was furious again.';

test.each([
  [
    'another telling of it',
    'The train stopped at eight',
    'Sir Francis was furious, and so was Passepartout!',
    'The halt',
  ],
  ['a new scene in the same place', 'A stranger got in', 'Nobody laughed.', 'The end of the line'],
  ['a new scene that shares only a few words', 'A stranger got in', 'Sir Francis was furious', 'The end of the line'],
])('%s', (_, synopsis, mood, title) => {
  const halt = scene(
    'The halt',
    'The train stopped',
    'Sir Francis was furious, and so was Passepartout.',
    'in the forest of Kholby',
  );
  const found = scene('The end of the line', synopsis, mood, 'in the forest of Kholby');
  const newPassage = { ...readPassage(`${HALT} ${STRANGER}`), items: [found] };
  const oldPassage = { ...readPassage(HALT), items: [halt] };
  const isNew = ({ words }: { words: string }) => !oldPassage.words.includes(words);
  expect(underEarlierTitles(newPassage, [oldPassage], isNew)).toMatchObject([{ title }]);
});
