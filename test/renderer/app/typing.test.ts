import { expect, test } from 'vitest';
import { openGallery } from '../gallery/openGallery';

async function openEditors() {
  const page = await openGallery('typing');
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  return { page, press, mara: page.getByLabel('Mara'), varrick: page.getByLabel('Varrick') };
}

test('one question stands for all editors, and a change of the query is a way out too', async () => {
  const { page, press, mara, varrick } = await openEditors();
  await mara.fill('pilot');
  await press('Another query');
  await page.getByText('“Mara” has changes that are not saved yet.').waitFor();
  await press('Keep typing');
  expect(page.url()).not.toContain('shown=');

  await varrick.fill('smuggler');
  await press('Another query');
  await page.getByText('“Mara” and “Varrick” have changes that are not saved yet.').waitFor();
  await press('Save');
  await page.waitForURL(/shown=/);
  expect(await page.getByText(/^Stored/).allTextContents()).toEqual(['Stored: pilot', 'Stored: smuggler']);
});

test('a field that is stored on leaving it is stored on the way back too', async () => {
  const { page, press } = await openEditors();
  await press('Another query');
  await page.getByLabel('Harbour').fill('Saltmouth');
  await page.evaluate('history.back()');
  await page.getByText('Kept: Saltmouth').waitFor();
  await expect.poll(() => page.url()).not.toContain('shown=');
});

test('another series is opened only after the answer', async () => {
  const { page, press, mara } = await openEditors();
  const switches: string[] = [];
  await page.exposeFunction('noteSwitch', (id: string) => switches.push(id));
  await page.evaluate('void (taleweft.series.switch = noteSwitch)');
  await mara.fill('pilot');
  await press('Another series');
  await press('Keep typing');
  await press('Another series');
  expect(switches).toEqual([]);
  await press('Discard');
  await expect.poll(() => switches).toEqual(['other']);
  expect(await mara.inputValue()).toBe('');
  await page.close();
});

test.each(['Broken content', 'Broken dialog'])('%s says so and leaves the typing behind it alone', async (opener) => {
  const { page, press, mara } = await openEditors();
  await mara.fill('pilot');
  await press(opener);
  await page.getByRole('dialog').getByText('This dialog could not be shown.').waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await mara.inputValue()).toBe('pilot');
});
