/*
 * Works the globe and the local map with mouse and keys on a gallery page, and compares what they
 * report. openMap gives the helpers: `at` finds where a mark is in the window, `change` hands the
 * map new options, and `told` returns the reports in order and empties the list, so each reading
 * covers just what happened since the last. The point (640, 400) that many tests use is where a
 * focused place comes to lie.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { MapExhibit } from '../gallery/exhibits/mapDrawings';
import { openGallery } from '../gallery/openGallery';

/**
 * Exists in the page alone, so it may be used only inside functions that are sent there.
 */
declare const exhibit: MapExhibit;
type At = [number, number];

async function openMap(map: 'globe' | 'local') {
  const page = await openGallery('mapDrawings', { map });
  // Attached is enough: a place on the far side of the globe is in the document but not visible.
  await page.locator('.map-place').first().waitFor({ state: 'attached' });
  const mark = (kind: string, name: string) => page.locator(`.map-${kind}`, { hasText: name });
  return {
    page,
    mark,
    // The middle of the shape, without its label, in whole pixels so that two positions can be
    // compared exactly. A mark that is not visible has no box, and the test stops here rather than
    // click somewhere else.
    async at(name: string, kind = 'place'): Promise<At> {
      const box = await mark(kind, name).first().locator('.map-shape').boundingBox();
      if (!box) throw new Error(`${name} is not in view.`);
      return [Math.round(box.x + box.width / 2), Math.round(box.y + box.height / 2)];
    },
    /** What was reported since the last time. */
    told: () => page.evaluate(() => exhibit.told.splice(0)),
    // The options are copied into the page, which functions do not survive. A test that needs one
    // has to call `exhibit.change` from inside the page.
    async change(options: Parameters<MapExhibit['change']>[0]): Promise<void> {
      await page.evaluate((sent) => exhibit.change(sent as object), options as unknown);
      // The timer set in the frame callback runs after that frame, so the map has drawn the change
      // when this returns.
      await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn))));
    },
  };
}

async function drag({ mouse }: Page, from: At, to: At): Promise<void> {
  await mouse.move(...from);
  await mouse.down();
  await mouse.move(...to, { steps: 3 });
  await mouse.up();
  // The click that ends a drag is swallowed until the next turn of the page's loop.
  await mouse.move(to[0] + 1, to[1]);
}

/** It is whole, and covers no other name. Runs in the page. */
const isReadable = (label: Element): boolean => {
  const own = label.getBoundingClientRect();
  const others = [...document.querySelectorAll('.map-label[data-shown]')].filter((other) => other !== label);
  // Up to 3 pixels of overlap in height are allowed, as a box is taller than its letters.
  const covers = ({ left, right, top, bottom }: DOMRect) =>
    left < own.right && right > own.left && top + 3 < own.bottom && bottom - 3 > own.top;
  // Only the top and the right edge of the window are checked, the two sides to which the test of
  // the carrier moves the map.
  const isWhole = own.width > 0 && own.top >= 0 && own.right <= innerWidth;
  return isWhole && !others.some((other) => covers(other.getBoundingClientRect()));
};

/**
 * Within half a unit, since positions in whole pixels don't give exact coordinates.
 */
const about = (value: number) => expect.closeTo(value, 0);

test.each(['globe', 'local'] as const)(
  '%s: movers are picked, listed and dropped on every place of a spot',
  async (kind) => {
    const { page, at, mark, told } = await openMap(kind);
    // The label stands for two movers in one spot. Its shape and its text answer differently: the
    // click on the shape selects the place, the one on the text lists the mover.
    const stack = await at('Aouda +1', 'mover');
    await page.mouse.click(...stack);
    await mark('mover', 'Aouda +1').locator('text').click();
    await page.mouse.click(...(await at('Mongolia', 'carrier')));
    // Dropped where no place is, the mover reports nothing: five actions leave four reports.
    await drag(page, stack, [5, 5]);
    await drag(page, stack, await at('London'));
    expect(await told()).toEqual([
      ['select', kind === 'globe' ? 'brindisi' : { kind: 'place', id: 'brindisi' }],
      ['movers', ['character:Aouda']],
      ['carrier', 'ship'],
      ['moverDrop', 'character:Aouda', kind === 'globe' ? ['London', 'Savile Row'] : ['Savile Row', 'London']],
    ]);
    await page.mouse.dblclick(...stack);
    // The clicks that make up a double click may report something themselves, so just the last
    // entry counts. It lists both movers of the stack.
    expect((await told()).at(-1)).toEqual(['movers', ['character:Aouda', 'character:Fogg']]);
  },
);

