/*
 * Checks what a listener is told as pages open, buttons act and a long reading goes on. Some tests
 * use a gallery exhibit, others the whole program over a small book with real queries behind it.
 * Each attaches a listener to the page and calls it to collect what was said since the last call.
 * That is why a bare call often comes first: it empties out earlier speech so that the next
 * expectation sees only its own act.
 */
import { expect, test } from 'vitest';
import { listCandidateRows } from '../../src/main/db/queries/ingestion/candidateRows';
import * as candidates from '../../src/main/db/queries/ingestion/candidates';
import { listSectionsForBook } from '../../src/main/db/queries/sections/sections';
import { openCandidate } from '../../src/main/services/ingestion/promotion/openCandidate';
import { backendWith } from './bookBackend';
import { openGallery } from './gallery/openGallery';
import { openPage } from './kit';
import { listenTo } from './listenTo';
import { task } from './standIn';

test('whatever an act comes to is heard once, and one that did nothing is never called done', async () => {
  const page = await openGallery('heard');
  const heard = await listenTo(page);
  await heard();
  // Store and Test come twice in a row because an unchanged message must be heard again. An empty
  // list means that silence is the right answer.
  const ends: [press: string, heard: string[]][] = [
    ['Store', ['Done.']],
    ['Store', ['Done.']],
    ['Fail', ['The disk is full.']],
    ['Cancel', []],
    ['Stay with the typing', []],
    ['Rule', ['Mara: approved.']],
    ['Note', ['3 places were added.']],
    ['Callout', ['The book was exported.']],
    ['Test', ['✗ The key was refused.']],
    ['Test', ['✗ The key was refused.']],
    // The dialog itself is read out, and what stands in it answers no press.
    ['Delete…', []],
  ];
  // The presses run one after another on the same page, so their order matters. The name is
  // compared along with the speech so that a failure shows which button it was.
  for (const [name, said] of ends) {
    await page.getByRole('button', { name, exact: true }).press('Enter');
    expect([name, await heard()]).toEqual([name, said]);
  }
});

/** The program's page over a book of one chapter. */
async function openStory() {
  // The answers go to the program's own queries, so a ruling made on the page changes the same
  // records the list is read from.
  const { bookId, answers } = backendWith(
    { Harbour: 'Fog.' },
    {
      'ingestion:listRuns': () => [],
      'ingestion:listCandidates': listCandidateRows,
      'ingestion:getCandidate': openCandidate,
      'ingestion:updateStatus': candidates.updateCandidateStatus,
    },
  );
  const { page, push } = await openPage(answers);
  await page.getByRole('heading', { name: 'The Salt Road' }).waitFor();
  return {
    page,
    push,
    chapterId: listSectionsForBook(bookId)[0]?.id,
    // The exact match keeps a short name such as "Edit" from also finding longer ones, and Enter
    // presses the button as a keyboard user would.
    press: (name: string) => page.getByRole('button', { name, exact: true }).press('Enter'),
    sees: (title: string) => page.getByRole('heading', { name: title, level: 1 }).waitFor(),
    heard: await listenTo(page),
  };
}

test('a page and a chapter say their name as they open, and a saved chapter not again', async () => {
  const { page, push, chapterId, sees, press, heard } = await openStory();
  await heard();
  await push('ready:navigate', '/settings');
  await sees('Settings');
  expect(await heard()).toContain('Settings.');
  await push('ready:navigate', `/chapter/${chapterId}`);
  await sees('Chapter 1: Harbour');
  expect(await heard()).toEqual(['Chapter 1: Harbour.']);
  await press('Edit');
  await page.keyboard.type('Rain. ');
  await press('Save');
  // Waiting for the chapter's heading proves that the page is back in view, so the silence about
  // its name is not just a matter of listening too early.
  await sees('Chapter 1: Harbour');
  expect(await heard()).toEqual(['Done.']);
});

test('who rules by ear is told what she ruled, and whom the same button rules on next', async () => {
  const { page, push, press, heard } = await openStory();
  // The candidates are added before the page goes to the review, so they are there when its list
  // is first opened.
  for (const title of ['Oar', 'Sail', 'Tar']) {
    candidates.insertCandidate({ candidateType: 'prop', title, qualityGrade: 'high', relevanceGrade: 'high' });
  }
  await push('ready:navigate', '/ingestion');
  await page.getByRole('radio', { name: 'Pending' }).click();
  await page.getByRole('button', { name: /^Sail / }).click();
  await heard();
  // Waits until the ruled row has left the page before listening, so that the news of the next row
  // is included. The pieces are joined by spaces: "Sail: Approved." and "Now at: Tar." make one
  // sentence pair.
  async function approve(title: string): Promise<string> {
    await press('Approve');
    await page.getByRole('button', { name: new RegExp(`^${title} `) }).waitFor({ state: 'detached' });
    return (await heard()).join(' ');
  }
  expect(await approve('Sail')).toBe('Sail: Approved. Now at: Tar.');
  // After the last of the list, the one before it opens.
  expect(await approve('Tar')).toBe('Tar: Approved. Now at: Oar.');
});

test('a button that goes on to another row says whose it is now', async () => {
  const page = await openGallery('lists');
  const heard = await listenTo(page);
  await page.getByRole('button', { name: 'Accept', exact: true }).first().press('Enter');
  // Other words may come before this one, since accepting has its own message. After the arrow key
  // the pattern is anchored, as moving should say nothing but the new row.
  expect((await heard()).join(' ')).toMatch(/Now at: Fact 2 She took/);
  await page.keyboard.press('ArrowDown');
  expect((await heard()).join(' ')).toMatch(/^Now at: Fact 3 She took/);
});

test('of the hundreds of steps of a reading, its beginning and its end are heard', async () => {
  const { page, push, sees, heard } = await openStory();
  await push('ready:navigate', '/ingestion');
  await sees('Ingestion Review');
  await heard();
  const step = (detail: string) => push('task:update', task({ detail }));
  await step('passage 1 of 400');
  // Polling asks again until the speech arrives, and the exact one-item list shows that the first
  // step is announced once.
  await expect.poll(heard).toEqual([expect.stringContaining('Ingest salt.md: Reading your chapters')]);
  // Seven more steps, passages 2 to 8, must pass without a word.
  for (let passage = 2; passage < 9; passage += 1) await step(`passage ${passage} of 400`);
  expect(await heard()).toEqual([]);
  await push('task:update', task({ state: 'done', outcome: { count: 12, noun: 'things to review' } }));
  expect((await heard()).join(' ')).toContain('Your story bible is ready — 12 things to review.');
  // A new id makes this a second task, separate from the one that has just finished.
  await push('task:update', task({ id: 'b', state: 'failed', error: 'The key was refused.' }));
  expect((await heard()).join(' ')).toMatch(/Nothing was added\. .*The key was refused\.$/);
  // The answers that were paid for by then are still fetched.
  await push('task:update', task({ id: 'b', stage: 'answers-withheld' }));
  await expect.poll(heard).toEqual([expect.stringContaining('check your AI key in Settings')]);
  await push('task:update', task({ id: 'b', state: 'done', outcome: { count: 12, noun: 'things to review' } }));
  // Counts the matches, so a repeated announcement fails as surely as a missing one.
  expect((await heard()).join(' ').match(/Your story bible is ready/g)).toHaveLength(1);
  // Once the task is done, its earlier error must be gone from the page as well.
  await page.getByText('The key was refused.').waitFor({ state: 'detached' });
});
