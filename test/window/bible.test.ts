/*
 * Drives the running application through the life of a story bible, using its window as an author
 * would. A set of helpers bound to one page finds rows, opens the editor and saves, and a single
 * long test uses them in sequence. Each stage builds on records that the stages before it left, so
 * the order of the steps matters. The last stage looks the records up under their final names.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { paintPicture } from '../../src/main/runs/kit/pictures';
import { Dialogs, startApplication } from './kit';

/** The few things that an author does in the writers' room. */
function roomOf(page: Page) {
  const { keyboard } = page;
  const dialog = page.getByRole('dialog');
  // The dialog is the default place to look, so a button outside it needs its container passed in.
  const press = (name: string | RegExp, within: Locator = dialog) =>
    within.getByRole('button', { name, exact: true }).click();
  const closed = () => dialog.waitFor({ state: 'detached' });
  const field = (label: string) => dialog.getByLabel(label, { exact: true });
  const goTo = (name: string) => page.getByRole('navigation').getByRole('button', { name }).click();

  /** The row of a record, found by the sidebar's search. */
  async function rowOf(name: string): Promise<Locator> {
    // The search text stays after the call. Later checks for “Nothing matches” rely on it, and so
    // does a row that is kept and used again.
    await page.getByRole('searchbox').fill(name);
    return page.getByRole('listitem').filter({ has: page.getByLabel(`Include ${name} in the brief`) });
  }
  async function save(): Promise<void> {
    // Waits for the dialog to go, so a save that is refused times out here. A test that expects a
    // refusal has to press the keys itself.
    await keyboard.press('Control+s');
    await closed();
  }
  /** By the keyboard alone. */
  async function begin(letter: string, name: string): Promise<void> {
    await keyboard.press('Control+n');
    // The letter picks the kind of record, so it must not be typed before the choice is on screen.
    // Likewise the name waits for its field, because the typing goes to whatever has the focus.
    await dialog.getByText('New record').waitFor();
    await keyboard.press(letter);
    await field('Name').waitFor();
    await keyboard.type(name);
  }
  async function edit(name: string): Promise<void> {
    const row = await rowOf(name);
    // A row can be opened by a button named Edit or by one that begins with the record's name.
    // Where both match, the last is taken.
    await row
      .getByRole('button', { name: new RegExp(`^(Edit$|${name})`) })
      .last()
      .click();
  }
  const tab = (name: string) => dialog.getByRole('tab', { name }).click();
  return { keyboard, dialog, press, closed, field, goTo, rowOf, save, begin, edit, tab };
}