test('a carrier’s name stays on the map, and clear of the other names', async () => {
  const { page, at, mark } = await openMap('local');
  // One target is close to the right edge and one close to the top, where a name in its usual
  // position could be cut off.
  for (const to of [
    [1260, 300],
    [600, 8],
  ] as At[]) {
    const [x, y] = await at('Mongolia', 'carrier');
    // Takes hold of the map beside the ship, 40 to the left and 60 below. Both ends have the same
    // offset, so the ship itself lands on the target.
    await drag(page, [x - 40, y + 60], [to[0] - 40, to[1] + 60]);
    expect(await at('Mongolia', 'carrier')).toEqual(to);
    expect(await mark('carrier', 'Mongolia').locator('.map-label').evaluate(isReadable), `at ${to}`).toBe(true);
  }
});

test('movers side by side can all be read', async () => {
  const { mark } = await openMap('globe');
  for (const name of ['Passepartout', 'Stuart'])
    expect(await mark('mover', name).locator('.map-label').evaluate(isReadable), name).toBe(true);
});

test('of many movers on one road, only those are named who can be read, and always the selected one', async () => {
  const { page, mark } = await openMap('globe');
  await page.evaluate(() => {
    const movers = Array.from({ length: 12 }, (_, at) => {
      // Twelve movers on the first eighth of the road, from 1/99 to 12/99, far too close for all
      // their names.
      const road = { fromPlaceId: 'london', toPlaceId: 'brindisi', t: (at + 1) / 99 };
      return { entityKind: 'character', entityRef: `Passenger ${at}`, ...road };
    });
    // The feed consists of functions, which is why this change is made inside the page.
    const moverFeed = { read: () => ({ movers, carrierGlyphs: [] }), subscribe: () => () => undefined };
    exhibit.change({ moverFeed, selectedMoverKey: 'character:Passenger 7' });
  });
  await mark('mover', 'Passenger 7').locator('.map-label[data-shown]').waitFor();
  // Counts the shown names that overlap another one, with the same 3 pixels allowed as in
  // isReadable.
  const covered = await page.locator('.map-mover .map-label[data-shown]').evaluateAll((labels) => {
    const boxes = labels.map((label) => label.getBoundingClientRect());
    const covers = (one: DOMRect, other: DOMRect) =>
      one.left < other.right && other.left < one.right && one.top + 3 < other.bottom && other.top + 3 < one.bottom;
    return boxes.filter((one) => boxes.some((other) => other !== one && covers(one, other))).length;
  });
  expect(covered).toBe(0);
});

test('the globe turns under the hand, and a drag is never taken for a click', async () => {
  const { page, at, mark, told, change } = await openMap('globe');
  expect(await mark('place', 'Yokohama').isVisible()).toBe(false);
  // Both are read before the first drag, because the second one turns the globe and moves them.
  const [suez, aden] = [await at('Suez'), await at('Aden')];
  // A place that is dragged is committed with the coordinates under the pointer, here those of
  // Suez.
  await drag(page, aden, suez);
  // Starts on open ground, so it turns the globe and reports nothing.
  await drag(page, [500, 500], [400, 480]);
  expect((await at('Suez'))[0]).toBeLessThan(suez[0] - 50);
  // A movement of 2 pixels each way is still a click and selects London.
  await drag(page, await at('London'), (await at('London')).map((side) => side + 2) as At);
  expect(await told()).toEqual([
    ['commit', [{ placeId: 'aden', lon: about(32.5), lat: about(30) }]],
    ['select', 'london'],
  ]);

  await change({ focus: { id: 'yokohama', nonce: 1 } });
  expect(await at('Yokohama')).toEqual([640, 400]);
});

test('on a globe that is only looked at, a press beside or on a place turns it', async () => {
  const { page, at, told, change } = await openMap('globe');
  // Without this handler places cannot be moved, so a drag that starts on one turns the globe.
  await change({ onPlaceCommit: undefined });
  const suez = await at('Suez');
  await drag(page, await at('Aden'), suez);
  expect(await at('Aden')).toEqual(suez);
  // Aden now lies where Suez was. The click has to find it there and not go by the old positions.
  await page.mouse.click(...suez);
  expect(await told()).toEqual([['select', 'aden']]);
});

