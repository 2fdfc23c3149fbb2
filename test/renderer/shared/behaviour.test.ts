import { expect, test } from 'vitest';
import { UNCHOSEN_REFUSAL_MARK } from '../../../src/shared/ai/constants';
import { openGallery } from '../gallery/openGallery';

declare const calls: { what: string; end(failure?: string): void }[];

async function openExhibit() {
  const page = await openGallery('behaviour');
  return {
    page,
    button: (name: string) => page.getByRole('button', { name, exact: true }),
    asked: () => page.evaluate(() => calls.map(({ what }) => what)),
    end: (place: number, failure?: string) =>
      page.evaluate(([at, why]) => calls[at]?.end(why), [place, failure] as const),
  };
}

test('one read is under way, only the newest waits, and a failure keeps what was read', async () => {
  const { page, button, asked, end } = await openExhibit();
  await page.getByText('Nothing found.').waitFor();
  await page.getByLabel('Query').pressSequentially('salt');
  expect(await asked()).toEqual(['s']);
  await end(0);
  await expect.poll(asked).toEqual(['s', 'salt']);
  expect(await page.getByText('Done: s').count()).toBe(0);

  await end(1, 'The file is damaged.');
  await page.getByText('The file is damaged.').waitFor();
  expect(await page.getByText('Nothing found.').count()).toBe(0);
  await button('Try again').click();
  await end(2);
  await page.getByText('Done: salt').waitFor();
  await page.getByLabel('Query').fill('road');
  await end(3, 'The file is damaged.');
  await page.getByText('The file is damaged.').waitFor();
  expect(await page.getByText('Done: salt').count()).toBe(1);
});

test('each row is busy and fails by itself, and a refusal is told from a failure', async () => {
  const { page, button, asked, end } = await openExhibit();
  const row = (name: string) => page.getByRole('region', { name });
  await row('Mara').getByRole('button').dblclick();
  await row('Varrick').getByRole('button', { name: 'Read', exact: true }).click();
  await button('Sending…').press('Enter');
  expect(await asked()).toEqual(['Mara', 'Varrick']);

  await end(1, 'The disk is full.');
  await row('Varrick').getByText('Reading failed: The disk is full.').waitFor();
  expect(await row('Mara').innerText()).toBe('Reading…');
  await end(0, `Taleweft ${UNCHOSEN_REFUSAL_MARK}.`);
  await row('Mara').getByText('Reading stopped — Taleweft').waitFor();
  expect(await button('Choose an AI').count()).toBe(1);
});

test('a field that commits sends a change once, and follows a value from outside', async () => {
  const { page, button, asked } = await openExhibit();
  const trade = page.getByLabel('Trade');
  await trade.press('Tab');
  await trade.fill('captain');
  await trade.press('Enter');
  await button('Change from outside').click();
  expect(await trade.inputValue()).toBe('smuggler');
  expect(await asked()).toEqual(['captain']);
});

test('in an editor a tab keeps its typing, and “Sure?” takes neither a double click nor an Escape for yes', async () => {
  const { page, button, asked } = await openExhibit();
  await button('Edit').click();
  await page.keyboard.type('Fog.');
  await page.getByRole('tab', { name: 'More' }).click();
  await button('Remove').dblclick();
  await button('Sure?').press('Escape');
  expect(await asked()).toEqual([]);
  await button('Remove').click();
  await button('Sure?').click();
  expect(await asked()).toEqual(['remove']);

  await page.getByRole('tab', { name: 'Text' }).click();
  expect(await page.getByLabel('Draft').inputValue()).toBe('Fog.');
});
