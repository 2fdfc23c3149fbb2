import { expect, test } from 'vitest';
import { item, revealed } from '../../../../src/main/runs/ingestion/kit/items';
import { underEarlierTitles } from '../../../../src/main/services/ingestion/earlierFindings/earlierTitles';
import { readPassage } from '../../../../src/main/services/ingestion/earlierFindings/passageSentences';

const BEFORE =
  'The train stopped at eight in the forest of Kholby. Sir Francis was furious, and so was Passepartout. Nobody knew how to go on.';

const scene = (title: string, ...quotes: string[]) =>
  item(
    'scene',
    title,
    {},
    quotes.map((quote) => revealed('synopsis', quote)),
  );
const HALT = scene('The halt', 'The train stopped', 'Sir Francis was furious');
const END_OF_LINE = 'The end of the line';

test.each([
  ['that a model quotes otherwise', BEFORE, ['in the forest of Kholby', 'so was Passepartout'], [], 'The halt'],
  [
    'where a sentence is reworded',
    BEFORE.replace('stopped at eight', 'came to a stop at eight'),
    ['The train came to a stop', 'so was Passepartout', 'Nobody knew'],
    [],
    'The halt',
  ],
  [
    'but not a new one in the same place',
    `${BEFORE} A stranger got in, and sat down. He laughed at them.`,
    ['in the forest of Kholby', 'A stranger got in', 'He laughed'],
    [],
    END_OF_LINE,
  ],
  [
    'nor another one that begins alike',
    'The train stopped at eight in the forest of pines. Then everybody slept until the morning came.',
    ['The train stopped', 'in the forest of pines'],
    [],
    END_OF_LINE,
  ],
  ['nor one beside it', BEFORE, ['in the forest of Kholby', 'so was Passepartout'], [HALT], END_OF_LINE],
])('a scene keeps its title %s', (_, text, quotes, otherItems, title) => {
  const passage = { ...readPassage(text), items: [scene(END_OF_LINE, ...quotes), ...otherItems] };
  const [told] = underEarlierTitles(passage, [{ ...readPassage(BEFORE), items: [HALT] }]);
  expect(told?.title).toBe(title);
});
