import { closeDatabase, initDatabase, inTransaction } from '../../src/main/db/database';
import { createLexiconTerm } from '../../src/main/db/queries/records/lexicon';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { intakeAndChunk } from '../../src/main/services/ingestion/intake/intakeAndChunk';
import { serializeGfmTable } from '../../src/shared/ingestion/gfmTable';
import { show, within } from '../kit/figures';
import { has, shownAfterMs } from '../kit/shownAfter';
import { startOnSeries } from '../kit/startOnSeries';
import { median } from '../kit/timing';

const RUNS = 5;
const TERMS = 2_000;
const TABLES = 500;

async function fill(dbPath: string): Promise<void> {
  initDatabase(dbPath);
  const table = serializeGfmTable({
    header: ['Ship', 'Crew', 'Port'],
    rows: Array(20).fill(['Petrel', '12', 'Saltmouth']),
  });
  const text = Array.from({ length: TABLES }, (_, at) => `Fleet ${at}\n\n${table}`).join('\n\n');
  await intakeAndChunk({ text, textFormat: 'markdown', title: 'Fleets' });
  inTransaction(() => {
    for (let at = 0; at < TERMS; at += 1)
      createLexiconTerm(`skerry ${at}`, { definition: 'A rock that the tide hides.' });
  });
  closeDatabase();
}

/** The lexicon and the captured tables when there are many, in the real window. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    const { page, ended } = await startOnSeries(userDataFolder, fill);
    await page.getByText('connected', { exact: true }).waitFor();
    const press = (name: string) => () => page.getByRole('button', { name, exact: true }).first().click();
    const pages = [
      { entry: 'Lexicon', list: 'Terms', box: 'Usage' },
      { entry: 'Tables', list: 'Tables', box: 'Row 1, column 1' },
    ];
    for (const { entry, list, box } of pages) {
      const openings: number[] = [];
      const saves: number[] = [];
      for (let run = 0; run < RUNS; run += 1) {
        await page.evaluate("location.hash = '/'");
        await page.waitForTimeout(500);
        const firstCard = has(`main ul[aria-label=${list}] li`);
        openings.push(await shownAfterMs(page, 'click', press(entry), firstCard));
        await press('Edit')();
        await page.getByLabel(box, { exact: true }).fill(`changed ${run}`);
        const isSaved = `!${has('main :is(input, textarea)')} && ${firstCard}.textContent.includes('changed ${run}')`;
        saves.push(await shownAfterMs(page, 'click', press('Save'), isSaved));
      }
      show(within(1000, `opening "${entry}"`), median(openings));
      show(within(200, `a save in "${entry}"`), median(saves));
    }
    await page.close();
    await ended;
  });
