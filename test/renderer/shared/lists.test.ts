import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openGallery } from '../gallery/openGallery';

async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}

/** The row that has the focus, the button in it, and whether the author can see it. */
const focusOf = (page: Page) =>
  page.evaluate(() => {
    const focused = document.activeElement as HTMLElement;
    const { x, y, width, height } = focused.getBoundingClientRect();
    const isSeen = focused.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    const row = focused.closest('li')?.querySelector('input')?.ariaLabel;
    return [row, focused.textContent, !isSeen && 'out of sight'].filter(Boolean).join(': ');
  });

const tick = (page: Page, name: string) => page.getByRole('checkbox', { name, exact: true });

test.each<[string, Record<string, string>]>([
  ['with the page', {}],
  ['in a box of its own', { box: '' }],
])('100,000 rows that scroll %s are worked off by keyboard', async (_, asked) => {
  const page = await openGallery('lists', { rows: '100000', ...asked });
  const focus = () => expect.poll(() => focusOf(page), { timeout: 20_000 });
  await page.getByRole('button', { name: 'Select all' }).focus();
  await press(page, 'Tab', 'ArrowDown', 'Tab', 'Tab');
  await focus().toBe('After the list');
  await press(page, 'Shift+Tab');
  await focus().toBe('Fact 2: Accept');

  await press(page, 'Enter', 'Enter', 'ArrowDown');
  await focus().toBe('Fact 5: Accept');
  await press(page, 'End');
  await focus().toBe('Fact 100000: Accept');
  await press(page, 'Enter');
  await focus().toBe('Fact 99999: Accept');
  expect(await page.getByRole('listitem').count()).toBeLessThan(50);

  await press(page, 'PageUp', 'PageUp', 'PageUp', 'ArrowDown');
  await focus().toMatch(/^Fact 999[4-9]\d: Accept$/);
  const row = page.locator('li:focus-within');
  const topOfRow = async () => Math.round((await row.boundingBox())?.y ?? Number.NaN);
  const [focusBefore, topBefore] = [await focusOf(page), await topOfRow()];
  await page.getByRole('button', { name: 'Find more' }).dispatchEvent('click');
  await page.locator('[data-total-rows="100047"]').waitFor();
  await focus().toBe(focusBefore);
  await expect.poll(async () => Math.abs((await topOfRow()) - topBefore), { timeout: 20_000 }).toBeLessThan(3);

  await row.hover();
  await page.mouse.wheel(0, -20_000);
  await focus().toBe(`${focusBefore}: out of sight`);
  await press(page, 'Home');
  await focus().toBe('New Fact 1: Accept');
});

test('ticks reach over a range, and one that the search hides is not acted on', async () => {
  const page = await openGallery('lists');
  await page.getByText('Fact 2', { exact: true }).click();
  await tick(page, 'Fact 4').click({ modifiers: ['Shift'] });
  await press(page, 'End', 'Space', 'Shift+ArrowUp');
  await page.getByText('5 selected').waitFor();

  await page.getByLabel('Search facts').fill('fact 1');
  await page.getByText('2 selected · 3 ticked but hidden by the search — not included').waitFor();
  await page.getByRole('button', { name: 'Accept selected' }).click();
  await page.getByRole('button', { name: 'Clear search' }).click();
  const names = (checked: boolean) =>
    page.getByRole('checkbox', { checked }).evaluateAll((boxes) => boxes.map((box) => box.ariaLabel));
  expect(await names(true)).toEqual(['Fact 2', 'Fact 3', 'Fact 4']);
  expect((await names(false)).at(-1)).toBe('Fact 10');

  await tick(page, 'Fact 1').press('Control+a');
  expect(await names(false)).toEqual([]);
});

test('one of thousands of names is chosen inside a dialog, which stays open', async () => {
  const page = await openGallery('names');
  await page.getByRole('button', { name: 'Edit' }).click();
  const rival = page.getByRole('dialog', { name: 'Edit Mara' }).getByRole('combobox', { name: 'Rival' });
  await rival.pressSequentially('anna');
  expect(await page.getByRole('option').allInnerTexts()).toEqual(['Annabel', 'Anna', 'Annan Water']);
  await press(page, 'Enter');
  expect(await rival.innerText()).toBe('Anna');

  await rival.click();
  await page.getByRole('option', { name: 'Annabel' }).hover();
  await page.mouse.wheel(0, 1_000_000);
  await page.getByRole('option', { name: 'The Ford' }).click();
  await rival.click();
  await press(page, 'ArrowUp', 'ArrowUp', 'Enter');
  await rival.click();
  await press(page, 'ArrowUp', 'Escape');
  expect(await rival.innerText()).toBe('Sailor 5000');
});

test('an entry of a list is lost neither to its comma nor to a Save before Enter', async () => {
  const page = await openGallery('names');
  const box = page.getByRole('textbox', { name: 'Aliases' });
  await box.fill(' Edmund, Earl of Gloster ');
  await box.press('Enter');
  await page.getByRole('button', { name: 'Remove “The Pilot”' }).click();
  await page.keyboard.type('Salt ');
  await page.getByRole('button', { name: 'Save' }).click();
  expect(await page.getByTestId('saved').innerText()).toBe('Mara of the Ford | Edmund, Earl of Gloster | Salt');
});
