import { copyFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { closeDatabase, getRawDatabase, initDatabase } from '../src/main/db/database';
import { withTemporaryFolder } from '../src/main/runs/kit/series';
import type { SeriesRecord } from '../src/shared/types/series';
import { startApplication } from '../test/window/kit';
import { longSeries } from './longSeries';
import { median, show } from './timing';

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

/**
 * From the author's click or key until the frame is drawn in which `isShown` holds. The page takes the time itself:
 * the driver's own waits would be longer than what is measured.
 */
async function shownAfterMs(page: Page, event: 'click' | 'keydown', act: () => Promise<void>, isShown: string) {
  await page.evaluate(`void (window.shownAfter = new Promise((answer) =>
    addEventListener('${event}', ({ timeStamp }) => {
      const look = () => (${isShown}) ? setTimeout(() => answer(performance.now() - timeStamp)) : requestAnimationFrame(look);
      requestAnimationFrame(look);
    }, { capture: true, once: true })))`);
  await act();
  return page.evaluate<number>('window.shownAfter');
}

const has = (selector: string): string => `document.querySelector('${selector}')`;

/** The writers' room on a long series, in the real window. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    const first = await startApplication({ userDataFolder });
    const { dbPath } = await first.page.evaluate<SeriesRecord>("taleweft.series.create({ name: 'Long' })");
    await first.page.close();
    await first.ended;
    copyFileSync(longSeries(), dbPath);
    const hero = makeHero(dbPath);

    const { page, ended } = await startApplication({ userDataFolder });
    const times = { room: [], letter: [], editor: [], save: [] } as Record<string, number[]>;
    const time = async (what: string, event: 'click' | 'keydown', act: () => Promise<void>, isShown: string) =>
      times[what]?.push(await shownAfterMs(page, event, act, isShown));
    const press = (name: string) => () => page.getByRole('button', { name, exact: true }).first().click();
    const search = page.getByRole('searchbox');

    for (let run = 0; run < RUNS; run += 1) {
      // A new page has read no list yet, as at the author's first visit.
      await page.evaluate("location.hash = '/'");
      await page.reload();
      await page.getByText('connected', { exact: true }).waitFor();
      await page.waitForTimeout(2000);
      const openRoom = () => page.getByRole('navigation').getByRole('button', { name: "Writer's Room" }).click();
      await time('room', 'click', openRoom, has('section[aria-label=Characters]'));
      await search.focus();
      await page.waitForTimeout(500);
      await time('letter', 'keydown', () => page.keyboard.press('a'), has('ul[aria-label=Characters] li + li'));
      await search.fill(hero);
      // Its Provenance tab has the count of its facts by then.
      const hasCount = `/\\d{3}/.test(${has('[role=dialog] [role=tablist]')}?.textContent)`;
      await time('editor', 'click', press('Edit'), hasCount);
      await page.getByLabel('Role', { exact: true }).fill(`pilot ${run}`);
      const isSaved = `!${has('[role=dialog]')} && ${has('ul[aria-label=Characters]')}.textContent.includes('pilot ${run}')`;
      await time('save', 'click', press('Save'), isSaved);
    }
    await page.close();
    await ended;

    show("opening the writers' room", median(times.room ?? []));
    show("a letter in the sidebar's search", median(times.letter ?? []));
    show('an editor with 2,000 facts', median(times.editor ?? []));
    show('a Save, answered and shown', median(times.save ?? []));
  });
