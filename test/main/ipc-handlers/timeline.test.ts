/*
 * Checks the timeline requests: events derived from scenes, events that the author makes herself,
 * their undo, and drops of a character on a place. Each test gets a new story with two scenes,
 * Dawn and Dusk, already derived into events. Many tests derive again halfway, because a
 * derivation rewrites events from the scenes, and what the author has ruled must outlive that. An
 * undo is given snapshots read before and after the act, so a test has to read the event at the
 * right moment. Renames and merges between act and undo are what makes those snapshots hard to
 * apply.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { getCharacterProfile } from '../../../src/main/db/queries/records/characters/characterProfiles';
import { upsertPropProfile } from '../../../src/main/db/queries/records/propProfiles';
import {
  getScenePresenceRow,
  setScenePresence,
  upsertSceneProfile,
} from '../../../src/main/db/queries/timeline/sceneProfiles';
import { writeWholeEvent } from '../../../src/main/db/queries/timeline/storyEvents';
import { at, plantFrame, plantPlace, plantScene, who } from '../../../src/main/runs/map/movementFixtures';
import type { PlaceDropCommit } from '../../../src/shared/types/map/placeDrop';
import { askFirstSeries as ask, openHandlerContext } from './handlerContext';

/**
 * The ids that a derivation gives the two scenes: a fixed prefix and the name in lower case. In
 * the derived order Dawn has the index 10 and Dusk 20.
 */
const [DAWN, DUSK] = ['derived:sceneprofile:dawn', 'derived:sceneprofile:dusk'];
const UNPLACED = { chapterId: null, documentId: null, charStart: null, charEnd: null };

let context: Awaited<ReturnType<typeof openHandlerContext>>;
beforeEach(async () => {
  context = await openHandlerContext();
  await ask('series:create', { name: 'The Salt Road' });
  for (const name of ['Ann', 'Bo']) await ask('writing:createCharacter', { name });
  plantPlace('Port', [2, 2]);
  upsertSceneProfile({ name: 'Dawn', setting: 'the quay', participants: ['Ann', 'Bo'] }, UNPLACED);
  // Cy is in the scene but has no character profile, unlike Ann and Bo. Later tests rely on that
  // to see a profile being made, or not.
  upsertSceneProfile({ name: 'Dusk', participants: ['Cy'] }, UNPLACED);
  // Has to come after the scenes, which are what it makes events of.
  await ask('timeline:derive');
});
afterEach(() => context.close());

const read = (id: string) => ask('timeline:getEvent', id);
/**
 * Sorted as text, so that a test doesn't depend on the order of the cast; names in lower case come
 * last.
 */
const castOf = async (id: string) =>
  (await read(id))?.participants.map(({ entityRef, role }) => `${entityRef} ${role}`).sort();
const actsOn = async (id: string) =>
  (await ask('timeline:eventHistory', id)).map(({ who, method, snapshot }) => `${who} ${method} ${snapshot.by}`);

test('a scene means a character by another name that nobody else has, and so does a ruling on who is in it', async () => {
  await ask('writing:updateCharacter', 'Ann', { aliases: ['Annie', 'The captain'] });
  await ask('writing:updateCharacter', 'Bo', { aliases: ['The captain'] });
  // Annie can mean only Ann. Ann and Bo both go by The captain, so that name settles on neither
  // and stays in the cast as it is written.
  upsertSceneProfile({ name: 'Dusk', participants: ['Annie', 'Bo', 'The captain'] }, UNPLACED);
  await ask('timeline:derive');
  // The ruling says Ann while the scene says Annie; both have to meet in the same character, also
  // after the next derivation.
  await ask('timeline:markNamedOnly', DUSK, 'Ann');
  const ruled = ['Ann mentioned', 'Bo present', 'The captain present'];
  expect(await castOf(DUSK)).toEqual(ruled);
  await ask('timeline:derive');
  expect(await castOf(DUSK)).toEqual(ruled);
  const [mark] = await ask('timeline:listNamedOnly');
  // Passes on the name that the list gives, so that taking a ruling back works with whatever
  // spelling it is kept under.
  await ask('timeline:markPresent', DUSK, mark?.entityRef ?? '');
  expect(getScenePresenceRow('Dusk')?.mentioned).toEqual([]);

  const typed = await ask('writing:resolveCharacterRef', 'annie');
  expect(typed).toMatchObject({ matchClass: 'normalized', autoSelectable: 'Ann' });
});