test('on the globe an armed drop and a pick take the click, and nothing is selected', async () => {
  const { page, at, mark, told, change } = await openMap('globe');
  await change({ dropArmed: true });
  // London and Savile Row share a spot, so the drop names both.
  await page.mouse.click(...(await at('London')));
  await mark('place', 'Aden').dispatchEvent('drop');
  await page.mouse.click(640, 400);
  await change({ dropArmed: false, placing: 'aden' });
  // While a place is being placed, the same point that was an empty drop gives coordinates: the
  // middle of the globe, at longitude 0 and latitude 20.
  await page.mouse.click(640, 400);
  // The corner of the window yields no coordinates, even while placing.
  await page.mouse.click(5, 5);
  expect(await told()).toEqual([
    ['drop', ['London', 'Savile Row']],
    ['drop', ['Aden']],
    ['emptyDrop'],
    ['pick', { lon: about(0), lat: about(20) }],
    ['emptyDrop'],
  ]);
});

test('by key the globe turns, and takes in its middle the place that is being placed', async () => {
  const { page, told, change } = await openMap('globe');
  await change({ placing: 'aden' });
  await page.getByRole('application', { name: 'Globe' }).focus();
  for (const key of ['ArrowLeft', 'ArrowUp', '+', 'ArrowUp', 'Enter']) await page.keyboard.press(key);
  // ArrowLeft takes the longitude from 0 to -15. The two ArrowUps, with a zoom between them, take
  // the latitude from 20 to 45, not to 50 as two steps of 15 would.
  expect(await told()).toEqual([['pick', { lon: about(-15), lat: about(45) }]]);
});

test('a local map reports frame coordinates at any zoom, and moves places only while editing', async () => {
  const { page, at, told, change } = await openMap('local');
  // Not editing yet: this drag must leave no report.
  await drag(page, await at('Aden'), await at('Suez'));
  // Brings the point (35, 30) of the frame to the middle and zooms in. Clicks and drops at (640,
  // 400) must then report 35 and 30 whatever the zoom.
  await change({ editing: true, focusPoint: { x: 35, y: 30, nonce: 1, minZoom: 1.5 } });
  await page.mouse.click(640, 400);
  await page.mouse.click(...(await at('Docks', 'child')));
  await drag(page, await at('Aden'), [640, 400]);
  // Both places shift by the same amount when one is dragged, so Aden stays 2.5 to the right of
  // Suez.
  await change({ group: ['suez', 'aden'] });
  await drag(page, await at('Suez'), [640, 400]);
  await change({ placingPlaceId: 'new' });
  // The same click entered the docks before. While a place is being placed, it puts the place down
  // there instead.
  await page.mouse.click(...(await at('Docks', 'child')));
  expect(await told()).toEqual([
    ['select', { kind: 'feature', id: 'land' }],
    ['ground', { frameX: about(35), frameY: about(30) }, { x: 640, y: 400 }],
    ['enter', 'docks'],
    ['move', 'aden', about(35), about(30)],
    [
      'moveGroup',
      [
        { id: 'suez', frameX: about(35), frameY: about(30) },
        { id: 'aden', frameX: about(37.5), frameY: about(30) },
      ],
    ],
    ['move', 'new', about(60), about(50)],
  ]);
});

test('the keys move the selected place of a local map, and put down the one that is being placed', async () => {
  const { page, told, change } = await openMap('local');
  await change({ editing: true, placingPlaceId: 'new', focusPoint: { x: 35, y: 30, nonce: 1 } });
  await page.keyboard.press('Enter');
  await change({ placingPlaceId: null, focus: { kind: 'place', id: 'aden', nonce: 2 } });
  // Four presses end in a single report. Left and right cancel out, so only the height of Aden has
  // changed.
  for (const key of ['ArrowUp', 'ArrowUp', 'ArrowLeft', 'ArrowRight']) await page.keyboard.press(key);
  await page.locator('[data-map]').blur();
  await change({ group: ['suez', 'aden'] });
  await page.locator('[data-map]').press('ArrowUp');
  await page.locator('[data-map]').blur();
  // The last ArrowUp comes after editing has ended and must add nothing to the two moves expected
  // below.
  await change({ editing: false });
  await page.locator('[data-map]').press('ArrowUp');
  const [putDown, selected, ...moved] = await told();
  expect([putDown, selected]).toEqual([
    ['move', 'new', about(35), about(30)],
    ['select', { kind: 'place', id: 'aden' }],
  ]);
  expect(moved).toEqual([
    ['move', 'aden', about(45), expect.closeTo(14.8, 0)],
    ['moveGroup', [expect.objectContaining({ id: 'suez' }), expect.objectContaining({ id: 'aden' })]],
  ]);
});

