import { afterEach, beforeEach, expect, test } from 'vitest';
import { getRawDatabase } from '../../../src/main/db/database';
import {
  countOrphanVesselWaypoints,
  deleteFrame,
  getFrame,
  listFrames,
  upsertFrame,
} from '../../../src/main/db/queries/map/mapFrames';
import { getPlace } from '../../../src/main/db/queries/map/mapPlaces';
import { deleteEvent } from '../../../src/main/db/queries/timeline/storyEvents';
import { at, plantFrame, plantPlace, plantScene, who } from '../../../src/main/runs/map/movementFixtures';
import { storeManuscript } from '../../../src/main/runs/sections/manuscriptFixture';
import { applyAllVesselPositions, vesselCoordsAt } from '../../../src/main/services/map/movement/vesselMovement';
import { askFirstSeries as ask, openHandlerContext } from './handlerContext';

let context: Awaited<ReturnType<typeof openHandlerContext>>;
beforeEach(async () => {
  context = await openHandlerContext();
  await ask('series:create', { name: 'The Salt Road' });
  for (const name of ['Ann', 'Bo']) await ask('writing:createCharacter', { name });
  plantPlace('Inn', [1, 1]);
  plantPlace('Port', [2, 2]);
  plantPlace('Limbo');
  plantScene(1, [who('Ann'), who('Bo'), who('the mules'), at('Inn')]);
  plantScene(2, [who('Ann'), at('Port')]);
  plantScene(3, [who('Ann'), who('Bo'), at('Limbo')]);
});
afterEach(() => context.close());

async function stopsOf(name: string): Promise<string[] | undefined> {
  const { movements } = await ask('movement:assemble');
  return movements
    .find(({ entityRef }) => entityRef === name)
    ?.waypoints.map((stop) => `${stop.placeName} ${stop.lat}`);
}

test('a vessel is promoted from the story, sails, and is left again', async () => {
  plantScene(4, [who('Cy'), at("Halcyon's deck")]);
  plantScene(5, [at('the steamer')]);
  storeManuscript('book', 'They boarded the steamer “HALCYON” at dawn.');
  expect(await ask('map:vesselProposals')).toMatchObject({
    proposals: [{ name: 'Halcyon', sources: ['event-ref', 'manuscript'], eventIds: ['s4'], manuscriptMentions: 1 }],
    unnamed: [{ ref: 'the steamer', eventIds: ['s5'] }],
  });
  upsertFrame({ id: 'frame:vessel:halcyon', name: 'Renamed since', frameKind: 'vessel' });
  const [frameId, placeId] = ['frame:vessel:halcyon-2', 'place:vessel:halcyon'];
  expect(await ask('map:promoteVessels', ['HALCYON', 'Unheard of'])).toMatchObject({
    promoted: [{ ok: true, frameId, placeMinted: true, refsLinked: ["Halcyon's deck"] }],
    sentence: '1 vessel is ready to sail.',
  });
  expect(getFrame('frame:vessel:halcyon')?.name).toBe('Renamed since');

  await ask('map:setVesselWaypoint', { frameId, eventId: 's2', placeId: 'Inn' });
  await ask('map:setVesselWaypoint', { id: 'arrival', frameId, eventId: 's4', placeId: 'Port' });
  const adrift = await ask('map:setVesselWaypoint', { frameId, eventId: 's5', placeId: 'Limbo' });
  expect(adrift.applied).toMatchObject({ lastKnown: { placeName: 'Port' }, membersWritten: 1 });
  expect(await stopsOf('Cy')).toEqual(["Halcyon's deck 2"]);
  const states = await Promise.all([1, 3, 5].map((seqIndex) => ask('map:vesselPositions', seqIndex)));
  expect(states.map(([halcyon]) => halcyon?.state)).toEqual([
    'before-first-waypoint',
    'positioned',
    'no-globe-position',
  ]);

  await ask('map:deleteVesselWaypoint', { id: 'arrival', frameId });
  expect(await stopsOf('Cy')).toEqual(["Halcyon's deck 1"]);
  expect(await ask('map:deleteVesselWaypoint', { id: 'arrival', frameId })).toMatchObject({ ok: false, applied: null });

  await ask('map:assignPlaceToFrame', { placeId, frameId, frameX: 3, frameY: 4 });
  await ask('map:promoteVessels', ['Halcyon']);
  expect(getPlace(placeId)).toMatchObject({ frameX: 3, frameY: 4, framePositionSource: 'manual' });
  expect(await ask('map:assignPlaceToFrame', { placeId })).toMatchObject({ detachedFrom: { frameName: 'Halcyon' } });
  expect(getPlace(placeId)).toMatchObject({ frames: [], lat: 1 });
});

