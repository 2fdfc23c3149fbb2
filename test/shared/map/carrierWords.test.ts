import { expect, test } from 'vitest';
import { detectCoTravel, looksCollective } from '../../../src/shared/map/movement/carrierSigns';
import { readVesselPhrase, scanManuscriptVessels } from '../../../src/shared/map/movement/vesselPhrases';

test.each([
  ['aboard the Halcyon', null],
  ['the shipyard', null],
  ['the threshold', null],
  ['the steamers', { name: null, typeWord: 'steamer' }],
  ['cabin aboard the Halcyon', { name: 'Halcyon', typeWord: null }],
  ['Deck of the old steamer General Grant', { name: 'General Grant', typeWord: 'steamer' }],
  ['The Halcyon’s upper deck', { name: 'The Halcyon', typeWord: null }],
  ['the sloop “HALCYON,” at anchor', { name: 'Halcyon', typeWord: 'sloop' }],
  ['"Yes," on the deck of the Halcyon', { name: 'Halcyon', typeWord: null }],
  ['the steamer “Надежда”', { name: 'Надежда', typeWord: 'steamer' }],
  ['the ship “大和”', { name: '大和', typeWord: 'ship' }],
  ['cabin aboard the Étoile', { name: 'Étoile', typeWord: null }],
])('the vessel in %s', (phrase, read) => {
  expect(readVesselPhrase(phrase)).toEqual(read);
});

test('prose names a vessel in quotes, near a ship word', () => {
  const apart = ' x'.repeat(70);
  const text = `The steamer\n“HALCYON” left.${apart} The captain of the "Halcyon," then.${apart} The train “Comet” left.`;
  expect([...scanManuscriptVessels(text)]).toEqual([
    ['halcyon', { display: 'Halcyon', count: 2, sample: expect.stringMatching(/^The steamer “HALCYON” left\. x/) }],
  ]);
  const abroad = 'The ship “大和” sailed past the steamer “НАДЕЖДА”.';
  expect([...scanManuscriptVessels(abroad).values()].map(({ display }) => display)).toEqual(['大和', 'Надежда']);
});

test('names that look like a crowd', () => {
  const crowds = ['the police', 'Two-Tone', 'Anna and Ben', 'Ma/Pa', 'the Hallorans (late)', 'kin (Al, Jo)'];
  const single = ['the boss', 'Marcus', 'Paris', "Ben's", 'Sandy', 'Ros'];
  expect([...crowds, ...single].filter(looksCollective)).toEqual(crowds);
});

test('a company is those who arrive together from one place, and is never merged with another', () => {
  const scenes: [placeId: string, cast: string][] = [
    ['inn', 'AB'],
    ['farm', 'D'],
    ['mill', 'ABCD'],
    ['ford', 'ABC'],
  ];
  const presences = scenes.flatMap(([placeId, cast]) =>
    [...cast].map((entityRef) => ({ eventId: placeId, entityRef, placeId })),
  );
  expect(detectCoTravel(presences)).toEqual([
    { members: ['A', 'B'], sharedMoves: 1, togetherEventIds: ['inn', 'mill', 'ford'] },
    { members: ['A', 'B', 'C'], sharedMoves: 1, togetherEventIds: ['mill', 'ford'] },
  ]);
});
