import { afterAll, expect, test } from 'vitest';
import { faultsOf } from './faultsOf';
import { closeGallery, EXHIBITS, openGallery } from './gallery/openGallery';

afterAll(closeGallery);

test.each(['dark', 'light'])('no piece of the kit keeps anybody out in the %s theme', async (theme) => {
  const faults: string[] = [];
  for (const exhibit of EXHIBITS) {
    const page = await openGallery(exhibit, { theme });
    faults.push(...(await faultsOf(page, exhibit)));
    await page.close();
  }

  const long = await openGallery('lists', { theme, rows: '500', box: '' });
  await long.getByRole('button', { name: 'Select all' }).click();
  faults.push(...(await faultsOf(long, 'a long list')));
  const names = await openGallery('names', { theme });
  await names.getByRole('combobox', { name: 'Rival' }).click();
  faults.push(...(await faultsOf(names, 'an open choice')));
  const records = await openGallery('records', { theme });
  await records.getByRole('button', { name: 'Add new' }).click();
  faults.push(...(await faultsOf(records, 'a dialog of tabs')));
  expect(faults).toEqual([]);
});
