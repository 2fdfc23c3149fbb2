import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startOnSeries } from '../../bench/kit/startOnSeries';
import { closeDatabase, initDatabase } from '../../src/main/db/database';
import { listSectionsForBook } from '../../src/main/db/queries/sections/sections';
import { seedChoreographyDemoSpine } from '../../src/main/services/audits/seedChoreographyDemo';
import { Dialogs, newFolder } from '../window/kit';
import { backendWith } from './bookBackend';
import { faultsOf } from './faultsOf';
import { openGallery } from './gallery/openGallery';
import { openPage } from './kit';
import { ROUTES } from './routes';
import { emptyShelf, standIn, task } from './standIn';

test('no page keeps anybody out', async () => {
  const { bookId, answers } = backendWith(
    { Harbour: 'Fog lay on the quay.\n\n'.repeat(60), Ford: '' },
    { 'task:list': () => [task({})] },
  );
  const chapterId = listSectionsForBook(bookId)[0]?.id ?? '';
  const { page } = await openPage(answers);
  await page.getByRole('navigation').getByRole('button', { name: 'The Salt Road' }).click();
  async function visit(route: string): Promise<void> {
    const address = route.replace(':chapterId', chapterId);
    expect(address, 'a route with a parameter needs a record to show').not.toContain(':');
    const before = await page.locator('main').innerText();
    await page.goto(`/#${address}`);
    await expect.poll(() => page.locator('main').innerText()).not.toBe(before);
  }

  const faults: string[] = [];
  for (const route of ['/nowhere', ...ROUTES]) {
    await visit(route);
    // The first of them may still have to be loaded.
    const isNowhere = () => page.getByText('There is no page at this address.').isVisible();
    await expect.poll(isNowhere, { message: route }).toBe(route === '/nowhere');
    faults.push(...(await faultsOf(page, route)));
  }
  await visit('/chapter/:chapterId');
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await page.keyboard.type('Rain. ');
  faults.push(...(await faultsOf(page, 'the editor')));
  await page.getByRole('article').getByRole('button', { name: 'Cancel' }).first().click();
  await page.getByRole('dialog').waitFor();
  faults.push(...(await faultsOf(page, 'its question')));
  await page.close();

  const first = await openPage(standIn(emptyShelf()));
  faults.push(...(await faultsOf(first.page, 'the first start')));
  expect(faults).toEqual([]);
});

const DRAWN_PAGES = {
  '/graph': 'Knowledge Graph',
  '/timeline': 'Timeline',
  '/map': 'Globe',
  '/local-map': 'Frames',
  '/terrain-import': 'Terrain Import',
};
const ISLAND = '<svg viewBox="0 0 9 9"><g id="coastline"><path d="M1 1 L8 1 L8 8 Z" /></g></svg>';

// Above, nobody answers these pages, and they show their failures. Here the program itself does.
test('nor do the pages that draw, full or empty, on any of their tabs', async () => {
  const application = await startOnSeries(newFolder(), (dbPath) => {
    initDatabase(dbPath);
    seedChoreographyDemoSpine();
    closeDatabase();
  });
  onTestFinished(application.close);
  const { page, userDataFolder } = application;
  const main = page.getByRole('main');
  const faults: string[] = [];

  async function check(where: string): Promise<void> {
    // The program answers in order, so by this answer the page has what it asked for.
    await page.evaluate(() => taleweft.map.assemble());
    faults.push(...(await faultsOf(page, where)));
  }
  async function visitAll(state: string): Promise<void> {
    for (const [route, name] of Object.entries(DRAWN_PAGES)) {
      await page.evaluate((hash) => Object.assign(location, { hash }), route);
      await main.getByRole('heading', { name, level: 1 }).waitFor();
      await check(`${state} ${route}`);
      for (const tab of (await main.getByRole('tab').all()).slice(1)) {
        await tab.click();
        await check(`${state} ${route}, ${await tab.innerText()}`);
      }
    }
  }

  await page.getByText('connected', { exact: true }).waitFor();
  await page.evaluate(() => taleweft.basemap.createCountry('826'));
  await visitAll('full');
  const island = join(userDataFolder, 'island.svg');
  writeFileSync(island, ISLAND);
  await main.getByRole('button', { name: 'Load map sources…' }).click();
  await (await Dialogs.of(page)).typePath(island);
  await main.getByRole('button', { name: 'Preview' }).click();
  await main.getByRole('button', { name: 'Commit import' }).click({ trial: true });
  await check('a previewed import');

  await page.evaluate(() => taleweft.series.create({ name: 'Empty', description: '' }));
  await page.getByText('Empty', { exact: true }).first().waitFor();
  await visitAll('empty');
  expect(faults).toEqual([]);
}, 240_000);

test('in high contrast, what is chosen or cited still stands out', async () => {
  async function groundOf(show: string, selector: string): Promise<string> {
    const page = await openGallery(show);
    await page.emulateMedia({ forcedColors: 'active' });
    const ground = await page
      .locator(selector)
      .first()
      .evaluate((element) => getComputedStyle(element).backgroundColor);
    await page.emulateMedia({ forcedColors: null });
    return ground;
  }
  const chosen = await groundOf('basics', '[role=radio][aria-checked=true]');
  expect(await groundOf('basics', '[role=radio][aria-checked=false]')).not.toBe(chosen);
  // One that lets the page through would leave its black words on black.
  expect(await groundOf('queue', 'mark')).not.toContain('rgba');
});
