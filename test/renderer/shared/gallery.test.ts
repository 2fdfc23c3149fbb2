import { expect, test } from 'vitest';
import { faultsOf } from '../faultsOf';
import { EXHIBITS, openGallery } from '../gallery/openGallery';

const OPENED = [
  { what: 'a long list', exhibit: 'lists', asked: { rows: '500', box: '' }, role: 'button', name: 'Select all' },
  { what: 'an open choice', exhibit: 'names', asked: {}, role: 'combobox', name: 'Rival' },
  { what: 'a dialog of tabs', exhibit: 'records', asked: {}, role: 'button', name: 'Add new' },
] as const;

test.each(EXHIBITS)('nothing in %s keeps anybody out', async (exhibit) => {
  const page = await openGallery(exhibit);
  expect(await faultsOf(page, exhibit)).toEqual([]);
});

test.each(OPENED)('nor does $what', async ({ what, exhibit, asked, role, name }) => {
  const page = await openGallery(exhibit, asked);
  await page.getByRole(role, { name }).click();
  expect(await faultsOf(page, what)).toEqual([]);
});
