import { expect, test } from 'vitest';
import { closeDatabase, runInSeriesContext } from '../../../src/main/db/database';
import { listRecordSaves } from '../../../src/main/db/queries/history/recordSaves';
import { listPlaceNames, upsertPlace } from '../../../src/main/db/queries/map/mapPlaces';
import { listPlaceSources } from '../../../src/main/db/queries/map/placeSourceRows';
import type { Reply } from '../../../src/main/runs/kit/standIn';
import { addLocation, placeNamed, standingOf } from '../../../src/main/runs/map/placeFixtures';
import { setIngestProvider } from '../../../src/main/services/ai/apiKey';
import { AI_PROVIDERS } from '../../../src/shared/ai/constants';
import { ask } from './handlerContext';
import { first, NOW, other, readingForEachTest, standIn, window } from './readingContext';

readingForEachTest();

const NORTH_OF_LONDON = { from_ref: 'Harrow', to_ref: 'London', relation_kind: 'direction', bearing: 'north' };
const ANSWER: Reply = { json: { relations: [NORTH_OF_LONDON] } };

/**
 * Makes three places of which only London has a position. The Tower hangs on London through the
 * bible, while Harrow is tied to it only by the model's answer. A full derivation thus stores 2
 * relations, and one without an answer stores 1.
 */
function plantWorld(answer: () => Reply | Promise<Reply> = () => ANSWER): void {
  upsertPlace({ id: 'london', name: 'London', placeKind: 'settlement', lat: 50, lon: 0 });
  addLocation('London', { keyFeatures: ['Tower'] });
  addLocation('Harrow', { description: 'North of London.' });
  standIn.reset({ answer });
}

test.each(AI_PROVIDERS)('%s places the world, after asking where that is billed', async (provider) => {
  setIngestProvider(provider);
  plantWorld();
  const summary = {
    placesUpserted: 3,
    relationsUpserted: 2,
    placesPruned: 0,
    prunedNames: [],
    unresolved: 0,
    lost: { relations: 0, positions: [] },
  };
  expect(await ask(NOW, 'map:derive')).toEqual(summary);
  // London lies at latitude 50, and the bearing north puts Harrow two degrees above it.
  expect(placeNamed('Harrow').lat).toBeCloseTo(52);
  const asked = window.ask.mock.calls.map(([{ detail }]) => detail);
  expect(asked).toEqual(provider === 'ollama' ? [] : [expect.stringMatching(/3 places[\s\S]*are not moved/)]);
});

// Three bad replies for each provider: an error, a good answer that was cut off, and JSON without
// relations. The cut-off one could be parsed, but must not be used either.
test.each(
  AI_PROVIDERS.flatMap((provider) =>
    [{ error: 'Broken.' }, { ...ANSWER, cutOff: true }, { json: {} }].map((reply) => ({ provider, reply })),
  ),
)(
  "$provider answers $reply: the bible's relations serve, and the author is told",
  async ({ provider, reply }) => {
    setIngestProvider(provider);
    plantWorld(() => reply);
    const warning = expect.stringContaining('The model gave no answer');
    // Only the Tower's relation is left, so Harrow stays the one unresolved place.
    expect(await ask(NOW, 'map:derive')).toMatchObject({ relationsUpserted: 1, unresolved: 1, warning });
    expect(standingOf('Tower')).toBe('50,0 derived');
  },
  30_000,
);

test('before a first place stands on the globe, nobody is asked or paid for where the others lie from it', async () => {
  setIngestProvider('anthropic');
  plantWorld();
  await ask(NOW, 'map:derive');
  await ask(NOW, 'map:clearPosition', { id: 'london' });
  // Clears what the first derivation left behind, so the empty lists at the end speak of the
  // second one alone.
  standIn.reset();
  window.ask.mockClear();
  const listed = { placesUpserted: 3, unresolved: 2, lost: { relations: 0 } };
  expect(await ask(NOW, 'map:derive')).toMatchObject(listed);
  expect([standIn.questions, window.ask.mock.calls]).toEqual([[], []]);
});

test('a place that comes up while the question stands open is not sent, and costs no relation', async () => {
  setIngestProvider('anthropic');
  plantWorld();
  await ask(NOW, 'map:derive');
  standIn.reset({ answer: () => ({ json: { relations: [] } }) });
  // The place is added before consent is given, thus after the derivation has begun; 1 is the
  // answer that agrees.
  window.ask.mockImplementationOnce(async () => {
    addLocation('Barnet', { description: 'A village.' });
    return 1;
  });
  const warning = expect.stringContaining('1 new place(s) came up meanwhile');
  expect(await ask(NOW, 'map:derive')).toMatchObject({ lost: { relations: 0 }, warning });
  // One entry means one request, and false means that the newcomer was not in it.
  expect(standIn.questions.map(({ user }) => user.includes('Barnet'))).toEqual([false]);
});

