import { afterAll, describe, expect, test } from 'vitest';
import { faultsOf } from '../faultsOf';
import { closeGallery, EXHIBITS, openGallery } from '../gallery/openGallery';

afterAll(closeGallery);

const OPENED = [
  { what: 'a long list', exhibit: 'lists', asked: { rows: '500', box: '' }, role: 'button', name: 'Select all' },
  { what: 'an open choice', exhibit: 'names', asked: {}, role: 'combobox', name: 'Rival' },
  { what: 'a dialog of tabs', exhibit: 'records', asked: {}, role: 'button', name: 'Add new' },
] as const;

describe.each(['dark', 'light'])('no piece of the kit keeps anybody out in the %s theme', (theme) => {
  test.each(EXHIBITS)('%s', async (exhibit) => {
    const page = await openGallery(exhibit, { theme });
    expect(await faultsOf(page, exhibit)).toEqual([]);
    await page.close();
  });

  test.each(OPENED)('$what', async ({ what, exhibit, asked, role, name }) => {
    const page = await openGallery(exhibit, { theme, ...asked });
    await page.getByRole(role, { name }).click();
    expect(await faultsOf(page, what)).toEqual([]);
    await page.close();
  });
});