test("the author's event is made, edited and undone step by step, each one entry of its History", async () => {
  // The title loses its spaces, and the index 15 puts the event between Dawn and Dusk.
  const { id } = await ask('timeline:createEvent', {
    title: ' Aside ',
    seqIndex: 15,
    duration: '1 hour',
    scene: 'Dawn',
    participants: [who('Ann')],
  });
  const made = await read(id);
  // Null empties a field, where a field left out is kept. The participants are replaced as a
  // whole, so Ann is gone.
  await ask('timeline:updateEvent', id, { duration: null, scene: null, participants: [who('Bo'), at('Port')] });
  const edited = await read(id);
  expect(edited).toMatchObject({ title: 'Aside', duration: null, occurredKind: 'manual' });
  await ask('timeline:derive');
  expect((await ask('timeline:assemble')).events.map((event) => event.id)).toEqual([DAWN, id, DUSK]);

  const { linksRemoved } = await ask('timeline:deleteEvent', id);
  // The undos run from the newest act to the oldest, and each finds the event in the state that
  // its act had left.
  await ask('timeline:undoEdit', { verb: 'delete', eventId: id, before: edited, after: null, linksRemoved });
  await ask('timeline:undoEdit', { verb: 'edit', eventId: id, before: made, after: edited });
  expect(await read(id)).toMatchObject({ duration: '1 hour', occurredRef: 'Dawn', participants: [who('Ann')] });
  await ask('timeline:undoEdit', { verb: 'create', eventId: id, before: null, after: made });
  expect(await read(id)).toBeNull();
  // Creating, changing and deleting are all recorded as edits, followed by the three undos. The
  // History can still be read when the event itself is gone.
  expect(await actsOn(id)).toEqual(
    ['edited', 'edited', 'edited', 'undo', 'undo', 'undo'].map((act) => `author timeline ${act}`),
  );
});

test('an undo brings back also those whom the bible has lost since', async () => {
  const { id } = await ask('timeline:createEvent', { title: 'Aside', seqIndex: 15, participants: [who('Ann')] });
  const made = await read(id);
  // From here on no profile stands behind the name in the snapshot. The undo has to restore the
  // participant all the same.
  await ask('writing:deleteCharacter', 'Ann');
  await ask('timeline:updateEvent', id, { participants: [] });
  await ask('timeline:undoEdit', { verb: 'edit', eventId: id, before: made, after: await read(id) });
  await ask('timeline:deleteEvent', id);
  await ask('timeline:undoEdit', { verb: 'delete', eventId: id, before: made, after: null });
  expect((await read(id))?.participants).toEqual([who('Ann')]);
});

test('a deleted event comes back with the names that everybody has now', async () => {
  const remove = async (eventId: string) => {
    const before = await read(eventId);
    await ask('timeline:deleteEvent', eventId);
    return { verb: 'delete', eventId, before, after: null } as const;
  };
  const { id } = await ask('timeline:createEvent', { title: 'Aside', seqIndex: 15, participants: [who('Ann')] });
  const { renamed } = await ask('writing:renameCharacter', 'Ann', 'Anna');
  const underNewName = await remove(id);
  // The snapshot says Anna, a name that nobody has any more after this. The undo must follow the
  // character and not the letters.
  await ask('identity:rollbackRun', renamed);
  await ask('timeline:undoEdit', underNewName);
  expect((await read(id))?.participants).toEqual([who('Ann')]);

  await ask('timeline:updateEvent', id, { participants: [who('Ann'), who('Bo')] });
  const ofBoth = await remove(id);
  const { merged } = await ask('writing:mergeSubject', 'character', 'Ann', 'Bo');
  // The snapshot lists Ann and Bo, who are one by now, so Bo must come back once and not twice.
  // Rolling back the merge then has to part them again, although the event was restored in
  // between.
  await ask('timeline:undoEdit', ofBoth);
  expect((await read(id))?.participants).toEqual([who('Bo')]);
  await ask('identity:rollbackRun', merged);
  expect(await castOf(id)).toEqual(['Ann present', 'Bo present']);

  const before = await read(id);
  await ask('timeline:updateEvent', id, { participants: [who('Bo')] });
  const after = await read(id);
  const renamings = [
    await ask('writing:renameCharacter', 'Ann', 'Anna'),
    await ask('writing:renameCharacter', 'Bo', 'Bob'),
  ];
  // Both snapshots hold the old names while the event holds Bob. The undo has to see that Bob is
  // the Bo of the snapshots, and bring Ann back as Anna.
  await ask('timeline:undoEdit', { verb: 'edit', eventId: id, before, after });
  expect(await castOf(id)).toEqual(['Anna present', 'Bob present']);
  for (const { renamed: run } of renamings) await ask('identity:rollbackRun', run);
  expect(await castOf(id)).toEqual(['Ann present', 'Bo present']);
});

