import { expect, test } from 'vitest';
import { openPage } from '../kit';
import { emptyShelf, standIn } from '../standIn';

test('a look is in force at once and stays when it cannot be stored; a notice changes only when it was', async () => {
  const shelf = emptyShelf();
  shelf.look.panelWidths.nav = 20;
  const stored: unknown[] = [];
  let notifyOnFinish = true;
  let isLocked = false;
  const storing = (change: unknown): void => {
    if (isLocked) throw new Error("Error invoking remote method 'any': Error: The settings are locked.");
    stored.push(change);
  };
  const { page } = await openPage(
    standIn(shelf, {
      'appearance:set': (changes) => {
        storing(changes);
        return shelf.look;
      },
      'notify:get': () => ({ notifyOnFinish }),
      'notify:set': (on) => {
        storing(on);
        notifyOnFinish = on === true;
        return { notifyOnFinish };
      },
    }),
  );
  // The rail takes no more than a part of the window.
  await page.setViewportSize({ width: 1920, height: 1080 });
  const root = page.locator('html');
  const rail = page.getByRole('complementary').first();
  const widthOf = async () => Math.round((await rail.boundingBox())?.width ?? 0);
  await page.getByRole('button', { name: 'Settings' }).click();

  await page.getByRole('radio', { name: '150%' }).click();
  expect(await widthOf()).toBe(20 * 24);
  await page.getByRole('radio', { name: 'Light' }).click();
  expect(await root.getAttribute('data-theme')).toBe('light');
  await page.getByRole('button', { name: 'Reset the panel widths' }).click();
  await page.getByText('Every panel has the width it came with.').waitFor();
  expect(await widthOf()).toBe(16 * 24);
  const notice = page.getByRole('checkbox');
  await notice.click();
  await expect.poll(() => notice.isChecked()).toBe(false);
  expect(stored).toMatchObject([{ textScale: 150 }, { theme: 'light' }, { panelWidths: { nav: 16 } }, false]);

  isLocked = true;
  await page.getByRole('radio', { name: 'Dark' }).click();
  await page.getByRole('region', { name: 'Appearance' }).getByText('The settings are locked.').waitFor();
  expect(await root.getAttribute('data-theme')).toBe('dark');
  await notice.click();
  await page.getByRole('region', { name: 'Notifications' }).getByText('The settings are locked.').waitFor();
  expect(await notice.isChecked()).toBe(false);
});
