import { expect, test } from 'vitest';
import { inferred, item, revealed } from '../../../../src/main/runs/ingestion/kit/items';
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

test('what a quotation tells goes on without a sentence that is cut from its midst', () => {
  const [asked, lower] = [
    'He asked after all three of us, and after Jost last.',
    'I only heard that his voice slid a tone lower then, and blamed the harmonium.',
  ];
  const before = `${asked} I thought nothing of it at the time. ${lower}`;
  const speaks = item('character', 'Falk', { speechPatterns: ['speaks lower of Jost'] }, [
    revealed('speechPatterns', before),
  ]);
  const [rewordedItem] = listItemsOfRewordedSentences({
    oldPassage: { ...readPassage(before), items: [speaks] },
    newPassage: { ...readPassage(`${asked} ${lower}`), items: [], foundItems: [] },
    isNew: () => false,
    isStanding: () => false,
  });
  expect(rewordedItem?.fields[0]?.quote).toBe(`${asked} ${lower}`.replace(/\.$/, ''));
});

const SURGEON = 'Tom was an army surgeon then, and he had cut off more legs than he could count.';
test.each([
  [
    'a value of many words goes on where its sentence is put in others',
    'a nymph, proficient with Vitamancy and adept at Messormancy',
    'She was a nymph, proficient with Vitamancy, adept at Messormancy, Daughter of Death and angry as all the Shades.',
    "Death's daughter was what she was, and a nymph, with Vitamancy and Messormancy both at her command, and no Shade could have matched her anger.",
    1,
  ],
  [
    'also if a single word of it is left',
    'notary with a glass eye',
    'The notary Falk was seventy, and had a rosy face and a glass eye that always looked a little past everybody.',
    'Falk was seventy, a notary with the rosy face of a child, and one eye was of porcelain and always looked a little past you.',
    1,
  ],
  [
    'and not a short one of which a single word is left',
    'army surgeon',
    SURGEON,
    'Tom had deserted from the army by then, and he had stolen more hens than he could count.',
    0,
  ],
  [
    'nor what somebody is afraid of by now',
    'keeper of the old lighthouse',
    'All his life Tom had been the keeper of the old lighthouse on the rock.',
    'All his life Tom had been afraid of the old lighthouse and of the sea.',
    0,
  ],
  ['nor one from which she has only cut a word', 'army surgeon', SURGEON, SURGEON.replace('army ', ''), 0],
])('%s', (_, occupation, before, after, count) => {
  const found = item('character', 'Tom', { occupation }, [revealed('occupation', before)]);
  const rewordedItems = listItemsOfRewordedSentences({
    oldPassage: { ...readPassage(before), items: [found] },
    newPassage: { ...readPassage(after), items: [], foundItems: [] },
    isNew: () => true,
    isStanding: () => false,
  });
  expect(rewordedItems).toHaveLength(count);
});

test.each([
  ['', [], 'where Till worked'],
  [', also if the model has that anew', ['To pay for a boat, Till worked at the smokehouse.'], undefined],
])('what was only concluded goes on with what was quoted%s', (_, quotesAnew, description) => {
  const [before, after] = [
    'Till worked at the smokehouse to pay for a boat.',
    'To pay for a boat, Till worked at the smokehouse.',
  ];
  const smokehouse = item('location', 'Smokehouse', { description: 'where Till worked', locationType: 'secondary' }, [
    revealed('description', before),
    inferred('locationType', 'Little happens there.'),
  ]);
  const items = quotesAnew.map((quote) =>
    item('location', 'Smokehouse', { description: 'his workplace' }, [revealed('description', quote)]),
  );
  const [rewordedItem] = listItemsOfRewordedSentences({
    oldPassage: { ...readPassage(before), items: [smokehouse] },
    newPassage: { ...readPassage(after), items, foundItems: items },
    isNew: () => true,
    isStanding: () => false,
  });
  expect(rewordedItem?.payload).toEqual({ locationType: 'secondary', ...(description && { description }) });
});
