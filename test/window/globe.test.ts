/*
 * Works on the map page as an author would, over a story seeded into the database before the
 * application starts. One application and one page serve the whole sequence, so links, places and
 * the open tab carry over from test to test, and the order matters. Helpers change the route, find
 * buttons and markers and turn positions in the drawing into mouse actions, while stored values
 * are read through the window's API. The model gives one fixed relation and can be held back by
 * replacing modelIsFree.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startOnSeries } from '../../bench/kit/startOnSeries';
import { closeDatabase, initDatabase } from '../../src/main/db/database';
import { writeWholeEvent } from '../../src/main/db/queries/timeline/storyEvents';
import { seedChoreographyDemoSpine } from '../../src/main/services/audits/seedChoreographyDemo';
import { heldBack } from '../renderer/kit';
import { type Application, newFolder } from './kit';
import { startProviders } from './providers';

const MODEL = 'qwen2.5:7b';
/**
 * Read as: Old Mill lies to the east of Gull Rock. The first test checks this by comparing the
 * longitudes.
 */
const RELATIONS = [{ from_ref: 'Old Mill', to_ref: 'Gull Rock', relation_kind: 'direction', bearing: 'east' }];

/** The demo story, and after it Ivo at words that name no place. */
function writeStory(dbPath: string): void {
  initDatabase(dbPath);
  seedChoreographyDemoSpine();
  for (const [at, setting] of ['the quay at dusk', 'a dark cellar', 'a long beach'].entries()) {
    const participants = [
      { entityKind: 'character', entityRef: 'Ivo', role: 'present' },
      { entityKind: 'location', entityRef: setting, role: 'setting' },
    ] as const;
    // Ivo's scenes get the positions 8, 9 and 10 in the story. Their three settings are what the
    // tab 'Movers 3' counts at the start.
    writeWholeEvent({ id: `ivo ${at}`, seqIndex: 8 + at, title: `Ivo in ${setting}`, description: '', participants });
  }
  // Lets go of the database, which this process had opened itself, so that the application has it
  // to itself.
  closeDatabase();
}

let application: Application;
let page: Page;
/** The model answers when this has settled. */
let modelIsFree = Promise.resolve();

beforeAll(async () => {
  const { environment, stop } = await startProviders({
    localModels: { [MODEL]: { context: 131_072, capabilities: ['completion', 'tools'] } },
    // modelIsFree is read anew for each question, so a test can put another promise there before
    // it starts a derivation.
    answer: () => modelIsFree.then(() => ({ json: { relations: RELATIONS } })),
  });
  application = await startOnSeries(newFolder(), writeStory, environment);
  ({ page } = application);
  page.setDefaultTimeout(15_000);
  // The clicks on the globe are given in pixels from its middle, so they depend on this size.
  await page.setViewportSize({ width: 1400, height: 900 });
  await page.getByText('connected', { exact: true }).waitFor();
  await page.evaluate(async (model) => {
    await taleweft.models.set('ollama', { triage: model, extraction: model, escalation: model });
    await taleweft.ingestProvider.set('ollama');
    for (const name of ['Gull Rock', 'Old Mill']) await taleweft.writing.createLocation({ name });
  }, MODEL);
  // Vitest runs a function returned from beforeAll as clean-up, which stops the provider at the
  // end.
  return stop;
});
afterAll(() => application.close());

/**
 * Sets only the fragment of the address, so the route changes without loading the document anew.
 */
const go = (route: string) => page.evaluate((hash) => Object.assign(location, { hash }), route);
const button = (name: string | RegExp) => page.getByRole('main').getByRole('button', { name, exact: true }).first();
const press = (name: string | RegExp) => button(name).click();
const tab = (name: string | RegExp) => page.getByRole('tab', { name });
const see = (text: string | RegExp) =>
  page.getByRole('main').getByText(text).filter({ visible: true }).first().waitFor();
const mark = (kind: 'place' | 'mover', name: string) =>
  page.locator(`.map-${kind}`, { hasText: name }).locator('.map-shape');
