import { closeDatabase, initDatabase, inTransaction } from '../../src/main/db/database';
import { insertRow, listTexts } from '../../src/main/db/queries/identity/tableRows';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { type Label, within } from '../kit/figures';
import { fillStory } from '../kit/heroStory';
import { createStopwatch, has } from '../kit/shownAfter';
import { startOnLongSeries } from '../kit/startOnSeries';

const RUNS = 5;
const NAMES_WITHOUT_RECORD = 1_000;
const QUEUE = 'ul[aria-label="Groups awaiting a decision"]';

function fillQueues(dbPath: string): void {
  initDatabase(dbPath);
  inTransaction(() => {
    fillStory(listTexts('character_profiles', 'name'));
    for (let at = 0; at < NAMES_WITHOUT_RECORD; at += 1) {
      const stamp = { event_id: `scene ${at}`, entity_kind: 'character', entity_ref: `the stranger ${at}` };
      insertRow('event_participants', { id: `stranger ${at}`, ...stamp });
    }
  });
  closeDatabase();
}

/** The identity queue and the kinship query on a long series, in the real window. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    const { page, ended } = await startOnLongSeries(userDataFolder, fillQueues);
    await page.getByText('connected', { exact: true }).waitFor();
    const { time: timeAct, showMedians } = createStopwatch(page, 500);
    const time = (what: Label, name: string, isShown: string) =>
      timeAct(what, 'click', () => page.getByRole('button', { name }).first().click(), isShown);
    const waiting = `${has(QUEUE)}.dataset.totalRows`;
    const queueChanges = async () => `${waiting} !== '${await page.evaluate(waiting)}'`;

    for (let run = 0; run < RUNS; run += 1) {
      await time(within(1000, 'opening the identity queue'), 'Identity Queue', has(`${QUEUE} li`));
      await time(within(200, 'names ruled different, shown'), "don't ask again", await queueChanges());
      const card = page.locator(`${QUEUE} > li`).first();
      for (const tick of await card.getByRole('checkbox').all()) await tick.check();
      await time(within(200, 'a merge, shown'), 'Merge 1 into', await queueChanges());
      await time(within(200, 'a ruling while the graph follows'), "don't ask again", await queueChanges());
      await page.getByText('graph rebuilt').waitFor();

      await time(within(1000, 'opening the kinship query'), 'Kinship Query', has('main select option + option'));
      for (let step = 0; step < 3; step += 1) await page.getByRole('button', { name: '+ Add step' }).click();
      await time('three steps from everybody', 'Run query', has('ul[aria-label="Matched characters"] li'));
    }
    await page.close();
    await ended;

    showMedians();
  });