test('names of wide letters don’t cover each other', async () => {
  const { page, change } = await openMap('local');
  // In the application, the rail has loaded these letters. Until then, a face of the computer is measured.
  await page.evaluate(() => document.fonts.load('1rem "Source Serif 4 Variable"', 'Щ'));
  // The heights differ by 0.2 at most, so the long names compete for nearly the same line.
  const places = Array.from({ length: 12 }, (_, index) => {
    return { id: `${index}`, name: 'Мышкинские Щёлоки', frameX: index * 8, frameY: (index % 3) / 10 };
  });
  await change({ places, terrainFeatures: [], childFrames: [], moverFeed: null } as never);
  const boxes = await page.locator('.map-place .map-label[data-shown]').evaluateAll((labels) =>
    labels.map((label) => {
      const { left, right, top } = label.getBoundingClientRect();
      return { left, right, row: Math.round(top / 10) };
    }),
  );
  // Of two names that overlap in one row, one has its left edge within the other, so this finds
  // every such pair. A row is a band of ten pixels.
  const covered = boxes.filter((one) =>
    boxes.some((other) => other !== one && other.row === one.row && other.left <= one.left && one.left < other.right),
  );
  // At least three names must be shown, or a map that hides them all would pass.
  expect([boxes.length > 2, covered]).toEqual([true, []]);
});

test('one place among thousands is clicked like any other', async () => {
  const { page, told, change } = await openMap('local');
  // A square of 4225 places. The one at 32/32 is its exact middle, with 32 columns and rows on
  // every side, and lies under the click near the middle of the window.
  const places = Array.from({ length: 65 * 65 }, (_, index) => ({
    id: `${index % 65}/${Math.floor(index / 65)}`,
    name: 'A town with a long name',
    frameX: index % 65,
    frameY: Math.floor(index / 65),
  }));
  await change({ places, terrainFeatures: [], childFrames: [], moverFeed: null } as never);
  await page.mouse.click(641, 401);
  expect(await told()).toEqual([['select', { kind: 'place', id: '32/32' }]]);
});

test('a dot is as large as what stands there, and the selected one lies on top also when it is first shown', async () => {
  const { page, change } = await openMap('globe');
  const placeAt = (name: string, lon: number) => ({ id: name, name, placeKind: 'settlement', lon, lat: 40 });
  const show = (...places: object[]) => change({ places, relations: [], moverFeed: null } as never);
  const millRadius = async () =>
    Number(await page.locator('.map-place', { hasText: 'Mill' }).locator('.map-shape').getAttribute('r'));
  // Mill and Inn share one spot, so the dot stands for both. Once Inn is ten degrees away, the dot
  // of Mill has to be smaller.
  await show(placeAt('Mill', 20), placeAt('Inn', 20));
  const ofTwo = await millRadius();
  await show(placeAt('Mill', 20), placeAt('Inn', 30));
  expect(await millRadius()).toBeLessThan(ofTwo);

  // The selection is set before Ford exists. Later elements are painted over earlier ones, so Ford
  // has to come last although it is first in the list.
  await change({ selectedId: 'Ford' } as never);
  await show(placeAt('Ford', 10), placeAt('Weir', 10.1), placeAt('Quay', 10.2));
  expect(await page.locator('.map-place').last().textContent()).toContain('Ford');
});

test('a frame that is read again keeps its terrain, and a drag that was not stored is taken back', async () => {
  const { page, at, change } = await openMap('local');
  const line = [
    [0, 0],
    [50, 50],
  ];
  const frame = {
    places: [{ id: 'mill', name: 'Mill', frameX: 10, frameY: 20 }],
    terrainFeatures: [{ id: 'brook', featureKind: 'river', geometryType: 'LineString', coordinates: line }],
    editing: true,
  } as never;
  await change(frame);
  const stored = await at('Mill');
  // Holds on to the very element. If the terrain were drawn anew, this path would no longer be
  // connected to the document.
  const brook = await page.locator('.map-terrain g path').last().elementHandle();
  await drag(page, stored, [700, 300]);
  expect(await at('Mill')).toEqual([700, 300]);
  // The page gets a fresh copy with the same content. The old place of the mill has to win over
  // the dragged one, while the brook stays untouched.
  await change(frame);
  expect(await at('Mill')).toEqual(stored);
  expect(await brook?.evaluate((path) => path.isConnected)).toBe(true);
});
