import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { isTriage, readPassage } from '../main/ipc-handlers/passageReader';
import { heldBack } from '../renderer/kit';
import { type Application, Dialogs, startApplication } from './kit';
import { startProviders } from './providers';

const BOOK = `# Chapter 1

Mara Venn took the helm at dawn, as she had every day since the flood, and the gulls followed her out over the flats.
"Hold her steady," she said, and Ivo, who baked the harbour's bread, waved from the wall until the sail was gone.

Nobody in town had seen a chart as good as the one that Mara drew that winter. She kept it in a tin under the stairs,
beside a list of groceries, and she said nothing of it to anyone until the letter came.
`;

const finding = (name: string, field: string, value: string, quote: string) => ({
  candidate_type: 'character',
  title: name,
  payload: { name, [field]: value },
  quality_grade: 'high',
  relevance_grade: 'high',
  rationale: 'Named in the passage.',
  fields: [{ field, origin: 'revealed', confidence: 'high', quote }],
});

/** One person under two names, one with words that the book doesn't hold, and one who is nobody. */
const items = [
  finding('Mara Venn', 'occupation', 'pilot', 'Mara Venn took the helm at dawn'),
  finding('Groceries', 'role', 'a list', 'a list of groceries'),
  finding('Mara', 'role', 'chart maker', 'the one that Mara drew that winter'),
  finding('Ivo', 'occupation', 'baker', 'Ivo was the finest baker on all that coast'),
];

function authorAt(page: Page) {
  const main = page.getByRole('main');
  return {
    main,
    dialog: page.getByRole('dialog'),
    press: (name: string | RegExp) => page.getByRole('button', { name }).first().click(),
    sees: (words: string | RegExp) => main.getByText(words).first().waitFor(),
    async goTo(name: string): Promise<void> {
      const folded = page.locator('[aria-controls=nav-group-ingest][aria-expanded=false]');
      if (await folded.isVisible()) await folded.click();
      await page.getByRole('navigation', { name: 'Pages' }).getByRole('button', { name }).click();
    },
  };
}

async function startStory(page: Page): Promise<void> {
  await authorAt(page).press('Create your first story');
  await page.keyboard.type('The Salt Road');
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: 'The Salt Road' }).waitFor();
}

/** From the first-run path as far as the last question about the text. */
async function handInBook({ page, userDataFolder }: Application, entry: string): Promise<void> {
  const { press, dialog } = authorAt(page);
  const file = join(userDataFolder, 'salt.md');
  writeFileSync(file, BOOK);
  await press('Ingest a file…');
  await page.getByText('Nothing waits for review.').waitFor();
  await press(entry);
  await (await Dialogs.of(page)).typePath(file);
  await press('This is my own work');
  await dialog.getByLabel('What is this material?').selectOption('prose');
  await press('Read this file');
}

/** From the candidates to the editors. */
async function ruleOnFindings(page: Page): Promise<void> {
  const { main, dialog, press, sees, goTo } = authorAt(page);
  await press(/^Mara Venn /);
  await sees('“Mara Venn took the helm at dawn”');
  await page.keyboard.type('araa');
  await press('Promote 3 approved…');
  await dialog.getByText('3 can be written into the bible.').waitFor();
  await dialog.getByRole('button', { name: 'Promote' }).click();
  await sees('Promoted all 3.');
  await sees('Merge queue: 1 awaiting a decision.');

  await press('Open the identity queue');
  const group = main.getByRole('list', { name: 'Groups awaiting a decision' });
  for (const name of ['Mara', 'Mara Venn']) await group.getByLabel(name, { exact: true }).check();
  await group.getByLabel('Keep as canonical').fill('Mara Venn');
  await press('Merge 1 into "Mara Venn"');
  await main.getByRole('button', { name: 'Undo' }).waitFor();

  await goTo('Ratification');
  await main.getByLabel('Select Mara Venn occupation').check();
  await press('Ratify selected');
  await main.getByRole('button', { name: 'Undo last (1)' }).waitFor();

  await goTo('Quotes to check');
  await sees('Ivo was the finest baker on all that coast');
  await main.getByRole('listitem').getByRole('button', { name: 'Accept quote as-is' }).click();
  await sees('Nothing to check here.');

  await goTo("Writer's Room");
  await page.getByRole('searchbox').fill('Mara');
  await sees('1 match in');
  await main.getByRole('button', { name: 'Edit', exact: true }).click();
  await expect.poll(() => dialog.getByLabel('Occupation', { exact: true }).inputValue()).toBe('pilot');
  expect(await dialog.getByLabel('Role', { exact: true }).inputValue()).toBe('chart maker');
  await dialog.getByRole('tab', { name: 'Provenance' }).click();
  await dialog.getByText('“Mara Venn took the helm at dawn”').waitFor();
  const names = await page.evaluate(async () => (await taleweft.writing.getCharacters()).map(({ name }) => name));
  expect(names.sort()).toEqual(['Ivo', 'Mara Venn']);
}

test('a new author sets up a model, has her book read, and rules on what was found until it is in her bible', async () => {
  const reading = heldBack();
  const { standIn, environment, stop } = await startProviders({
    localModels: { 'qwen2.5:7b': { context: 131_072 } },
    answer: (question) =>
      isTriage(question) ? readPassage(question) : reading.until.then(() => ({ json: { items, confidence: 'high' } })),
  });
  onTestFinished(stop);
  const application = await startApplication({ environment });
  const { page } = application;
  const { dialog, press, sees, goTo } = authorAt(page);
  await startStory(page);

  await press('Open Settings');
  const models = page.getByRole('group', { name: 'Models for Ollama (on this computer)', exact: true });
  // On a busy machine the local server may answer later than the page waits for it.
  await page.addLocatorHandler(models.getByRole('button', { name: 'Try again' }), (again) => again.press('Enter'));
  for (const job of ['First pass', 'Main reading', 'Second look'])
    await models.getByLabel(job).selectOption('qwen2.5:7b');
  // By key: what is found out about the models moves the button, at times between the two halves of a click.
  await models.getByRole('button', { name: 'Save these models' }).press('Enter');
  await press(/^Use Ollama .*to read my notes/);
  await models.getByText('Reads your notes', { exact: true }).waitFor();
  await goTo('Dashboard');

  await handInBook(application, 'Ingest a file…');
  await dialog.getByText('qwen2.5:7b').first().waitFor();
  expect(standIn.questions).toEqual([]);
  await press('Start the run (nothing to pay for)');
  await sees(/^Ingesting… extract/);
  reading.arrive();
  await sees('4 candidate(s) in quarantine.');

  await ruleOnFindings(page);
  await application.close();
});

test('an author with no AI set up does the same by pasting packets', async () => {
  const { standIn, environment, stop } = await startProviders();
  onTestFinished(stop);
  const application = await startApplication({ environment });
  const { page } = application;
  const { dialog, press } = authorAt(page);
  await startStory(page);

  await handInBook(application, 'With your own AI (free)…');
  await dialog.getByLabel('Which AI will read it?').fill('My own app');
  await press('Plan the packets');
  await dialog.getByLabel('The reply to packet 1').fill(JSON.stringify({ P1: { items } }));
  await press('Read this answer');
  await press('Done, show the proposals');

  await ruleOnFindings(page);
  expect(standIn.questions).toEqual([]);
  await application.close();
});