test('an undone edit brings back whom it took out, also when somebody in the scene has taken that name since', async () => {
  for (const name of ['Ivo', 'Oda']) await ask('writing:createCharacter', { name });
  const who = (entityRef: string) => ({ entityKind: 'character', entityRef, role: 'present' }) as const;
  const { id: eventId } = await ask('timeline:createEvent', { title: 'Ball', seqIndex: 5, participants: [who('Ivo')] });
  const before = await read(eventId);
  await ask('timeline:updateEvent', eventId, { participants: [who('Oda')] });
  const after = await read(eventId);
  // Ivo is kept but takes the name of the one absorbed, so Oda now means Ivo. An undo that merely
  // compared names would mistake the Oda of the snapshot for this one.
  const { absorbed } = await ask('writing:absorbSubject', 'character', { keep: 'Ivo', absorb: 'Oda', name: 'Oda' });
  await ask('timeline:undoEdit', { verb: 'edit', eventId, before, after });
  await ask('identity:rollbackRun', absorbed);
  expect((await read(eventId))?.participants).toEqual([who('Ivo')]);
});

test("a deleted event comes back to its place among the author's others in the scene", async () => {
  // The events share one index and one scene, so the index cannot tell their order. That is why a
  // delete answers with a rank, which the undo hands back.
  const make = (title: string) => ask('timeline:createEvent', { title, seqIndex: 10, scene: 'Dawn' });
  const [first] = [await make('First'), await make('Second')];
  const titles = async () => (await ask('timeline:assemble')).events.map(({ title }) => title);
  const [before, order] = [await read(first.id), await titles()];
  const { rank } = await ask('timeline:deleteEvent', first.id);
  await ask('timeline:undoEdit', { verb: 'delete', eventId: first.id, before, after: null, rank });
  expect(await titles()).toEqual(order);
});

test('an undo leaves the date to whoever had set it', async () => {
  const CLOCKS = { timeAnchor: '1931-11-09', anchorKind: 'absolute_date', anchorSetBy: 'clock' } as const;
  // Written directly, to have dates whose setter is known: the clock for the scene, and nobody for
  // the author's event.
  writeWholeEvent({ id: DAWN, seqIndex: 10, title: 'Dawn', ...CLOCKS });
  const aside = { id: 'authored:aside', seqIndex: 10, title: 'Aside', occurredKind: 'manual' };
  writeWholeEvent({ ...aside, ...CLOCKS, anchorSetBy: null });
  for (const [eventId, change] of [
    [DAWN, { title: 'Daybreak' }],
    [DAWN, { timeAnchor: '1931-11-10' }],
    ['authored:aside', null],
  ] as const) {
    const before = await read(eventId);
    await (change ? ask('timeline:updateEvent', eventId, change) : ask('timeline:deleteEvent', eventId));
    // The arguments are read before the request is sent, so `after` is the state that the change
    // left, or null once the event is deleted.
    await ask('timeline:undoEdit', { verb: change ? 'edit' : 'delete', eventId, before, after: await read(eventId) });
    expect(await read(eventId)).toEqual(before);
  }
});

