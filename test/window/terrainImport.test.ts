import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Dialogs, startApplication } from './kit';

const DRAWING = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">
  <g id="coastline"><path d="M10 10 L90 10 L90 90 L10 90 Z" /></g>
  <g id="rivers"><path d="M20 20 L40 45 L60 80" /><path d="M70 20 L75 60" /></g>
</svg>`;

test('an import writes the layers that are ticked and the control points that were previewed', async () => {
  const application = await startApplication();
  onTestFinished(application.close);
  const { page, userDataFolder } = application;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const go = (route: string) => page.evaluate((hash) => Object.assign(location, { hash }), route);
  async function load(name: string): Promise<void> {
    const drawing = join(userDataFolder, name);
    writeFileSync(drawing, DRAWING);
    await button('Load map sources…').click();
    await (await Dialogs.of(page)).typePath(drawing);
  }

  await page.evaluate(() => taleweft.series.create({ name: 'The Salt Road', description: '' }));
  await go('/terrain-import');
  await page.getByLabel('New root frame name').fill('Westmarch');
  await page.getByLabel('Globe lat').fill('north');
  await button('Create').click();
  await page.getByText('Globe lat/lon must be numeric (or left blank).').waitFor();
  await page.getByLabel('Globe lat').fill('');
  await button('Create').click();
  await load('eastmarch.svg');
  await page.getByLabel('rivers').uncheck();

  // The main process remembers what was loaded and unticked, and the page doesn't.
  await go('/settings');
  await button('Preview').waitFor({ state: 'detached' });
  await page.evaluate(() => taleweft.terrain.createFrame({ name: 'Ark', frameKind: 'vessel' }));
  await go('/terrain-import');
  const target = page.getByRole('combobox', { name: 'Target frame' }).locator('option:checked');
  await expect.poll(() => target.allTextContents()).toEqual(['Westmarch (region)']);
  await load('westmarch.svg');
  expect(await page.getByLabel('rivers').isChecked()).toBe(true);

  await page.getByLabel('import X of point 2').fill('0');
  await button('Preview').click();
  await button('Commit import').click();
  await page.getByText('Commit refused: the control-point registration is degenerate').waitFor();

  await page.getByLabel('import X of point 2').fill('');
  expect([await button('Preview').isDisabled(), await button('Commit import').isDisabled()]).toEqual([true, true]);
  await page.getByLabel('import X of point 2').fill(' 100 ');
  await button('Preview').click();
  await button('Commit import').click();
  expect(await page.getByText('Terrain features written').locator('+ dd').textContent()).toBe('3');
  await button('Seed membership from containment').click();
  await page.getByText('Assigned 0 · positioned 0 · unpositioned 0').waitFor();

  await button('Take back…').click();
  await page.getByText('3 terrain features and 0 places will leave this frame.').waitFor();
  await button('Take back').click();
  await page.getByText('Took 3 terrain features and 0 places off this frame.').waitFor();
  expect(await button('Commit import').isDisabled()).toBe(true);
});
