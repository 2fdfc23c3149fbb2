import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { Dialogs, startApplication } from './kit';

test('typing in a dialog survives Ctrl+R and the way back, and goes on where it was', async () => {
  const { page, close } = await startApplication();
  const dialogs = await Dialogs.of(page);
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await page.getByRole('button', { name: 'Dashboard' }).click();
  await page.getByRole('button', { name: 'Create your first story' }).click();
  await page.keyboard.type('The Salt');

  await page.keyboard.press('Control+r');
  expect(await dialogs.title()).toBe('Discard what you typed?');
  await dialogs.press('Keep typing');
  await dialogs.closed();
  await page.keyboard.type(' Road');
  const question = page.getByRole('dialog', { name: 'Discard what you typed?' });
  await page.evaluate(() => history.back());
  await question.getByRole('button', { name: 'Keep typing' }).click();
  expect(await page.getByLabel('Display name').inputValue()).toBe('The Salt Road');

  await page.evaluate(() => history.back());
  await question.getByRole('button', { name: 'Discard' }).click();
  await page.getByRole('heading', { name: 'Settings' }).waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
  await close();
});

test("nothing that was typed on the sheet stays in the browser's profile", async () => {
  const { page, ended, userDataFolder } = await startApplication();
  await page.getByRole('button', { name: 'Create your first story' }).click();
  await page.keyboard.type('The Salt Road\n');
  await page.getByRole('button', { name: '+ Book' }).click();
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: '+ Chapter' }).click();
  await page.keyboard.type('Harbour\n');
  await page.getByRole('main').getByText('Harbour').click();
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  const word = 'quaysidesecret';
  for (const label of ['Chapter title', 'What this chapter is for', 'Prose']) {
    await page.getByLabel(label).pressSequentially(word);
  }
  // The browser notes the state of a form after a second, or five when unseen, and writes it down 2.5 seconds later.
  await wait(8000);
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('button', { name: 'Edit', exact: true }).waitFor();
  await page.close({ runBeforeUnload: true });
  await ended;

  const holders = readdirSync(join(userDataFolder, 'window'), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))
    .filter((file) => (['utf8', 'utf16le'] as const).some((code) => readFileSync(file).includes(word, 0, code)));
  expect(holders).toEqual([]);
  rmSync(userDataFolder, { recursive: true, force: true, maxRetries: 5 });
});
