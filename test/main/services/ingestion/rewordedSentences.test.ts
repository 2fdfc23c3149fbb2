import { expect, test } from 'vitest';
import { item, revealed } from '../../../../src/main/runs/ingestion/kit/items';
import { readPassage } from '../../../../src/main/services/ingestion/earlierFindings/passageSentences';
import { listItemsOfRewordedSentences } from '../../../../src/main/services/ingestion/earlierFindings/rewordedSentences';

test.each([
  ['only a sentence that is gone is sought in other words', false, 1],
  ['and none that the next passage has, since this one ends before it', true, 0],
])('%s', (_, stands, count) => {
  const [before, after] = ['He went to the window in the hall.', 'He looked at the crowd in the street and sighed.'];
  const sighs = item('character', 'Tom', { speechPatterns: ['sighs'] }, [revealed('speechPatterns', after)]);
  const [rewordedItem, ...others] = listItemsOfRewordedSentences({
    oldPassage: { ...readPassage(`${before} ${after}`), items: [sighs] },
    newPassage: { ...readPassage(`${before} He saw the crowd in the street and smiled.`), items: [], foundItems: [] },
    isNew: ({ text }) => text !== before.slice(0, -1),
    isStanding: () => stands,
  });
  expect([others, rewordedItem ? 1 : 0]).toEqual([[], count]);
});
