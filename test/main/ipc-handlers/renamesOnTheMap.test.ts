/*
 * Sets up places, characters and arcs through the handlers or with planted fixtures, changes a
 * name or joins two places, and reads the map and the timeline back. Places catch up with the
 * records when derive runs, which is why it is often called between a change and its check.
 * undoLastDecision takes back the newest rename or merge, while placeNamed and standingOf look at
 * the places that result.
 */
import { beforeEach, expect, test } from 'vitest';
import { placeIntoFrame } from '../../../src/main/db/queries/map/mapFrames';
import { listPlaces } from '../../../src/main/db/queries/map/mapPlaces';
import { at, plantFrame, plantPlace, plantScene, who } from '../../../src/main/runs/map/movementFixtures';
import { placeNamed, standingOf } from '../../../src/main/runs/map/placeFixtures';
import { ask } from './handlerContext';
import { NOW, readingForEachTest, standIn } from './readingContext';

// Comes before the hook below, so that the reply with an empty list of relations is set last and
// replaces the passage reader.
readingForEachTest();

/** What the author put on the timeline and the maps outlasts a rename, a merge, their undo and the next derivation. */

beforeEach(() => standIn.reset({ answer: () => ({ json: { relations: [] } }) }));

const derive = () => ask(NOW, 'map:derive');
const connect = (refA: string, refB: string) =>
  ask(NOW, 'traversal:connect', { subjectKind: 'location', refA, refB, anchorRef: refA, connectionKind: 'road' });
/**
 * The ends come in their stored order, not in the order given to connect: a road from "Маяк" to
 * "Quay" is read as "Quay-Маяк".
 */
const passagesOf = async (ref: string) =>
  (await ask(NOW, 'traversal:listFor', { subjectKind: 'location', ref })).map(({ refA, refB }) => `${refA}-${refB}`);

/**
 * Relies on the list starting with the newest decision. The rollback goes by the run of that
 * decision, not by the decision itself.
 */
async function undoLastDecision(): Promise<void> {
  const [last] = await ask(NOW, 'identity:listDecisions');
  await ask(NOW, 'identity:rollbackRun', { runId: last?.runId ?? '' });
}

test('a place made on the map keeps its position and passages through a rename and its undo', async () => {
  await ask(NOW, 'map:createPlaceAtPoint', { name: 'Маяк', lat: 1, lon: 2 });
  await ask(NOW, 'map:createPlaceAtPoint', { name: 'Quay', lat: 3, lon: 4 });
  await connect('Маяк', 'Quay');
  await ask(NOW, 'writing:renameLocation', 'Маяк', 'Beacon');
  await derive();
  // The derivation must treat the point 1,2 as still set by hand, and the passage must name the
  // place by its new name.
  expect([standingOf('Beacon'), await passagesOf('Quay')]).toEqual(['1,2 manual?', ['Beacon-Quay']]);

  await undoLastDecision();
  await derive();
  expect(await ask(NOW, 'map:placeNames')).toEqual(['Quay', 'Маяк']);
  expect([standingOf('Маяк'), await passagesOf('Quay')]).toEqual(['1,2 manual?', ['Quay-Маяк']]);
});

test('undoing a rename leaves alone the place that had the new name before', async () => {
  // Ruin is on the map before Mill takes its name, so an undo that simply removed the new name
  // would remove Ruin as well. No derivation follows, and Mill is not expected among the names.
  plantPlace('Ruin', [1, 2]);
  await ask(NOW, 'writing:createLocation', { name: 'Mill' });
  await ask(NOW, 'writing:renameLocation', 'Mill', 'Ruin');
  await undoLastDecision();
  expect(await ask(NOW, 'map:placeNames')).toEqual(['Ruin']);
});