const stored = (name: string) =>
  page.evaluate(async (wanted) => (await taleweft.map.assemble()).places.find((place) => place.name === wanted), name);

async function middleOf(shape: Locator): Promise<[x: number, y: number]> {
  // A shape that is not drawn has no box, and its middle then comes out as 0, 0.
  const { x = 0, y = 0, width = 0, height = 0 } = (await shape.boundingBox()) ?? {};
  return [x + width / 2, y + height / 2];
}

/** So many pixels from the middle of the drawing. */
async function clickGlobe(dx: number, dy: number): Promise<void> {
  const [x, y] = await middleOf(page.locator('.map-surface'));
  await page.mouse.click(x + dx, y + dy);
}

async function drag(from: Locator, [x, y]: [number, number]): Promise<void> {
  await page.mouse.move(...(await middleOf(from)));
  await page.mouse.down();
  // Moves in many small steps and halts 20 pixels short before going on to the target, so the page
  // gets a run of movements, as from a hand, and not a single jump.
  await page.mouse.move(x - 20, y, { steps: 5 });
  await page.mouse.move(x, y, { steps: 2 });
  await page.mouse.up();
}

test('an author links settings, derives the map, places places, and drops a character on one', async () => {
  await go('/map');
  // The number on the tab counts down as words are linked: from 3 to 2 by choosing a place from
  // the list, and to 1 by dropping Ivo on a place.
  await tab('Movers 3').click();
  await press('Connect these words…');
  await page.getByLabel('Place for “the quay at dusk”').click();
  await page.getByRole('option', { name: 'Marram Bay' }).click();
  await page
    .getByRole('listitem')
    .filter({ hasText: 'the quay at dusk' })
    .getByRole('button', { name: 'Link' })
    .click();

  await tab('Movers 2').click();
  await drag(
    page.getByRole('tabpanel').getByRole('button', { name: 'Ivo' }).first(),
    await middleOf(mark('place', 'Sunderfell')),
  );
  await press('Teach it that these words mean Sunderfell');
  await tab('Movers 1').waitFor();

  await press('Re-derive');
  await see('Not on the globe (3)');

  await press('Gull Rock');
  // This point lies about 441 pixels from the middle, outside the globe. The refusal must leave
  // Gull Rock selected for placing, since the next click, about 120 pixels from the middle, sets
  // it down without choosing it again.
  await clickGlobe(-370, -240);
  await see('That was beside the globe.');
  await clickGlobe(-80, -90);
  await press('Mark as canon');
  await button('Mark as provisional').waitFor();
  // With Gull Rock fixed, the relation has a point to start from and Old Mill can be derived too.
  // Two places leave the list, so 3 becomes 1.
  await press('Re-derive');
  await see('Not on the globe (1)');
  const [rock, mill] = [await stored('Gull Rock'), await stored('Old Mill')];
  // A place without a longitude becomes NaN here, and the comparison then fails.
  expect(mill?.lon).toBeGreaterThan(Number(rock?.lon));

  await tab('Movers 1').click();
  // The other way to drop a character: one click picks Ivo up, and a click on the place puts him
  // there.
  await page.getByRole('tabpanel').getByRole('button', { name: 'Ivo' }).click();
  await page.mouse.click(...(await middleOf(mark('place', 'Gull Rock'))));
  await press('Create a scene — Ivo at Gull Rock');
  await page.getByLabel('Title', { exact: true }).fill('Ivo lands');
  // Going to another tab and back must not lose the title typed into the new scene.
  await tab('Audit').click();
  await tab('Timeline').click();
  await press('Create scene');
  await see('Ivo lands');
});