test('nothing is sent or written without a yes, a confirmed placement or a series', async () => {
  setIngestProvider('anthropic');
  plantWorld();
  // 0 is the button that declines.
  window.ask.mockResolvedValueOnce(0);
  expect(await ask(NOW, 'map:derive')).toEqual({ cancelled: true });
  // Takes back the confirmation of the only placement. Solving the unconfirmed ones again then has
  // 0 confirmed places to start from and must fail.
  await ask(NOW, 'map:setCanon', { id: 'london', canon: false });
  await expect(ask(NOW, 'map:derive', 'revise-provisional')).rejects.toThrow('Cannot re-solve');
  expect(window.ask.mock.lastCall?.[0].detail).toContain(
    'Your 1 unconfirmed placement(s) will be re-solved from the 0',
  );
  // Harrow and the Tower would be listed had either attempt written anything.
  expect([standIn.questions, listPlaceNames()]).toEqual([[], ['London']]);
  closeDatabase();
  await expect(ask(NOW, 'map:derive')).rejects.toThrow('before deriving the map');
});

test('the author is told in how many requests a large world is sent', async () => {
  setIngestProvider('anthropic');
  plantWorld();
  // 201 villages and the three planted places make 204. The question is declined, so the number of
  // requests must be known before any is sent.
  for (let place = 1; place <= 201; place += 1) addLocation(`Village ${place}`, { description: 'By the river.' });
  window.ask.mockResolvedValueOnce(0);
  await ask(NOW, 'map:derive');
  expect(window.ask.mock.lastCall?.[0].detail).toContain('Every place goes to the model in 5 requests.');
});

test('a derivation stays with its series when another is opened meanwhile', async () => {
  await runInSeriesContext(other.dbPath, () =>
    upsertPlace({ id: 'derived:place:elsewhere', name: 'Elsewhere', placeKind: 'other' }),
  );
  // The switch happens while the model is being asked, so the derivation has to store its answer
  // when another series is already open.
  plantWorld(async () => {
    await ask(NOW, 'series:switch', other.id);
    return ANSWER;
  });
  await ask(NOW, 'map:derive');
  // Read without a context, the names come from the series now open. Had the derivation followed
  // the switch, its three places would show up here.
  expect(listPlaceNames()).toEqual(['Elsewhere']);
  expect(await runInSeriesContext(first.dbPath, listPlaceNames)).toEqual(['Harrow', 'London', 'Tower']);
});

test('a place made on the map has a History and an account, until it is removed', async () => {
  const { placeId } = await ask(NOW, 'map:createPlaceAtPoint', { name: 'Beacon', lat: 1, lon: 2 });
  const id = placeId ?? '';
  // The account may be written after the handler has answered, hence the polling.
  await expect.poll(listPlaceSources).toMatchObject([{ sentence: 'you placed this (manual)' }]);
  await expect(ask(NOW, 'map:setPosition', { id, lat: Number.NaN, lon: 2 })).rejects.toThrow('must be a number');
  await expect(ask(NOW, 'map:setPosition', { id, lat: 91, lon: 2 })).rejects.toThrow('beyond the pole');
  // Asking for a new place under a name that exists gives back the same id, and the two refused
  // moves have left the position at 1,2.
  expect([await ask(NOW, 'map:newPlaceFor', 'Beacon'), standingOf('Beacon')]).toEqual([id, '1,2 manual?']);
  await ask(NOW, 'map:removeNewPlace', id);
  await expect.poll(listPlaceSources).toEqual([]);
  // The History outlives the place: its creation comes first, then its removal.
  expect(listRecordSaves('location', 'Beacon')).toMatchObject([{ method: 'map' }, { method: 'map', act: 'deleted' }]);
});

test('only what the bible lacks is promoted, and once', async () => {
  plantWorld();
  upsertPlace({ id: 'cairn', name: 'Cairn', placeKind: 'landmark' });
  // The third name is the first with blanks around it. It is neither promoted again nor listed as
  // skipped, and London is skipped because the bible has it already.
  const promotion = await ask(NOW, 'map:promoteToBible', ['Cairn', 'London', ' Cairn ']);
  expect(promotion).toMatchObject({ promoted: ['Cairn'], skipped: [{ name: 'London' }] });
  expect([listRecordSaves('location', 'Cairn').length, await ask(NOW, 'map:mapOnlyPlaces')]).toEqual([1, []]);
});