test('a delete that took links along, or a scene of the manuscript, is not undone', async () => {
  const { id } = await ask('timeline:createVariant', DAWN, { variantLabel: 'B' });
  expect(await actsOn(id)).toEqual(['author timeline eventVariant']);
  expect((await ask('variants:rollUp')).scenes).toMatchObject([
    { title: 'Dawn', members: [{ label: 'B' }, { ref: DAWN }] },
  ]);
  for (const [eventId, refusal] of [
    [id, 'also removed 1 link(s)'],
    [DAWN, 'came from the manuscript'],
  ] as const) {
    const before = await read(eventId);
    const { linksRemoved } = await ask('timeline:deleteEvent', eventId);
    await expect(
      ask('timeline:undoEdit', { verb: 'delete', eventId, before, after: null, linksRemoved }),
    ).rejects.toThrow(refusal);
  }
});

test('a scene is unlinked also from a reality that it reaches only through another, which stays with it', async () => {
  const { id: middle } = await ask('timeline:createVariant', DAWN);
  const { id: last } = await ask('timeline:createVariant', middle);
  // The chain runs from Dawn over the middle to the last, with no direct link between the two that
  // are named. The cut falls between Dawn and the middle, so the last keeps its neighbour and Dawn
  // is left alone.
  await ask('timeline:unlinkVariant', last, DAWN);
  expect(await ask('timeline:listVariants', last)).toEqual([middle]);
  expect(await ask('timeline:listVariants', DAWN)).toEqual([]);
});

test('the variants of a scene stay together when the one between them is deleted', async () => {
  const { id: middle } = await ask('timeline:createVariant', DAWN);
  const { id: last } = await ask('timeline:createVariant', middle);
  // Both links of the middle event go with it, and its two neighbours have to be joined to each
  // other.
  expect(await ask('timeline:deleteEvent', middle)).toMatchObject({ linksRemoved: 2 });
  expect(await ask('timeline:listVariants', last)).toEqual([DAWN]);
});

test('a prop and who is only named outlive a derivation; a stamped character does not', async () => {
  upsertPropProfile({ name: 'Key' });
  expect(await ask('timeline:stampPresence', DUSK, 'item', 'Key')).toEqual({ id: DUSK, volatile: false });
  // `volatile` announces that the next derivation will drop the stamp, which is what happens to
  // Ann below, while the key stays.
  expect(await ask('timeline:stampPresence', DUSK, 'character', 'Ann')).toEqual({ id: DUSK, volatile: true });
  await expect(ask('timeline:stampPresence', DUSK, 'item', 'Key')).rejects.toThrow('"item:Key" listed more than once');
  // Ann was stamped on the event, but the scene itself doesn't list her, and a ruling is about
  // those whom the scene lists.
  await expect(ask('timeline:markNamedOnly', DUSK, 'Ann')).rejects.toThrow('"Dusk" does not list Ann.');
  for (const name of ['Ann', 'Bo']) await ask('timeline:markNamedOnly', DAWN, name);
  await ask('timeline:markPresent', DAWN, 'Ann');
  // Once the author has ruled on a scene, a reading by the model may not replace her ruling, not
  // even with an empty list.
  expect(() => setScenePresence('Dawn', [], 'key', 'model')).toThrow('The author has said');
  expect(getScenePresenceRow('Dawn')?.mentioned).toEqual(['Bo']);

  await ask('timeline:derive');
  expect(await castOf(DAWN)).toEqual(['Ann present', 'Bo mentioned', 'the quay present']);
  expect(await ask('timeline:listNamedOnly')).toEqual([{ eventId: DAWN, sceneName: 'Dawn', entityRef: 'Bo' }]);
  expect(await castOf(DUSK)).toEqual(['Cy present', 'Key present']);
  await ask('timeline:unstampPresence', DUSK, 'item', 'Key');
  expect(await castOf(DUSK)).toEqual(['Cy present']);
});