test.each([
  {
    how: 'merged',
    join: () => ask(NOW, 'writing:mergeSubject', 'location', '横浜', 'Yokohama'),
    part: undoLastDecision,
  },
  {
    how: 'linked',
    join: () => ask(NOW, 'map:linkLocation', { ref: '横浜', placeName: 'Yokohama' }),
    // A link has an inverse of its own, so it is undone by the same pair of names and not through
    // the list of decisions.
    part: () => ask(NOW, 'map:unlinkLocation', { ref: '横浜', placeName: 'Yokohama' }),
  },
])(
  'a place that is $how away leaves all that was placed to the survivor, and takes it back when it returns',
  async (how) => {
    for (const name of ['横浜', 'Yokohama', 'Edo']) await ask(NOW, 'writing:createLocation', { name });
    await derive();
    // Taken before the join, because the place is pruned by the next derivation and must later
    // return under this same id.
    const { id } = placeNamed('横浜');
    plantFrame('Bay', 'region');
    plantFrame('Ship', 'vessel');
    plantScene(1, [who('Ann')]);
    await ask(NOW, 'map:setPosition', { id, lat: 35, lon: 139 });
    await ask(NOW, 'map:assignPlaceToFrame', { placeId: id, frameId: 'Bay', frameX: 3, frameY: 4 });
    // Event s1 is the scene planted above with the number 1.
    await ask(NOW, 'map:setVesselWaypoint', { frameId: 'Ship', eventId: 's1', placeId: id });
    // The road to Edo must pass to the survivor as "Edo-Yokohama". The other road joins the two
    // places that become one, and the check with toContain leaves open what happens to it.
    for (const other of ['Edo', 'Yokohama']) await connect('横浜', other);

    await how.join();
    expect(await derive()).toMatchObject({ prunedNames: ['横浜'] });
    expect(placeNamed('Yokohama')).toMatchObject({ lat: 35, frameId: 'Bay', frameX: 3, framePositionSource: 'manual' });
    expect(await ask(NOW, 'map:vesselWaypoints', 'Ship')).toMatchObject([{ placeName: 'Yokohama' }]);
    expect(await passagesOf('Yokohama')).toContain('Edo-Yokohama');

    await how.part();
    await derive();
    expect(placeNamed('横浜')).toMatchObject({ id, lat: 35, frameId: 'Bay', frameX: 3, frameY: 4 });
    // The survivor had no position or frame of its own, so after the parting it must be bare
    // again: what it held was only on loan.
    expect(placeNamed('Yokohama')).toMatchObject({ lat: null, positionSource: 'derived', frames: [] });
    expect(await ask(NOW, 'map:vesselWaypoints', 'Ship')).toMatchObject([{ placeName: '横浜' }]);
  },
);

test('the passages of a merged place count for the one that stands for it, until the merge is undone', async () => {
  // Here at is the index, used for both coordinates: Suez lies at 0,0, Port Suez at 1,1 and Aden
  // at 2,2. Below the loop, at is the imported fixture again.
  for (const [at, name] of ['Suez', 'Port Suez', 'Aden'].entries()) {
    await ask(NOW, 'map:createPlaceAtPoint', { name, lat: at, lon: at });
  }
  await connect('Suez', 'Aden');
  plantScene(1, [who('Ann'), at('Suez')]);
  plantScene(2, [who('Ann'), at('Aden')]);
  const reach = async () => (await ask(NOW, 'map:traversalAudit')).reach;
  const before = await reach();
  // Ann goes once from Suez to Aden, which makes one leg. Without this check the comparisons below
  // could pass with nothing judged at all.
  expect(before.legsJudged).toBe(1);
  await ask(NOW, 'writing:mergeSubject', 'location', 'Suez', 'Port Suez');
  // The scene still says Suez, while Port Suez now stands for it. The leg and the road must both
  // be counted under the survivor, or the result would change.
  expect(await reach()).toEqual(before);
  await undoLastDecision();
  expect(await reach()).toEqual(before);
});

test('a promoted vessel keeps its place, and stays the only one for its decks that are not on its plan', async () => {
  const cabin = 'Cabin of the steamer Halcyon';
  plantScene(1, [who('Ann'), at('Deck of the steamer Halcyon')]);
  plantScene(2, [who('Ann'), at('Halcyon')]);
  plantScene(3, [who('Ann'), at(cabin)]);
  await ask(NOW, 'writing:createLocation', { name: 'Halcyon' });
  await derive();
  expect(await ask(NOW, 'map:promoteVessels', ['Halcyon'])).toMatchObject({ promoted: [{ ok: true }] });
  // The id is built from the name at the time of promotion. It stays the same when the vessel
  // becomes Meltemi, as the last check shows.
  const frameId = 'frame:vessel:halcyon';
  placeIntoFrame(placeNamed(cabin).id, frameId, 3, 4);
  await derive();
  await ask(NOW, 'writing:renameLocation', 'Halcyon', 'Meltemi');
  await derive();
  // The cabin was put on the plan at 3,4 and keeps a place of its own. The deck was not, so the
  // vessel stands for it, and two places are left of three.
  expect(listPlaces()).toMatchObject([
    { name: cabin, frameId, frameX: 3, frameY: 4 },
    { name: 'Meltemi', frameId },
  ]);
});

