import { expect, test } from 'vitest';
import { at, item, who } from '../../../../src/main/runs/map/movementFixtures';
import {
  type DrawnMover,
  dropIntent,
  moverStacks,
  removeMover,
  stopsAt,
  swapLocation,
  verbsFor,
} from '../../../../src/shared/map/movement/moverStops';
import { anEvent } from '../../timeline/eventFixtures';

const waypoint = (eventId: string, seqIndex: number, placeId: string) => ({
  eventId,
  seqIndex,
  placeId,
  placeName: placeId,
  uncertain: true,
});

test('of the stops at one position the last is drawn, and only the author’s can be changed', () => {
  const waypoints = [waypoint('derived:a', 10, 'inn'), waypoint('mine', 10, 'quay'), waypoint('later', 20, 'inn')];
  const stopsWith = (uncertain: boolean) =>
    stopsAt(waypoints, [anEvent('mine', { title: ' Flight ', uncertain })], 10, (id) =>
      id === 'quay' ? 'New Quay' : undefined,
    );
  const [derived, mine, ...rest] = stopsWith(true);
  expect(rest).toEqual([]);
  expect(derived).toMatchObject({ title: 'derived:a', placeName: 'inn', uncertain: true, drawn: false });
  expect(mine).toMatchObject({ title: 'Flight', placeName: 'New Quay', drawn: true });
  expect([null, derived, mine, stopsWith(false)[1]].map((stop) => verbsFor(stop).join())).toEqual([
    'place-here',
    'place-elsewhere',
    'edit,retime,remove,confirm',
    'edit,retime,remove',
  ]);
  expect([null, derived, mine].map((stop) => dropIntent(stop, 'Mill').kind)).toEqual(['create', 'create', 'edit']);
});

test('a stop has one place, and is empty once only that is left', () => {
  expect(swapLocation([at('Inn'), who('Ann', 'mentioned'), at('Quay')], 'Mill')).toEqual([
    who('Ann', 'mentioned'),
    at('Mill', null),
  ]);
  expect(removeMover([who('Ann'), at('Inn')], who('Ann'))).toEqual({ participants: [at('Inn')], emptied: true });
  expect(removeMover([who('Ann'), item('Ann')], who('Ann'))).toEqual({ participants: [item('Ann')], emptied: false });
});

test.each([
  { selected: null, label: 'ann +2' },
  { selected: 'Cy', label: 'Cy +2' },
])('movers at exactly one point share a marker: $label', ({ selected, label }) => {
  const mover = (name: string, x = 1.5, y = 2): DrawnMover => ({ key: name, name, point: [x, y] });
  const stacks = moverStacks(
    [mover('Dee', 1.5000001), mover('Cy'), mover('ann'), mover('Ed', 1.5, 3), mover('Bo')],
    selected,
    (drawn) => drawn,
  );
  expect(stacks).toMatchObject([
    { label: 'Dee', selected: false },
    { label, selected: selected !== null, members: [mover('ann'), mover('Bo'), mover('Cy')] },
    { label: 'Ed', selected: false },
  ]);
});