test('whoever is carried shows on the events that do not list them', async () => {
  plantFrame('Coach', 'vessel');
  await ask('map:assertMembership', {
    subjectKind: 'character',
    subjectRef: 'Ann',
    frameId: 'Coach',
    relation: 'drives',
  });
  // Bo is aboard without a relation of his own, and Ann drives. Where Ann is, Bo is taken along.
  await ask('map:assertMembership', { subjectKind: 'character', subjectRef: 'Bo', frameId: 'Coach' });
  plantScene(1, [who('Ann'), at('Port')]);
  const { tracks } = await ask('timeline:assemble');
  // The first event doesn't list Bo, so he has no role there and the vessel is named as the
  // reason. Dawn lists him, and his own role counts.
  expect(tracks.find(({ entityRef }) => entityRef === 'Bo')?.appearances.slice(0, 2)).toEqual([
    { eventId: 's1', seqIndex: 1, role: null, carriedBy: { frameId: 'Coach', frameName: 'Coach' } },
    { eventId: DAWN, seqIndex: 10, role: 'present' },
  ]);
});

/**
 * Drops Cy on Port for Dusk, a scene without a setting. The tests spread this and change just the
 * fields that matter to them.
 */
const DROP: PlaceDropCommit = {
  eventId: DUSK,
  seqIndex: 20,
  entityKind: 'character',
  entityRef: 'Cy',
  settingRef: '',
  reason: 'no-location',
  placeCandidates: ['Port'],
  placeName: 'Port',
  arm: 'add-to-source',
  title: '',
};

test('a drop adds the place to the scene, or teaches what its words mean', async () => {
  const armsOf = async (drop: PlaceDropCommit) =>
    (await ask('map:previewDrop', drop)).arms.map(({ id, durable }) => `${id} ${durable}`);
  expect(await armsOf(DROP)).toEqual(['create-scene true', 'add-to-source false']);
  // With two candidates, the drop offers nothing to do until it is clear which place is meant.
  expect(await ask('map:previewDrop', { ...DROP, placeCandidates: ['Port', 'Inn'] })).toMatchObject({
    ambiguous: true,
    arms: [],
  });
  // Cy had no profile until now, so the commit makes one and says so in its outcome.
  expect(await ask('map:commitDrop', DROP)).toMatchObject({
    ok: true,
    durable: false,
    outcome: expect.stringMatching(/text\. Added “Cy” to your bible\.$/),
  });
  expect((await actsOn(DUSK)).at(-1)).toBe('author map drop');

  // Dawn does name a setting, but no place has that name. The drop can therefore teach that the
  // quay means Port, which is not offered where the setting is empty.
  const words: PlaceDropCommit = {
    ...DROP,
    eventId: DAWN,
    entityRef: 'Ann',
    settingRef: 'the quay',
    reason: 'no-place-row',
    arm: 'link-ref',
  };
  expect(await armsOf(words)).toEqual(['link-ref true', 'create-scene true']);
  await ask('map:commitDrop', words);
  // What was taught holds for the whole scene: Bo was not dropped, but is placed along with Ann.
  expect((await ask('movement:assemble')).unplaced).toEqual([]);
});

test('a drop that is refused, or fails, makes no record', async () => {
  const refusals: [Partial<PlaceDropCommit>, string][] = [
    [{ placeName: 'Inn' }, 'is not one of the places'],
    [{ placeName: 'Inn', placeCandidates: ['Inn'] }, 'No place named “Inn”'],
    [{ entityKind: 'item' }, '“Cy” is a prop'],
    [{ eventId: 'gone' }, 'no longer there'],
    [{ arm: 'link-ref' }, 'not something this drop can do'],
    [{ arm: 'create-scene' }, 'made in the event editor'],
  ];
  for (const [change, reason] of refusals)
    expect((await ask('map:commitDrop', { ...DROP, ...change })).reason).toContain(reason);
  // Port is in the scene already, so the same drop now fails while it is being carried out. The
  // profile for Cy must not remain from that attempt.
  await ask('timeline:stampPresence', DUSK, 'location', 'Port');
  await expect(ask('map:commitDrop', DROP)).rejects.toThrow('listed more than once');
  expect(getCharacterProfile('Cy')).toBeNull();
  // Ann has a profile, the blank name counts for nothing, and Cy with a space before it is the
  // same Cy. That Cy is made here also shows that the failed drop had left no profile.
  expect(await ask('timeline:mintCharacters', ['Ann', ' ', 'Cy', ' Cy', 'Di'])).toEqual(['Cy', 'Di']);
});
