import { closeDatabase, initDatabase } from '../../src/main/db/database';
import { listTexts } from '../../src/main/db/queries/identity/tableRows';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { within } from '../kit/figures';
import { createStopwatch, has } from '../kit/shownAfter';
import { startOnLongSeries } from '../kit/startOnSeries';

const RUNS = 5;
/** By then the graph of the long series has followed a new name. */
const GRAPH_FOLLOWS_MS = 3000;

/** A rename and a merge in a record's editor on a long series, in the real window. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    let people: string[] = [];
    const { page, ended } = await startOnLongSeries(userDataFolder, (dbPath) => {
      initDatabase(dbPath);
      people = listTexts('character_profiles', 'name');
      closeDatabase();
    });
    const { time, showMedians } = createStopwatch(page, 500);
    const press = (name: string) => () => page.getByRole('button', { name }).first().click();
    const isClosed = `!${has('[role=dialog]')}`;
    async function edit(name: string): Promise<void> {
      await page.waitForTimeout(GRAPH_FOLLOWS_MS);
      await page.getByRole('searchbox').fill(name);
      await page.getByText('1 match in').waitFor();
      await press('Edit')();
      await page.getByLabel('Name', { exact: true }).waitFor();
    }

    await page.getByText('connected', { exact: true }).waitFor();
    await page.getByRole('navigation').getByRole('button', { name: "Writer's Room" }).click();
    for (let run = 0; run < RUNS; run += 1) {
      const [name = '', other = ''] = [people[run], people[RUNS + run]];
      await edit(name);
      await page.getByLabel('Name', { exact: true }).fill(`${name} Voss`);
      const isRenamed = `${has('ul[aria-label=Characters]')}?.textContent.includes('${name} Voss')`;
      await time(within(200, 'a rename, shown'), 'click', press('Save'), `${isClosed} && ${isRenamed}`);

      await edit(other);
      await press('Merge into another')();
      await page.keyboard.press('Enter');
      await page.keyboard.type(`${name} Voss`);
      await page.keyboard.press('Enter');
      const isMerged = `!${has('ul[aria-label=Characters]')}?.textContent.includes('${other}')`;
      await time(within(200, 'a merge, shown'), 'click', press('Yes — merge this'), `${isClosed} && ${isMerged}`);
    }
    await page.close();
    await ended;

    showMedians();
  });
