/*
 * Carries a story from one installation to another in two formats and compares what the pages get
 * on both sides. The sender writes a series through the window's API, reads it once as the
 * reference and exports it twice through the interface. A second application with its own data
 * then imports both files, and each import must read back like the reference, the readable file
 * without its pictures.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { paintPicture } from '../../src/main/runs/kit/pictures';
import { Dialogs, newFolder, startApplication } from './kit';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/**
 * Checks the title before typing, so that a path cannot end up in some other dialog.
 */
async function answerFileDialog(page: Page, title: string, path: string): Promise<void> {
  const dialogs = await Dialogs.of(page);
  expect(await dialogs.title()).toBe(title);
  await dialogs.typePath(path);
}

async function writeStory(page: Page, picture: string): Promise<void> {
  await page.evaluate(async () => {
    await taleweft.series.create({ name: 'The Salt Road', description: 'A pilot and a debt.' });
    await taleweft.writing.createCharacter({ name: 'Mara Venn', occupation: 'pilot', aliases: ['the Heron'] });
    await taleweft.writing.createCharacter({ name: 'Ivo' });
  });
  // Kept as a promise, since the call returns only after its file dialog is answered. Awaiting it
  // here would wait for ever.
  const staging = page.evaluate(() => taleweft.images.stage('character', 'Mara Venn'));
  await answerFileDialog(page, 'Add images to "Mara Venn"', picture);
  await page.evaluate(
    (chosen) => {
      const staged = chosen.cancelled ? [] : chosen.staged;
      const items = staged.map(({ fileName }) => ({ fileName, caption: 'At the helm', sourceNote: '' }));
      return taleweft.writing.updateCharacter(
        'Mara Venn',
        {},
        { addSkills: [{ name: 'Sailing', level: '' }] },
        { items },
      );
    },
    await staging,
  );
}

/** The open series as its pages get it. A picture counts by the width that the window finds in its file. */
const readStory = (page: Page) =>
  page.evaluate(async () => {
    const pictures = (await taleweft.images.list('character', 'Mara Venn')).map(async ({ url, caption }) => {
      // decode() rejects when the file is missing or damaged, so the width is read from a picture
      // that really loaded.
      const image = Object.assign(new Image(), { src: url });
      await image.decode();
      return { caption, width: image.naturalWidth };
    });
    return {
      books: await taleweft.book.list(),
      // Opening a series stamps its records anew.
      characters: (await taleweft.writing.getCharacters()).map((character) => ({ ...character, updatedAt: '' })),
      skills: await taleweft.writing.getCharacterSkills('Mara Venn'),
      found: (await taleweft.search.query('pilot')).length,
      pictures: await Promise.all(pictures),
    };
  });

test('a story leaves as a bundle and as a readable file, and both arrive in an empty installation', async () => {
  const folder = newFolder();
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The extension in capitals has to be recognised on import like one in small letters.
  const [bundle, readable] = [join(folder, 'salt.kelmobundle'), join(folder, 'SALT.MD')];

  const sender = await startApplication();
  await writeStory(sender.page, await paintPicture(folder, 48));
  const sent = await readStory(sender.page);
  // The reference has to hold something first, or two empty stories would pass as equal below. The
  // picture was painted 48 wide, and that width must come back.
  expect(sent).toMatchObject({ skills: [{ name: 'Sailing' }], pictures: [{ caption: 'At the helm', width: 48 }] });
  expect(sent.found).toBeGreaterThan(0);
  await sender.page.getByRole('button', { name: 'Settings', exact: true }).click();
  await press(sender.page, 'Export this series…');
  await answerFileDialog(sender.page, 'Export "The Salt Road" as a bundle', bundle);
  await sender.page.getByText(/saves in History and 1 picture\./).waitFor();
  await press(sender.page, 'Export as a readable file…');
  await answerFileDialog(sender.page, 'Export "The Salt Road" as a readable file', readable);
  await sender.page.getByText(`KB, to ${readable}.`).waitFor();
  await sender.close();

  const receiver = await startApplication();
  const { page } = receiver;
  async function importAndOpen(file: string, name: string): Promise<void> {
    await press(page, 'Import a bundle…');
    await answerFileDialog(page, 'Import a Taleweft bundle, collection or readable file', file);
    await press(page, 'Import');
    await press(page, 'Open it');
    await page.getByRole('heading', { name, exact: true }).waitFor();
  }
  await importAndOpen(bundle, 'The Salt Road');
  expect(await readStory(page)).toEqual(sent);

  // Leaves the open series for the page that offers the import. The name is taken by then, so the
  // second arrival is expected with '(imported)' after it.
  await page.getByRole('main').getByRole('button', { name: 'The Salt Road', exact: true }).click();
  await importAndOpen(readable, 'The Salt Road (imported)');
  expect(await readStory(page)).toEqual({ ...sent, pictures: [] });
  await receiver.close();
});