test('what is aboard is where its vessel is, and falls back when the last scene of the voyage is deleted', async () => {
  plantFrame('Ship', 'vessel');
  plantPlace('Cabin');
  await ask('map:assignPlaceToFrame', { placeId: 'Cabin', frameId: 'Ship' });
  await ask('map:setVesselWaypoint', { frameId: 'Ship', eventId: 's1', placeId: 'Inn' });
  await ask('map:setVesselWaypoint', { frameId: 'Ship', eventId: 's2', placeId: 'Port' });
  expect([...vesselCoordsAt(1)]).toEqual([['Cabin', { lat: 1, lon: 1 }]]);
  expect([getPlace('Cabin')?.lat, countOrphanVesselWaypoints()]).toEqual([2, 0]);

  deleteEvent('s2');
  applyAllVesselPositions();
  expect([getPlace('Cabin')?.lat, countOrphanVesselWaypoints()]).toEqual([1, 1]);
});

test('what is aboard goes along when the last port moves on the globe, or another stop becomes the last', async () => {
  plantFrame('Ship', 'vessel');
  plantFrame('Hold', 'battlemap', 'Ship');
  for (const [placeId, frameId] of Object.entries({ Cabin: 'Ship', Crate: 'Hold' })) {
    plantPlace(placeId);
    await ask('map:assignPlaceToFrame', { placeId, frameId });
  }
  await ask('map:setVesselWaypoint', { frameId: 'Ship', eventId: 's1', placeId: 'Inn' });
  await ask('map:setVesselWaypoint', { frameId: 'Ship', eventId: 's2', placeId: 'Port' });
  await ask('map:setPosition', { id: 'Port', lat: 7, lon: 8 });
  const aboard = () => ['Cabin', 'Crate'].map((name) => [getPlace(name)?.lat, getPlace(name)?.lon]);
  expect(aboard()).toEqual([
    [7, 8],
    [7, 8],
  ]);
  await ask('timeline:updateEvent', 's1', { seqIndex: 4 });
  expect(aboard()).toEqual([
    [1, 1],
    [1, 1],
  ]);
  await ask('map:clearPosition', { id: 'Inn' });
  expect(getPlace('Cabin')).toMatchObject({ lat: 7, lon: 8 });
  await ask('map:setPosition', { id: 'Inn', lat: 1, lon: 1 });
  await ask('timeline:deleteEvent', 's1');
  expect(getPlace('Cabin')).toMatchObject({ lat: 7, lon: 8 });
});

test('what cannot be a vessel, or aboard one, is refused', async () => {
  plantPlace('Gull (ship)');
  plantFrame('gull', 'region');
  const { promoted } = await ask('map:promoteVessels', ['Gull']);
  expect(promoted).toMatchObject([{ ok: false, reason: expect.stringContaining('already a region called Gull') }]);
  expect(await ask('map:assignPlaceToFrame', { placeId: 'gone', frameId: 'gull' })).toMatchObject({ ok: false });
  const nowhere = { placeId: 'Inn', frameId: 'gull', frameX: '3' as never, frameY: 1 };
  await expect(ask('map:assignPlaceToFrame', nowhere)).rejects.toThrow('number');
  expect([listFrames().length, getPlace('Inn')?.frames]).toEqual([1, []]);
});

