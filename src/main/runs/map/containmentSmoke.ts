import { isDeepStrictEqual } from 'node:util';
import type { ContainmentPair, MembershipRequest } from '../../../shared/types/map/movement';
import {
  assertContainment,
  assertMembership,
  countAssertedContainment,
  listMemberships,
  readContainment,
  retractContainment,
  retractMembership,
} from '../../db/queries/map/containmentEdges';
import { assignPlaceToFrame, deleteFrame } from '../../db/queries/map/mapFrames';
import { setRelations } from '../../db/queries/map/mapPlaces';
import { upsertLocationContainment } from '../../db/queries/records/locationContainments';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { plantFrame, plantPlace, plantScene } from './movementFixtures';

const OPTIONS: SelfCheckOptions = {
  name: 'CONTAINMENT',
  closing: {
    passed: ({ name, passed }) => `\n${name}_OK ${passed}`,
    failed: ({ name, passed, failed, labels }) =>
      [`\n${name}_FAIL ${failed} of ${passed + failed}`, ...labels].join('\n  '),
  },
};

type Stay = Partial<MembershipRequest>;

const board = (stay: Stay) =>
  assertMembership({ subjectKind: 'character', subjectRef: 'Ann', frameId: 'Ship', source: 'human', ...stay });
const over = (from: number, to: number): Stay => ({ fromEventId: `s${from}`, toEventId: `s${to}` });
const frame = (subjectRef: string, frameId: string): Stay => ({ subjectKind: 'frame', subjectRef, frameId });
const DRIVER: Stay = { subjectRef: 'Bo', relation: 'drives' };

function plantWorld(): void {
  for (const seqIndex of [1, 2, 3, 4]) plantScene(seqIndex, []);
  plantFrame('Ship', 'vessel');
  plantFrame('Deck', 'battlemap', 'Ship');
  plantFrame('Party', 'group');
  plantFrame('Trunk', 'wardrobe');
}

function checkMemberships({ ok }: Recorder): void {
  const first = board({});
  const again = board({ subjectRef: ' Ann ', relation: 'stowed away' });
  ok('a stay asserted again is the same row', first.ok && isDeepStrictEqual(first, again), again);
  ok('and has the new relation', listMemberships()[0]?.relation === 'stowed away', listMemberships());
  const ranges = [over(1, 1), over(3, 4), { toEventId: 's2' }].map(board);
  ok('each range is a stay of its own', ranges.every((stay) => stay.ok) && listMemberships().length === 4, ranges);
  ok('retracting one leaves the others', first.ok && retractMembership(first.id).removed === 1, listMemberships());
  ok('three are left', listMemberships().length === 3);
  const drivers = [over(1, 2), over(1, 2), over(3, 3)].map((range) => board({ ...DRIVER, ...range }));
  ok(
    'a driver may be asserted again, and over other scenes',
    drivers.every((stay) => stay.ok),
    drivers,
  );
  ok('a frame goes inside another', board(frame('Trunk', 'Deck')).ok);
}

const REFUSALS: [what: string, stay: Stay, reason: string][] = [
  ['an unknown frame', { frameId: 'Raft' }, 'no map frame with id "Raft"'],
  ['a blank name', { subjectRef: ' ' }, 'A member of Ship needs a name'],
  ['an unknown start', over(8, 9), '"s8" is not a scene'],
  ['an unknown end', over(1, 9), '"s9" is not a scene'],
  ['a range that runs backwards', over(3, 2), 'Ann would leave Ship before boarding'],
  ['an unknown member frame', frame('Raft', 'Ship'), 'no map frame with id "Raft"'],
  ['a frame inside itself', frame('Ship', 'Ship'), 'Ship cannot be inside itself'],
  ['a loop through a parent and a membership', frame('Ship', 'Trunk'), 'Trunk is already inside Ship'],
  ['a prop that drives', { ...DRIVER, subjectKind: 'prop' }, 'Bo is a prop'],
  ['a driver of a group', { ...DRIVER, frameId: 'Party' }, 'Party is a group'],
  ['a second driver at one shared scene', { relation: 'drives', ...over(3, 4) }, 'takes its place from Bo'],
  ['a second driver without bounds', { relation: 'drives' }, 'takes its place from Bo'],
];

function checkRefusals({ ok }: Recorder): void {
  const before = countAssertedContainment();
  for (const [what, stay, reason] of REFUSALS) {
    const result = board(stay);
    ok(`${what} is refused`, !result.ok && result.reason.includes(reason), result);
  }
  ok('no refusal wrote anything', countAssertedContainment() === before);
}

function checkView({ ok }: Recorder): void {
  const pair: ContainmentPair = { childKind: 'location', childRef: 'Inn', parentKind: 'location', parentRef: 'Town' };
  assertContainment({ ...pair, source: 'human' });
  upsertLocationContainment({ childRef: 'Inn', parentRef: 'Town', status: 'contained' });
  setRelations('inn', [
    { toRef: 'TOWN', relationKind: 'within' },
    { toRef: 'Mill', relationKind: 'near' },
  ]);
  plantPlace('Cabin');
  assignPlaceToFrame('Cabin', 'Ship');
  const originsOf = (childRef: string) =>
    readContainment()
      .edges.filter((edge) => edge.childRef.toLowerCase() === childRef)
      .map(({ origin }) => origin)
      .join();

  const view = readContainment();
  ok('what three stores state is shown once', originsOf('inn') === 'containment_edges' && view.overlap === 1, view);
  ok('a place on a frame is inside it', originsOf('cabin') === 'frame_membership');
  ok('a driver is inside nothing', originsOf('bo') === '');
  const counts = { containment_edges: 5, location_containments: 0, frame_membership: 1, place_relations: 0 };
  ok('the edges are counted by their store', isDeepStrictEqual(view.byOrigin, counts), view.byOrigin);
  ok('an edge is retracted', retractContainment(pair).removed === 1);
  ok('and the next store speaks for it', originsOf('inn') === 'location_containments');
  const aboard: ContainmentPair = { childKind: 'character', childRef: 'Ann', parentKind: 'frame', parentRef: 'Ship' };
  ok('stays over a range are not retracted with the whole story', retractContainment(aboard).removed === 0);
  deleteFrame('Deck');
  ok('nothing is listed inside a frame that is gone', !listMemberships().some(({ frameId }) => frameId === 'Deck'));
}

export const runContainmentSmoke = (): Promise<number> =>
  selfCheck(OPTIONS, (recorder) =>
    withEmptySeries(() => {
      plantWorld();
      checkMemberships(recorder);
      checkRefusals(recorder);
      checkView(recorder);
    }),
  );
