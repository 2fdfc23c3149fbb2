/*
 * Plays one long session with the local map in a window of its own: a country is mapped, a town
 * nested in it, places are dragged, a vessel is sent to a stop, and frames are deleted again. Each
 * stage builds on the places and frames the earlier ones left, so the order matters. The page is
 * worked through its controls, while results are often read back from storage through the page's
 * API, since a marker can move on screen without its new position being stored.
 */
import type { Locator } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startApplication } from './kit';

/** Two harbours on either side of the 180th meridian, and a ship. */
async function plantStory(): Promise<void> {
  // This function is sent to the page as source text, so it can use the page's globals but nothing
  // imported or declared in this file.
  await taleweft.series.create({ name: 'The Salt Road', description: '' });
  await taleweft.map.createPlaceAtPoint({ name: 'Nadi', lat: -17.8, lon: 177.8 });
  // Nadi and Taveuni are 2.25 degrees apart across the meridian (2.2 on one side, 0.05 on the
  // other), though their plain numbers differ by 357.75. A map that ignored this would draw
  // Taveuni far to the left of Nadi.
  await taleweft.map.createPlaceAtPoint({ name: 'Taveuni', lat: -16.85, lon: -179.95 });
  await taleweft.writing.createLocation({ name: 'the deck of the Mongolia' });
  await taleweft.timeline.mintCharacters(['Mara']);
  for (const [seqIndex, place] of ['Nadi', 'Taveuni', 'the deck of the Mongolia'].entries()) {
    const participants = [
      { entityKind: 'character' as const, entityRef: 'Mara', role: 'present' },
      { entityKind: 'location' as const, entityRef: place, role: null },
    ];
    await taleweft.timeline.createEvent({ title: `At ${place}`, seqIndex, participants });
  }
}

async function middleOf(element: Locator): Promise<[number, number]> {
  // An element that is not visible has no box and gives [0, 0], so it does not fail here but in
  // the check that uses the numbers.
  const { x = 0, y = 0, width = 0, height = 0 } = (await element.boundingBox()) ?? {};
  return [x + width / 2, y + height / 2];
}

