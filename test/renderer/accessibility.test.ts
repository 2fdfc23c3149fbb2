import { afterAll, expect, test } from 'vitest';
import { listSectionsForBook } from '../../src/main/db/queries/sections/sections';
import { NAV_ENTRIES } from '../../src/shared/types/navChrome';
import { backendWith } from './bookBackend';
import { faultsOf } from './faultsOf';
import { closeBrowser, openPage } from './kit';
import { emptyShelf, standIn, task } from './standIn';

afterAll(closeBrowser);

const ROUTES = [
  ...NAV_ENTRIES.map(({ route }) => route),
  '/chapter/:chapterId',
  '/writers-room/:chapterId',
  '/settings',
];

test.each(['dark', 'light'] as const)('no page keeps anybody out in the %s theme', async (theme) => {
  const { bookId, answers } = backendWith(
    { Harbour: 'Fog lay on the quay.\n\n'.repeat(60), Ford: '' },
    { 'task:list': () => [task({})] },
    { theme },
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
    expect(await page.getByText('There is no page at this address.').isVisible(), route).toBe(route === '/nowhere');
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

  const shelf = emptyShelf();
  const first = await openPage(standIn({ ...shelf, look: { ...shelf.look, theme } }));
  faults.push(...(await faultsOf(first.page, 'the first start')));
  await first.page.close();
  expect(faults).toEqual([]);
});
