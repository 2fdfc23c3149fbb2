import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { getDatabase, schema } from '../../../../../src/main/db/database';
import * as events from '../../../../../src/main/db/queries/timeline/storyEvents';
import { coResidentOffsets } from '../../../../../src/shared/types/timeline/timeline';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

const mara = { entityKind: 'character', entityRef: 'Mara' } as const;

function writeScene(name: string, chapterId: string | null, mentioned: string): void {
  getDatabase()
    .insert(schema.sceneProfiles)
    .values({ name, chapterId, participants: '["Mara", " Tobin "]', mentioned })
    .run();
}

test('events come in story order, and at one place the derived ones first', () => {
  for (const [id, seqIndex] of [
    ['authored:a', 2],
    ['derived:late', 2],
    ['derived:early', 2],
    ['authored:first', 1.5],
  ] as const) {
    events.upsertEvent({ id, seqIndex });
  }
  expect(events.listEvents().map(({ id }) => id)).toEqual([
    'authored:first',
    'derived:late',
    'derived:early',
    'authored:a',
  ]);
});

test('an event written again is emptied of what is not given, but keeps who set its date', () => {
  const id = 'authored:lamp';
  events.upsertEvent({ id, seqIndex: 1, title: 'The lamp', description: 'It burns.', anchorSetBy: 'author' });
  events.upsertEvent({ id, seqIndex: 1, title: 'The lamp' });
  expect(events.getEvent(id)).toMatchObject({ title: 'The lamp', description: '', anchorSetBy: 'author' });
  events.upsertEvent({ id, seqIndex: 1, anchorSetBy: null });
  expect(events.getEvent(id)).toMatchObject({ title: '', anchorSetBy: null });
});

test('an event has the chapter of its scene, and tells who is only named there', () => {
  getDatabase().insert(schema.books).values({ id: 'b', number: 1, title: 'Book' }).run();
  getDatabase().insert(schema.chapters).values({ id: 'c', bookId: 'b', number: 1, title: 'One' }).run();
  writeScene('The quay', 'c', '["Tobin", "Nobody"]');
  writeScene('The loft', null, 'not a list');
  const occurredIn = (occurredKind: string, occurredRef: string) => ({ seqIndex: 1, occurredKind, occurredRef });
  events.upsertEvent({ id: 'derived:sceneprofile:quay', ...occurredIn('scene', 'The quay') });
  events.upsertEvent({ id: 'authored:placed', ...occurredIn('placement', 'The quay') });
  events.upsertEvent({ id: 'authored:loft', ...occurredIn('scene', 'The loft') });
  events.upsertEvent({ id: 'authored:free', ...occurredIn('manual', 'The quay') });
  const chapters = events.listEventsWithChapter().map(({ id, chapterTitle }) => [id, chapterTitle]);
  expect(Object.fromEntries(chapters)).toEqual({
    'derived:sceneprofile:quay': 'One',
    'authored:placed': 'One',
    'authored:loft': null,
    'authored:free': null,
  });
  expect(events.listNamedOnlyMarks()).toEqual([
    { eventId: 'derived:sceneprofile:quay', sceneName: 'The quay', entityRef: 'Tobin' },
  ]);
});

test('participants that name one person twice are refused, and the old ones stay without an entry', () => {
  events.upsertEvent({ id: 'authored:a', seqIndex: 1 });
  events.setParticipants('authored:a', [{ ...mara, role: 'present' }]);
  expect(() => events.setParticipants('authored:a', [mara, mara])).toThrow('UNIQUE');
  expect(events.getEvent('authored:a')?.participants).toEqual([{ ...mara, role: 'present' }]);
  expect(events.listEventHistory('authored:a').map(({ act }) => act)).toEqual(['created', 'unnamed']);
});

test('deleting an event leaves the others with their participants', () => {
  for (const id of ['authored:ball', 'authored:trial']) {
    events.upsertEvent({ id, seqIndex: 1 });
    events.setParticipants(id, [mara]);
  }
  events.deleteEvent('authored:ball');
  expect(events.listEvents()).toMatchObject([{ id: 'authored:trial', participants: [mara] }]);
});

test('a write is credited to the one whose work it belongs to, whatever else runs meanwhile', async () => {
  const dropping = { who: 'author', method: 'map', act: 'drop' } as const;
  await Promise.all([
    events.withEventActor(dropping, async () => {
      await wait(5);
      events.upsertEvent({ id: 'authored:dropped', seqIndex: 1 });
    }),
    wait(1).then(() => events.upsertEvent({ id: 'derived:other', seqIndex: 2 })),
  ]);
  const writers = ['authored:dropped', 'derived:other'].map((id) => events.listEventHistory(id)[0]);
  expect(writers).toMatchObject([
    { who: 'author', method: 'map', source: 'yours', act: 'created', snapshot: { by: 'drop' } },
    { who: 'tool', method: 'derived', source: 'tool', act: 'created', snapshot: { by: 'unnamed' } },
  ]);
});

test('items at one position fan out around it, in whatever order they come', () => {
  const items = ['z', 'x', 'alone', 'y'].map((id) => ({ id, pos: id === 'alone' ? 5.0001 : 5 }));
  expect(Object.fromEntries(coResidentOffsets(items))).toEqual({ x: -1, y: 0, z: 1, alone: 0 });
});
