import { afterEach, beforeEach, expect, test } from 'vitest';
import { getRawDatabase } from '../../../src/main/db/database';
import { getStoryArcs } from '../../../src/main/services/records/arcGraph';
import {
  getChapterState,
  getSetupPayoffs,
  upsertChapterState,
  upsertSetupPayoff,
} from '../../../src/main/services/records/chapterKnowledge';
import { getDrafts } from '../../../src/main/services/records/draftGraph';
import type { ChannelName } from '../../../src/shared/types/ipc';
import { askFirstSeries as ask, openHandlerContext } from './handlerContext';

let context: Awaited<ReturnType<typeof openHandlerContext>>;
let bookId: string;
let id: string;
beforeEach(async () => {
  context = await openHandlerContext();
  await ask('series:create', { name: 'The Salt Road' });
  ({ bookId, id } = await ask('chapter:createNext', { title: 'Ford' }));
});
afterEach(() => context.close());

test('a blank name and a text that is none are refused, and nothing is written', async () => {
  const arrangementId = (await ask('arrangement:ensureDefault', bookId))[0]?.id ?? '';
  const stored = () =>
    ['books', 'chapters', 'arrangements'].map((table) => getRawDatabase().prepare(`SELECT * FROM ${table}`).all());
  const before = stored();
  const refusals: [says: string, channel: ChannelName, ...args: unknown[]][] = [
    ['needs a title', 'book:create', { number: 2, title: ' ' }],
    ['needs a title', 'book:update', bookId, { title: '' }],
    ['needs a title', 'chapter:createNext', {}],
    ['needs a title', 'chapter:update', id, { title: null }],
    ['needs a title', 'section:create', bookId, ''],
    ['needs a title', 'section:rename', id, '\n'],
    ['needs a name', 'arrangement:create', bookId, ' '],
    ['needs a name', 'arrangement:rename', arrangementId, 7],
    ['must be a text', 'section:setBody', id, 42],
    ['must be a text', 'section:setIntent', id],
    ['must be a text', 'arrangement:setNotes', arrangementId, 42],
    ['must be a text', 'chapter:update', id, { bodyText: 42 }],
    ['must be a whole number', 'chapter:create', { bookId, number: 1e20, title: 'Sea' }],
  ];
  for (const [says, channel, ...args] of refusals) {
    await expect(ask(channel, ...(args as [])), channel).rejects.toThrow(says);
  }
  expect(stored()).toEqual(before);
});

test('an update changes its own row, and never what identifies it', async () => {
  const other = await ask('book:create', { number: 2, title: 'The Sea Road' });
  const changes = { id: 'taken', bookId: other.id, createdAt: 'never', title: 'Ferry' };
  expect(await ask('chapter:update', id, changes)).toMatchObject({ id, bookId, title: 'Ferry' });
  await ask('book:update', bookId, changes);
  expect(await ask('book:list')).toMatchObject([
    { id: bookId, title: 'Ferry', createdAt: expect.stringMatching(/^\d/) },
    other,
  ]);
});

test('the chapters after a deleted one move up', async () => {
  for (const title of ['Sea', 'Home']) await ask('chapter:createNext', { title });
  await ask('chapter:delete', id);
  expect((await ask('chapter:list', bookId)).map(({ number, title }) => `${number} ${title}`)).toEqual([
    '1 Sea',
    '2 Home',
  ]);
});

test('the graph and the History of an arc follow chapters that change places', async () => {
  const { graphClient } = context;
  const sea = await ask('chapter:createNext', { title: 'Sea' });
  await ask('writing:createStoryArc', { name: 'Debt', escalationPoints: [{ description: 'Due', episodeNumber: 1 }] });
  await ask('writing:saveDraft', { filename: 'sea.md', episodeNumber: 2 });
  await upsertSetupPayoff(graphClient, { setup: 'A ring', payoffEpisode: '2' });
  await upsertChapterState(graphClient, {
    episodeNumber: 1,
    characterStates: {},
    openQuestions: ['Who owes?'],
    immediateConsequences: [],
  });

  await ask('section:reorder', bookId, [sea.id, id]);
  expect(await getStoryArcs(graphClient)).toMatchObject([{ escalationPoints: [{ episodeNumber: 2 }] }]);
  expect(await getDrafts(graphClient)).toMatchObject([{ episodeNumber: 1 }]);
  expect(await getSetupPayoffs(graphClient)).toMatchObject([{ payoffEpisode: '1' }]);
  expect(await getChapterState(graphClient, 1)).toBeNull();
  expect(await getChapterState(graphClient, 2)).toMatchObject({ openQuestions: ['Who owes?'] });
  // The ring and the draft.
  expect(await ask('section:countNaming', sea.id)).toBe(2);
  const { entries } = await ask('history:listFor', { kind: 'story_arc', ref: 'Debt' });
  expect(entries.at(-1)).toMatchObject({ changedFields: ['escalationPoints'], who: 'tool' });
});

test('typing that was saved is not offered again as lost, and the rest of it is', async () => {
  const other = await ask('chapter:createNext', { title: 'Sea' });
  const typed = { title: 'Ford', intent: 'She cro', body: 'The water was hi' };
  const bothTyped = async () => [await ask('section:getTyped', id), await ask('section:getTyped', other.id)];
  for (const chapter of [id, other.id]) await ask('section:keepTyped', chapter, typed);
  await ask('section:setBody', id, 'The water was high.');
  expect(await bothTyped()).toEqual([{ ...typed, body: 'The water was high.' }, typed]);
  await ask('section:setIntent', id, 'She crosses.');
  expect(await bothTyped()).toEqual([null, typed]);
});

test('a scene that is added to a chapter is added to what was typed there before a crash, too', async () => {
  const { id } = await ask('chapter:createNext', { title: 'The Ford' });
  const scene = await ask('section:spawnVariant', id, 'by night');
  await ask('section:setBody', scene.id, 'She crossed.');
  await ask('section:keepTyped', id, { title: 'The Ford', intent: '', body: 'The water was high.' });
  expect(await ask('section:append', scene.id)).toMatchObject({ body: 'She crossed.' });
  expect(await ask('section:getTyped', id)).toMatchObject({ body: 'The water was high.\n\nShe crossed.' });
});

test('books stand in the order of their numbers, however an import has stored them', async () => {
  for (const number of [3, 2]) await ask('book:create', { number, title: `Book ${number}` });
  expect((await ask('book:list')).map(({ number }) => number)).toEqual([1, 2, 3]);
});