test('an author maps a country, nests a town in it, sails a vessel and plays the story', async () => {
  const application = await startApplication();
  // Runs after a failure too. It can be passed without its object because close does not use
  // "this".
  onTestFinished(application.close);
  const { page } = application;
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  const map = page.locator('[data-map=local]');
  const marker = (kind: string, name: string) => page.locator(`.map-${kind}`, { hasText: name }).locator('.map-shape');
  const opened = (name: string) => page.locator('nav [aria-current]', { hasText: name }).waitFor();
  const stored = async (name: string) =>
    (await page.evaluate(() => taleweft.map.assemble())).places.find((place) => place.name === name);
  async function choose(label: string, option: string): Promise<void> {
    await page.getByRole('combobox', { name: label, exact: true }).click();
    await page.getByRole('option', { name: option }).first().click();
  }
  async function makeLocation(name: string): Promise<void> {
    await map.click({ position: { x: 80, y: 160 } });
    await page.getByLabel('New Location name').fill(name);
    await page.keyboard.press('Enter');
    await page.getByText(`Created ${name} here`).waitFor();
    const [x] = await middleOf(marker('place', name));
    // A precision of -1 allows a difference of less than 5 pixels, so between 75 and 85.
    expect(x - ((await map.boundingBox())?.x ?? 0), 'it stays where it was put').toBeCloseTo(80, -1);
  }
  async function dragSouth(name: string): Promise<void> {
    const [x, y] = await middleOf(marker('place', name));
    await page.mouse.move(x, y);
    await page.mouse.down();
    // Screen y grows downwards, so 30 pixels more means a lower latitude. The map has to be in
    // edit mode.
    await page.mouse.move(x, y + 30, { steps: 3 });
    await page.mouse.up();
  }
  async function deleteFrame(): Promise<void> {
    await button('More for this frame').click();
    await page.getByRole('menuitem', { name: 'Delete this frame…' }).click();
    await button('Delete').click();
  }

  await page.evaluate(plantStory);
  await button(/^Frames/).click();
  await button('New basemap…').click();
  await page.getByLabel('Search basemaps').fill('fiji');
  await button(/^Fiji/).click();
  // The ship's deck was created without coordinates, so it is not among the positioned places.
  await page.getByText('2 of your 2 positioned places adopted').waitFor();
  // The card of the finished task takes room from the map.
  await page.getByRole('region', { name: 'Background tasks' }).getByLabel('Dismiss').click();
  await button('Dismiss').click();
  // Measured once the cards are gone, because the map's size decides where markers stand. The
  // playback checks below compare against these numbers.
  const [nadi, taveuni] = [await middleOf(marker('place', 'Nadi')), await middleOf(marker('place', 'Taveuni'))];
  expect(taveuni[0] - nadi[0]).toBeGreaterThan(40);

  await button('▶ Play').click();
  await expect.poll(async () => (await middleOf(marker('mover', 'Mara')))[0]).toBeGreaterThan(nadi[0] + 10);
  // Mara's second scene is at Taveuni, so her marker has to end up there.
  await button('Next ▶').click();
  await expect.poll(async () => (await middleOf(marker('mover', 'Mara')))[0]).toBeCloseTo(taveuni[0], -1);

  // A ship would take her places along.
  await page.getByLabel('Frame kind').selectOption('vessel');
  await page.getByText('that you gave to 2 places here').waitFor();
  await button('Cancel').click();
  expect(await page.getByLabel('Frame kind').inputValue()).toBe('region');

  await button('Edit').click();
  await dragSouth('Nadi');
  await expect.poll(async () => (await stored('Nadi'))?.lat).toBeLessThan(-17.9);

  await button('Create nested town here').click();
  await page.getByLabel('New town name').fill('Old Town');
  await page.keyboard.press('Enter');
  await page.locator('.map-child .map-label', { hasText: 'Old Town' }).click();
  await opened('Old Town · town');
  await makeLocation('The Anchor');
  await button('Fiji').click();
  await opened('Fiji');

  // Its sign covers Nadi, in which it lies.
  await dragSouth('Nadi');
  const nested = () => page.evaluate(async () => (await taleweft.frame.list()).find(({ name }) => name === 'Old Town'));
  // The town hangs on Nadi's position, so the second drag has to take both along. Its anchor holds
  // a latitude here and must equal Nadi's exactly.
  await expect.poll(async () => (await nested())?.anchorTy).toBeLessThan(-18);
  expect((await nested())?.anchorTy).toBe((await stored('Nadi'))?.lat);

  // A frame with another inside it stays, until that one is moved out.
  await deleteFrame();
  await page.getByLabel('Move Old Town to').selectOption('Out to the globe');
  await page.getByText('Moved “Old Town” out to the globe. It kept its position on the globe.').waitFor();
  await page.locator('.map-child').waitFor({ state: 'detached' });

  // A drag that can't be stored doesn't stay: this place has left the frame behind the page's back.
  const placeId = (await stored('Taveuni'))?.id ?? '';
  // The id is handed over as an argument because the function runs in the page and cannot see this
  // test's variables.
  await page.evaluate((placeId) => taleweft.map.assignPlaceToFrame({ placeId }), placeId);
  await dragSouth('Taveuni');
  await marker('place', 'Taveuni').waitFor({ state: 'detached' });

  await page.getByRole('tab', { name: 'Vessels' }).click();
  await page.getByLabel(/^Promote .*Mongolia/).check();
  await button('Make 1 a vessel').click();
  await opened('Mongolia · vessel');
  await page.getByRole('tab', { name: 'Inspector' }).click();
  await makeLocation('Saloon');
  await page.getByText('Certainty').waitFor();
  await page.keyboard.press('Escape');
  await choose('Place', 'Taveuni');
  await button('Add stop').click();
  await button('Remove the stop at Taveuni').waitFor();
  // The saloon was made aboard and never given coordinates. It takes its longitude from the ship,
  // whose one stop is Taveuni at -179.95.
  expect((await stored('Saloon'))?.lon).toBeCloseTo(-179.95);

  await choose('Open frame', 'Old Town');
  await opened('Old Town');
  await deleteFrame();
  // The one place is The Anchor, made inside the town earlier.
  await page.getByText('Deleted “Old Town”. 1 place released to the globe (1 you had positioned').waitFor();
  await opened('Fiji');

  await choose('Find a place on this map', 'Nadi');
  await button('Remove from this map').click();
  await button('Its position here is lost. Sure?').click();
  await page.getByText('Removed Nadi from this map. It stays in your story.').waitFor();
  // An empty list also proves that Nadi still exists; a deleted place would give undefined and
  // fail.
  expect((await stored('Nadi'))?.frames).toEqual([]);

  await page.evaluate(() => taleweft.series.create({ name: 'Another', description: '' }));
  await page.getByText('This series has none yet.').waitFor();
  // The address changes a moment before the page draws what follows from it.
  const shown = async () => [new URL(page.url()).hash, await page.getByRole('alert').allInnerTexts()];
  // Both are polled together: the frame has to be gone from the address, and no alert may be left
  // on the page.
  await expect.poll(shown).toEqual(['#/local-map', []]);

  // A plan's sign at the edge of the map has its name on the other side.
  const harbour = await page.evaluate(() => taleweft.terrain.createFrame({ name: 'Harbour', frameKind: 'town' }));
  await page.evaluate(async (parentFrameId) => {
    // The index serves as the horizontal anchor, so the west gate lies at 0 and the east gate at
    // 1, where a label on its right would run off the map.
    for (const [anchorTx, name] of ['The West Gate House', 'The East Gate House'].entries()) {
      await taleweft.frame.createChild({ name, frameKind: 'battlemap', parentFrameId, anchorTx, anchorTy: 0 });
    }
    location.hash = `/local-map?frame=${parentFrameId}`;
  }, String(harbour?.id));
  const sign = await page.locator('.map-child .map-label', { hasText: 'East' }).boundingBox();
  const drawing = await map.boundingBox();
  // A missing box turns into NaN, which fails the comparison instead of passing unnoticed.
  expect(Number(sign?.x) + Number(sign?.width)).toBeLessThanOrEqual(Number(drawing?.x) + Number(drawing?.width));
});
