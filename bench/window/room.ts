import { closeDatabase, getRawDatabase, initDatabase } from '../../src/main/db/database';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { within } from '../kit/figures';
import { createStopwatch, has } from '../kit/shownAfter';
import { startOnLongSeries } from '../kit/startOnSeries';

const RUNS = 5;
const FACTS_OF_THE_HERO = 2_000;

/** Gives one character the facts of many, with their passages, and answers the name. */
function makeHero(dbPath: string): string {
  initDatabase(dbPath);
  const raw = getRawDatabase();
  const name = raw.prepare('SELECT max(name) FROM character_profiles').pluck().get() as string;
  raw
    .prepare(`UPDATE bible_facts SET subject_ref = @name, field = field || rowid WHERE id IN
      (SELECT id FROM bible_facts WHERE subject_kind = 'character' AND subject_ref <> @name LIMIT @facts)`)
    .run({ name, facts: FACTS_OF_THE_HERO });
  closeDatabase();
  return name;
}

/** The writers' room on a long series, in the real window. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    let hero = '';
    const { page, ended } = await startOnLongSeries(userDataFolder, (dbPath) => {
      hero = makeHero(dbPath);
    });
    const { time, showMedians } = createStopwatch(page);
    const press = (name: string) => () => page.getByRole('button', { name, exact: true }).first().click();
    const search = page.getByRole('searchbox');

    for (let run = 0; run < RUNS; run += 1) {
      // A new page has read no list yet, as at the author's first visit.
      await page.evaluate("location.hash = '/'");
      await page.reload();
      await page.getByText('connected', { exact: true }).waitFor();
      await page.waitForTimeout(2000);
      const openRoom = () => page.getByRole('navigation').getByRole('button', { name: "Writer's Room" }).click();
      await time(within(500, "opening the writers' room"), 'click', openRoom, has('section[aria-label=Characters]'));
      await search.focus();
      await page.waitForTimeout(500);
      const typeLetter = () => page.keyboard.press('a');
      await time(
        within(50, 'the lists after a first letter'),
        'keydown',
        typeLetter,
        `${has('ul[aria-label=Characters] li + li')}?.checkVisibility()`,
      );
      await search.fill('');
      await page.waitForTimeout(500);
      await time(
        within(50, "a letter in the sidebar's search"),
        'keydown',
        typeLetter,
        `${has('[type=search]')}.value === 'a'`,
      );
      await page.waitForTimeout(500);
      const summary = `${has('aside[aria-label="Knowledge Base"] [role=status]')}.textContent`;
      const isNarrowed = `${summary} !== ${JSON.stringify(await page.evaluate(summary))}`;
      await time(within(50, 'the lists after a further letter'), 'keydown', () => page.keyboard.press('r'), isNarrowed);
      await search.fill(hero);
      await page.getByText('1 match in').waitFor();
      // Its Provenance tab has the count of its facts by then.
      const hasCount = `/\\d{3}/.test(${has('[role=dialog] [role=tablist]')}?.textContent)`;
      await time(within(300, 'an editor with 2,000 facts'), 'click', press('Edit'), hasCount);
      await page.getByLabel('Role', { exact: true }).fill(`pilot ${run}`);
      const isSaved = `!${has('[role=dialog]')} && ${has('ul[aria-label=Characters]')}.textContent.includes('pilot ${run}')`;
      await time(within(200, 'a Save, answered and shown'), 'click', press('Save'), isSaved);
    }
    await page.close();
    await ended;

    showMedians();
  });