const PAIR = { id: 'co-travel:Ann|Bo', as: 'mount' } as const;
const MULES = { id: 'collective:the mules', as: 'mount' } as const;

test('a group carries the one whom a scene leaves out, until its approval is undone', async () => {
  plantScene(4, [who('Ann'), who('Bo'), at('Inn')]);
  expect((await ask('map:carrierProposals')).proposals).toMatchObject([
    { id: PAIR.id, sceneCount: 3, firstScene: { number: 1 }, lastScene: { number: 4 }, state: 'open' },
    { id: MULES.id, looksCollective: true },
  ]);
  const { outcomes, sentence } = await ask('map:approveCarrierProposals', [PAIR, PAIR, { ...PAIR, id: 'stale' }]);
  expect(sentence).toBe('2 proposals approved; 1 was refused and nothing was written for it.');
  expect(listFrames()).toMatchObject([{ id: outcomes[1]?.frameId, frameKind: 'group' }]);
  expect(await stopsOf('Bo')).toEqual(['Inn 1', 'Port 2', 'Limbo null', 'Inn 1']);

  expect(await ask('map:undoCarrierProposal', PAIR.id)).toMatchObject({ edgesRemoved: 2, frameDeleted: true });
  expect(await stopsOf('Bo')).toEqual(['Inn 1', 'Limbo null', 'Inn 1']);
  expect(await ask('map:undoCarrierProposal', PAIR.id)).toMatchObject({ ok: false });
});

test('an approval that fails halfway leaves nothing, and the next goes on', async () => {
  plantScene(4, [who('Ann'), who('Bo'), at('Inn')]);
  getRawDatabase().exec(`CREATE TRIGGER fails BEFORE INSERT ON containment_edges WHEN new.child_ref = 'Bo'
    BEGIN SELECT raise(ABORT, 'The disk is full.'); END`);
  const { outcomes } = await ask('map:approveCarrierProposals', [PAIR, MULES]);
  expect(outcomes).toMatchObject([{ ok: false, reason: 'The disk is full.' }, { ok: true }]);
  expect(listFrames()).toMatchObject([{ name: 'the mules', frameKind: 'vessel' }]);
  expect((await ask('map:readContainment')).edges).toEqual([]);
});

test('undoing finds the frame that is still there, and keeps it for whoever else is inside', async () => {
  const approve = async () => (await ask('map:approveCarrierProposals', [MULES])).outcomes[0]?.frameId ?? '';
  deleteFrame(await approve());
  const frameId = await approve();
  await ask('map:assertMembership', { subjectKind: 'character', subjectRef: 'Bo', frameId });
  expect((await ask('map:undoCarrierProposal', MULES.id)).sentence).toContain('“the mules” stays');
  expect(await ask('map:listMemberships')).toMatchObject([{ subjectRef: 'Bo', source: 'human' }]);
});

test('a passenger stays aboard under a new name', async () => {
  plantFrame('Ship', 'vessel');
  await ask('map:setVesselWaypoint', { frameId: 'Ship', eventId: 's2', placeId: 'Port' });
  await ask('map:assertMembership', { subjectKind: 'character', subjectRef: 'Bo', frameId: 'Ship' });
  await ask('map:assertMembership', { subjectKind: 'prop', subjectRef: 'Bo', frameId: 'Ship' });
  await ask('writing:renameCharacter', 'Bo', 'Boris');
  expect(await ask('map:listMemberships')).toMatchObject([
    { subjectKind: 'prop', subjectRef: 'Bo' },
    { subjectKind: 'character', subjectRef: 'Boris' },
  ]);
  expect(await stopsOf('Boris')).toEqual(['Inn 1', 'Port 2', 'Limbo null']);
});