test('an author keeps a story bible by hand: makes, renames, merges, restores, deletes and finds its records', async () => {
  const application = await startApplication();
  const { page, userDataFolder } = application;
  const { keyboard, dialog, press, closed, field, goTo, rowOf, save, begin, edit, tab } = roomOf(page);
  await press('Create your first story', page.getByRole('main'));
  await keyboard.type('The Salt Road');
  await keyboard.press('Enter');
  await page.getByRole('heading', { name: 'The Salt Road' }).waitFor();
  await goTo("Writer's Room");
  await page.getByRole('searchbox').waitFor();

  const records = { Mara: 'c', Varrick: 'c', Saltmouth: 'l', Quay: 'l', Astrolabe: 'p', Wreck: 's', Homecoming: 'a' };
  for (const [name, letter] of Object.entries(records)) {
    await begin(letter, name);
    await save();
  }
  await begin('l', 'Saltmouth');
  // The name is already in use, so the dialog stays open with an alert and has to be cancelled.
  await keyboard.press('Control+s');
  await dialog.getByRole('alert').getByText('Saltmouth').waitFor();
  await press('Cancel');
  await closed();

  await edit('Mara');
  await field('Occupation').fill('pilot');
  await tab('Skills');
  await field('Skill').fill('Navigation');
  await keyboard.press('Enter');
  await tab('Ties');
  await field('A tie with').fill('Varrick');
  await press('Add tie');
  await tab('Images');
  await press('Add images…');
  await (await Dialogs.of(page)).title();
  await keyboard.type(await paintPicture(userDataFolder, 64));
  await keyboard.press('Enter');
  await dialog.getByRole('img').waitFor();
  await press('Save');
  await closed();

  await edit('Mara');
  await field('Name').fill('Wren');
  await field('Occupation').fill('smuggler');
  await save();
  // A locator is looked up anew at each use. This one therefore still works after the record has
  // been deleted and brought back, as long as the search holds “Wren” again.
  const wren = await rowOf('Wren');
  await wren.getByRole('button', { name: /^Wren/ }).click();
  await wren.getByText('Occupation: smuggler').waitFor();

  await edit('Wren');
  await press('History');
  // The entry that mentions skills dates from the first edit, when the occupation was pilot.
  // Restoring that one field undoes smuggler but not the rename, as the row is still found as
  // Wren.
  await dialog
    .getByRole('listitem')
    .filter({ hasText: /skills/i })
    .first()
    .getByRole('button')
    .click();
  await dialog.getByText(/^Restore/).click();
  await press('Restore this field');
  await closed();
  await wren.getByText('Occupation: pilot').waitFor();

  await edit('Quay');
  // The mood is set so that the merge has something to carry over: Saltmouth has none of its own
  // and must show “wary” afterwards.
  await field('Mood').fill('wary');
  await save();
  await edit('Quay');
  await press('Merge into another place…');
  await keyboard.press('Enter');
  await keyboard.type('Saltm');
  await keyboard.press('Enter');
  await press('Yes — merge this into “Saltmouth”');
  await closed();
  await page.getByText('Nothing matches “Quay”.').waitFor();
  await (await rowOf('Saltmouth')).getByText('wary').waitFor();

  for (const [name, newName] of [
    ['Astrolabe', 'Sextant'],
    ['Homecoming', 'Landfall'],
  ] as const) {
    await edit(name);
    await field('Name').fill(newName);
    await save();
  }

  // The first press is on the row and opens a dialog, and the second confirms inside it.
  await press('Delete', await rowOf('Wren'));
  await press('Delete');
  await page.getByText('Nothing matches “Wren”.').waitFor();
  await press(/^Deleted \(/, page.getByRole('main'));
  await press(/Wren/, page.getByRole('list', { name: 'Deleted records' }));
  await tab('Bring it back');
  await press('Bring it back');
  await closed();
  await wren.getByRole('button', { name: /^Wren/ }).click();
  // The tie, and the picture below, were added before the deletion, so they show that a restored
  // record returns with what hung on it.
  await wren.getByText('Varrick (knows)').waitFor();
  // An image element has no natural width until its picture is loaded and decoded, so its mere
  // presence would prove too little, and the check has to poll.
  await expect
    .poll(() => wren.getByRole('img').evaluate((img: HTMLImageElement) => img.naturalWidth))
    .toBeGreaterThan(0);

  const results = page.getByRole('list', { name: 'Results' });
  for (const name of ['Saltmouth', 'Sextant', 'Landfall', 'Wren']) {
    await goTo('Search');
    await page.getByRole('textbox').fill(name);
    await results.getByRole('button', { name }).press('Enter');
    await page.getByRole('dialog', { name: `Edit: ${name}` }).waitFor();
    // Wren has been renamed, deleted and brought back, so the skill is looked for once more here.
    if (name === 'Wren') {
      await tab('Skills');
      await dialog.getByText('Navigation').waitFor();
    }
    await keyboard.press('Escape');
    await closed();
  }
  // Wreck stands outside the loop because its dialog is titled with the bare name, without
  // “Edit:”.
  await goTo('Search');
  await page.getByRole('textbox').fill('Wreck');
  await results.getByRole('button', { name: 'Wreck' }).press('Enter');
  await page.getByRole('dialog', { name: 'Wreck' }).waitFor();
  await application.close();
});
