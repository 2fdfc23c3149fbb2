/*
 * Checks which other values withAlsoTold notes on a card, given the findings for the same
 * character. A finding built with a replaced text counts as news, and one without it as old; each
 * row of the table pairs a card and its findings with the expected note, or undefined for none.
 */
import { expect, test } from 'vitest';
import { item, revealed } from '../../../../src/main/runs/ingestion/kit/items';
import { withAlsoTold } from '../../../../src/main/services/ingestion/findings/alsoTold';

/** What a sentence tells, and what stood there before if it is new. */
const tells = (field: string, value: string, quote: string, replaced?: string) =>
  item('character', 'Wren', { [field]: value }, [
    { ...revealed(field, quote), ...(replaced !== undefined && { replaced }) },
  ]);
const LOOKS = 'distinctiveFeatures';
const hair = tells(LOOKS, 'red hair', 'Her hair was red.');
/**
 * The empty text still counts as given, because tells only leaves out undefined: the sentence is
 * new and replaced nothing.
 */
const scar = tells(LOOKS, 'a scar on the chin', 'A scar ran across her chin.', '');
const arm = tells(LOOKS, 'one arm', 'She had lost an arm.', '');
const dead = tells('currentStatus', 'dead', 'They buried her.');
const captain = tells('occupation', 'captain', 'The captain went home.');

test.each([
  ['another new sentence', scar, [scar, arm], ['one arm']],
  ['what would be on the card without the news', scar, [hair, scar], ['red hair']],
  [
    'nothing that stays off the card as ever',
    hair,
    [hair, tells(LOOKS, 'green eyes', 'Her eyes were green.')],
    undefined,
  ],
  [
    'nothing twice, though two passages word it otherwise',
    scar,
    [scar, tells(LOOKS, 'scarred', 'A scar ran', '')],
    undefined,
  ],
  [
    'a new trade, though an old sentence has the last word',
    captain,
    [tells('occupation', 'smuggler', 'She was a smuggler.', 'She was a keeper.'), captain],
    ['smuggler'],
  ],
  [
    'and nothing of where somebody stood before the end',
    dead,
    [tells('currentStatus', 'ill', 'She fell ill.', ''), dead],
    undefined,
  ],
])('a card notes %s', (_, card, found, alsoTold) => {
  // Each card here has a single field, so its first entry is the one that carries the note.
  const [entry] = withAlsoTold(card, found);
  expect(entry?.alsoTold).toEqual(alsoTold);
});