test('a group stays approved when a member is renamed, apart from one with the name that she left', async () => {
  for (const name of ['Ann', 'Bo']) await ask(NOW, 'writing:createCharacter', { name });
  plantPlace('Inn', [1, 1]);
  plantPlace('Port', [2, 2]);
  // Plants two scenes in a row with all the names in both, first at the inn and then at the port:
  // from 1 gives scenes 1 and 2, from 3 gives 3 and 4.
  const travel = (from: number, names: string[]) =>
    ['Inn', 'Port'].map((place, step) => plantScene(from + step, [...names.map((name) => who(name)), at(place)]));
  const states = async () =>
    (await ask(NOW, 'map:carrierProposals')).proposals.flatMap(({ kind, id, state }) =>
      kind === 'co-travel' ? `${id} ${state}` : [],
    );
  travel(1, ['Ann', 'Bo']);
  await ask(NOW, 'map:approveCarrierProposals', [{ id: 'co-travel:Ann|Bo', as: 'group' }]);
  await ask(NOW, 'writing:renameCharacter', 'Ann', 'Ёла');
  // The id lists the members in sorted order, so the renamed Ann moves behind Bo and the approval
  // has to follow a changed id.
  expect(await states()).toEqual(['co-travel:Bo|Ёла approved']);

  // A new Ann now travels with Bo under the name that was left. Her pair must start as open and
  // not inherit the earlier approval.
  travel(3, ['Ann', 'Bo']);
  expect(await states()).toContain('co-travel:Ann|Bo open');
  await ask(NOW, 'map:approveCarrierProposals', [{ id: 'co-travel:Ann|Bo', as: 'group' }]);
  expect(await ask(NOW, 'map:undoCarrierProposal', 'co-travel:Bo|Ёла')).toMatchObject({ edgesRemoved: 2 });
  // Undoing the renamed group must leave the approval of the new pair alone, although both include
  // Bo.
  expect((await states()).sort()).toEqual(['co-travel:Ann|Bo approved', 'co-travel:Bo|Ёла open']);
});

test.each([
  ['The Feud', 'The War'],
  ['Путь', 'Дорога'],
])('the events of the arc %s keep their dates when it is renamed', async (name, renamed) => {
  const addArc = (name: string) =>
    ask(NOW, 'writing:createStoryArc', { name, escalationPoints: [{ description: 'A duel', episodeNumber: 1 }] });
  const dated = async () => {
    await ask(NOW, 'timeline:derive');
    return (await ask(NOW, 'timeline:assemble')).events;
  };
  // "Вера" is the arc that nobody dates or renames. All the points share one description and
  // episode, so the arc name alone tells their events apart.
  for (const arc of ['Вера', name]) await addArc(arc);
  const id = (await dated()).find(({ occurredRef }) => occurredRef === name)?.id ?? '';
  await ask(NOW, 'timeline:updateEvent', id, { timeAnchor: '1872-10-02' });
  await ask(NOW, 'writing:renameStoryArc', name, renamed);
  // A new arc takes the name just given up. It must come out undated, while the date stays with
  // the renamed arc.
  await addArc(name);
  // Each call of dated derives again, so the second round shows that a further derivation does not
  // lose or move the date.
  for (const events of [await dated(), await dated()]) {
    const dates = Object.fromEntries(events.map(({ occurredRef, timeAnchor }) => [occurredRef, timeAnchor]));
    expect(dates).toEqual({ Вера: null, [name]: null, [renamed]: '1872-10-02' });
  }
});

test('a local map that lies across the date line is fitted the short way round', async () => {
  plantFrame('Isles', 'region');
  const parentFrameId = 'Isles';
  const place = (placeId: string, frameId: string, frameX: number, globe?: [number, number]) => {
    plantPlace(placeId, globe);
    return ask(NOW, 'map:assignPlaceToFrame', { placeId, frameId, frameX, frameY: 0 });
  };
  await place('West', 'Isles', 0, [0, 178]);
  await place('East', 'Isles', 4, [0, -178]);
  await place('Between', 'Isles', 3);
  await ask(NOW, 'frame:applyGlobeRegistration', 'Isles');
  // From 178 to -178 is 4 degrees across the date line and 4 units on the map, so x 3 lies at 181,
  // which is -179. The long way round would give -89.
  expect(placeNamed('Between').lon).toBeCloseTo(-179);

  const reef = { parentFrameId, name: 'Reef', frameKind: 'town', anchorTx: 0, anchorTy: 0 } as const;
  const { id } = await ask(NOW, 'frame:createChild', reef);
  await place('Rock', id, 0, [0, -177]);
  // Rock sits at the origin of the reef, at -177 or 183 degrees. That is 5 degrees past West, so
  // the anchor comes to x 5 on the parent map.
  expect((await ask(NOW, 'frame:applyChildAnchor', id)).anchor.tx).toBeCloseTo(5);
});
