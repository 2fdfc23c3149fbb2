/*
 * Drives the whole application through its window, as an author would, in three sittings over one
 * data folder. The first sitting builds a book, leaves some typing unsaved and is killed. The
 * second finds that typing again, exports the book, discards the typing, then saves a new sentence
 * and closes the window. The third only checks that the sentence is still there. The sittings must
 * run in this order, since each relies on what the one before left on disk.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Dialogs, newFolder, startApplication, until } from './kit';

/**
 * Shared by all sittings: a fresh folder for each start would leave the later ones nothing to
 * find.
 */
const userDataFolder = newFolder();

/** The application on the same desk each time, with the few things that an author does there. */
async function sitDown() {
  const application = await startApplication({ userDataFolder });
  const { page, ended, pid } = application;
  let isRunning = true;
  void ended.then(() => {
    isRunning = false;
  });
  // Runs whether the test passes or fails, so a failed step leaves no process behind. The flag
  // matters because killing a pid that has already ended throws.
  onTestFinished(() => {
    if (isRunning) process.kill(pid);
  });
  const main = page.getByRole('main');
  // Playwright ignores `exact` when the name is a regular expression, so a pattern such as
  // /^Chapter 2: Ford/ also matches a button whose name runs on.
  const press = (name: string | RegExp) => main.getByRole('button', { name, exact: true }).click();
  const see = (name: string) => main.getByRole('heading', { name, exact: true }).waitFor();
  const chooseBook = (title: string) => page.getByRole('navigation').getByRole('button', { name: title }).click();
  const prose = page.getByLabel('Prose');
  async function write(text: string): Promise<void> {
    await press('Edit');
    // Moves the caret behind the existing text, so that `write` appends. It leaves the editor open
    // and saves nothing; that is up to the caller.
    await prose.press('Control+End');
    await prose.pressSequentially(text);
  }
  return { ...application, main, press, see, chooseBook, prose, write };
}

test('an author writes, arranges and exports a book, and finds every saved word again', async () => {
  const first = await sitDown();
  await first.press('Create your first story');
  await first.page.keyboard.type('The Salt Road');
  await first.page.keyboard.press('Enter');
  await first.press('+ Book');
  await first.page.keyboard.type('The Ferry');
  await first.page.keyboard.press('Enter');
  await first.main.getByText('No chapters yet.').waitFor();
  const chapters = [
    ['Harbour', 'Fog lay on the quay.'],
    ['Ford', 'The water was high.'],
    ['Sea', 'No land in sight.'],
  ] as const;
  for (const [index, [title, text]] of chapters.entries()) {
    await first.press('+ Chapter');
    await first.page.keyboard.type(title);
    await first.page.keyboard.press('Enter');
    await first.press(new RegExp(`^Chapter ${index + 1}: ${title}`));
    await first.main.getByText('Written here', { exact: true }).waitFor();
    await first.write(text);
    await first.press('Save');
    await first.see(`Chapter ${index + 1}: ${title}`);
    await first.page.getByRole('button', { name: 'Dashboard' }).click();
  }

  // Ford starts as chapter 2. Its variant takes over that place in the book, and the move then
  // makes it chapter 1 and pushes Harbour to 2.
  await first.press(/^Chapter 2: Ford/);
  await first.press('Spawn a variant');
  await first.page.keyboard.type('told by Varrick');
  await first.press('Create the variant');
  await first.see('Ford — told by Varrick');
  await first.press('Make this the version in the book');
  await first.see('Chapter 2: Ford — told by Varrick');
  await first.press('Move this chapter earlier');
  await first.see('Chapter 1: Ford — told by Varrick');
  await first.write(' Nobody saved this.');
  const chapterId = first.page.url().split('/').at(-1) as string;
  // The function runs inside the page, where this test's variables don't exist, so the id is
  // handed over as an argument.
  const isKept = () => first.page.evaluate((id) => taleweft.section.getTyped(id), chapterId);
  // The kill may only come once the last typed words are kept; any earlier and the next sitting
  // could miss some of them.
  await until(async () => (await isKept())?.body.endsWith('saved this.'));
  // SIGKILL can't be caught, so no closing code gets to run, and whatever the second sitting finds
  // was stored before this moment.
  process.kill(first.pid, 'SIGKILL');
  await first.ended;

  const second = await sitDown();
  await second.chooseBook('The Ferry');
  await second.main.getByText('What you last typed into “Ford — told by Varrick” was never saved.').waitFor();
  await second.page.getByRole('button', { name: 'Arrangements' }).click();
  await second.main.getByRole('tab', { name: 'Manuscript' }).click();
  await second.main.getByText('What you last typed into “Ford — told by Varrick” was never saved').waitFor();
  await second.press('Export…');
  const dialogs = await Dialogs.of(second.page);
  expect(await dialogs.title()).toBe('Export "Default" as a manuscript');
  const file = join(userDataFolder, 'salt.md');
  await second.page.keyboard.press('Control+a');
  await second.page.keyboard.type(file);
  await second.page.keyboard.press('Enter');
  await second.main.getByText(file).waitFor();
  // The export follows the new order and holds only saved text: "Nobody saved this." must not
  // appear.
  expect(readFileSync(file, 'utf8')).toBe(
    '# Ford — told by Varrick\n\nThe water was high.\n\n# Harbour\n\nFog lay on the quay.\n\n# Sea\n\nNo land in sight.\n',
  );

  await second.page.getByRole('button', { name: 'Dashboard' }).click();
  await second.press(/^Chapter 1: Ford/);
  await second.main.getByText('What you last typed here was never saved.').waitFor();
  await second.press('Edit');
  // The editor opens with the kept typing, not the saved text; after Discard, the same step below
  // yields the saved text alone.
  expect(await second.prose.inputValue()).toBe('The water was high. Nobody saved this.');
  await second.press('Cancel');
  await second.page.getByRole('dialog').getByRole('button', { name: 'Discard' }).click();
  await second.see('Chapter 1: Ford — told by Varrick');
  await second.press('Edit');
  expect(await second.prose.inputValue()).toBe('The water was high.');

  await second.page.getByRole('button', { name: 'Dashboard' }).click();
  await second.press(/^Chapter 3: Sea/);
  await second.write(' The tide is late.');
  // With `runBeforeUnload` the call doesn't wait for the page to close, which leaves the test free
  // to answer the question that holds it open.
  await second.page.close({ runBeforeUnload: true });
  expect(await dialogs.title()).toContain('Discard what you typed?');
  await dialogs.press('Keep typing');
  await second.press('Save');
  await second.main.getByText('No land in sight. The tide is late.').waitFor();
  // Nothing is unsaved now, so the same request goes through without a question and the process
  // ends with code 0.
  await second.page.close({ runBeforeUnload: true });
  expect(await second.ended).toBe(0);

  const third = await sitDown();
  await third.chooseBook('The Ferry');
  await third.press(/^Chapter 3: Sea/);
  await third.main.getByText('No land in sight. The tide is late.').waitFor();
  await third.close();
});