test('she plays the story, and follows a finding to its scene', async () => {
  const scrubber = page.getByRole('slider', { name: 'Scrub story-time' });
  await press('↺ Reset');
  // Vertical position on the screen, which grows downwards. Playing has to carry Wren more than 2
  // pixels up from here.
  const [, setOutAt] = await middleOf(mark('mover', 'Wren'));
  await press('▶ Play');
  await expect
    .poll(async () => (await middleOf(mark('mover', 'Wren')))[1], { timeout: 20_000 })
    .toBeLessThan(setOutAt - 2);
  await press('Pause');

  await tab('Audit').click();
  await press(/^Movement findings now live/);
  await press(/Corvin surfaces at Cinderpeak — /);
  await button('Cancel').waitFor();
  // Opening the finding must also move the story's time to the scene it is about.
  expect(await scrubber.inputValue()).toBe('6');
  await press('Cancel');
});

test('addresses lead to a place, and a marker shows what is stored', async () => {
  await page.evaluate(() => taleweft.writing.createLocation({ name: 'Salt Stair' }));
  await go('/map?tray=open&locate=Marram');
  await expect.poll(() => page.getByLabel('Search locations').inputValue()).toBe('Marram');

  await go('/map?placeBible=Salt%20Stair');
  await see('Click the globe where Salt Stair lies.');
  await clickGlobe(60, 120);
  await button('Mark as canon').waitFor();

  await clickGlobe(0, -130);
  await page.getByLabel('New Location name').fill('Skerry');
  // Leaving with a half-typed name brings up a question. Staying must keep the name, since Create
  // is pressed without typing it again.
  for (const name of ['Lexicon', 'Keep typing']) await page.getByRole('button', { name }).click();
  await press('Create');
  await button('Remove this new Location').waitFor();

  const before = await middleOf(mark('place', 'Skerry'));
  // Removes the place past the page, so that its marker is still drawn. Dragging it then has to
  // end in a message and in the marker's removal.
  await page.evaluate(async (id) => taleweft.map.removeNewPlace(id), String((await stored('Skerry'))?.id));
  await drag(mark('place', 'Skerry'), [before[0] + 60, before[1]]);
  await see('That place is no longer on the map');
  await mark('place', 'Skerry').waitFor({ state: 'detached' });

  await go('/map?place=Cinderpeak');
  await see('33.87° S, 151.21° E');
  await mark('place', 'Cinderpeak').waitFor();
});

test('a derivation outlasts a visit to another page, and leaves alone what she types meanwhile', async () => {
  // Swapped in before the button is pressed, so the derivation stays open until model.arrive() is
  // called.
  const model = heldBack();
  modelIsFree = model.until;
  await press('Re-derive');
  await page.getByRole('menuitem', { name: /^Keep my/ }).click();
  // The button that started the work must hold the focus while it runs, so that someone using the
  // keyboard does not lose her place.
  await button('Deriving…').and(page.locator(':focus')).waitFor();
  await go('/settings');
  await button('Deriving…').waitFor({ state: 'detached' });
  await go('/map?locate=Gull');
  // The page was left and opened anew, and still has to show the derivation that is running.
  await button('Deriving…').waitFor();

  await button('Inspector').press('Enter');
  await page.locator('aside :focus').waitFor();
  // Typed but not saved. The result that arrives next draws on new data and must not overwrite the
  // field.
  await page.getByLabel(/^Latitude/).fill('12');
  model.arrive();
  await see(/^Derived \d+ places/);
  await button('Re-derive').waitFor();
  expect(await page.getByLabel(/^Latitude/).inputValue()).toBe('12');
});

test('with large text in a small window the page scrolls no further than it is wide', async () => {
  await page.setViewportSize({ width: 1024, height: 700 });
  await page.evaluate(() => taleweft.appearance.set({ textScale: 150 }));
  await go('/map');
  await page.reload();
  // The number on the tab shows that the page has its findings, so the width is measured on the
  // filled page.
  await tab(/^Audit \d/).waitFor();
  const { scrollWidth, clientWidth } = await page
    .getByRole('main')
    .evaluate(({ scrollWidth, clientWidth }) => ({ scrollWidth, clientWidth }));
  // Content wider than its box makes scrollWidth the larger of the two, so equality means no
  // scrolling sideways.
  expect(scrollWidth).toBe(clientWidth);
});
