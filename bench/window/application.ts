import { copyFileSync } from 'node:fs';
import { closeDatabase, initDatabase } from '../../src/main/db/database';
import { upsertCharacterProfile } from '../../src/main/db/queries/records/characters/characterProfiles';
import { upsertLocationProfile } from '../../src/main/db/queries/records/locationProfiles';
import { withGraph } from '../../src/main/runs/kit/graph';
import { withCopyOfSeries } from '../../src/main/runs/kit/realSeries';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import type { SeriesRecord } from '../../src/shared/types/app/series';
import { type Application, startApplication, until } from '../../test/window/kit';
import { prepareBareFill } from '../kit/bareGraph';
import { show, showAmount, showHold, within } from '../kit/figures';
import { longSeries } from '../kit/longSeries';
import { median, medianMs } from '../kit/timing';
import { WATCHED, watchProgram } from '../kit/watchedProgram';

const STARTS = 5;

const ask = ({ page }: Application, question: string) =>
  page.evaluate(`taleweft.series.${question}`) as Promise<SeriesRecord>;

async function leave({ page, ended }: Application): Promise<void> {
  await page.close();
  await ended;
}

/** From the start of the program until the last story stands on the screen. */
async function startMs(userDataFolder: string, story: string): Promise<number> {
  const times: number[] = [];
  for (let start = 0; start < STARTS; start += 1) {
    const began = performance.now();
    const application = await startApplication({ userDataFolder });
    // The driver's own wait looks only twice a second in the end.
    const isShown = `[...document.querySelectorAll('h1, h2')].some(({ textContent }) => textContent === '${story}')`;
    await until(() => application.page.evaluate(isShown));
    times.push(performance.now() - began);
    await leave(application);
  }
  return median(times);
}

/** The engine fills a new graph while the last one is still there, as it does in a switch. */
const bareFillMs = (): Promise<number> =>
  withCopyOfSeries(longSeries(), () => {
    const fill = prepareBareFill();
    return withGraph(async (earlier) => {
      await fill(earlier);
      return medianMs(5, () => withGraph(fill));
    });
  });

/** Up to date, and with names of its own: what was worked out for one story must not serve the next. */
function makeLong({ name, dbPath }: SeriesRecord): void {
  copyFileSync(longSeries(), dbPath);
  initDatabase(dbPath);
  upsertCharacterProfile({ name: `${name} Stranger` });
  upsertLocationProfile({ name: `${name} Island` });
  closeDatabase();
}

/** To and fro between two long series. */
async function showSwitches(application: Application, both: SeriesRecord[], bareMs: number): Promise<void> {
  const times: number[] = [];
  async function switchUntil(count: number): Promise<void> {
    while (times.length < count) {
      times.push(await medianMs(1, () => ask(application, `switch('${both[times.length % 2]?.id}')`)));
      // The page reads the series that it shows now.
      await application.page.waitForTimeout(500);
    }
  }
  const early = await watchProgram(application, () => switchUntil(10));
  const late = await watchProgram(application, () => switchUntil(50));
  show(within(1.3 * bareMs, 'switching to a long series'), median(times), bareMs, 'bare engine');
  const reason = 'all characters are read in one step, in the midst of which the collector may come';
  showHold(Math.max(early.holdMs, late.holdMs), reason);
  const memory = within(1.1 * early.megabytes, 'memory after 50 switches');
  showAmount(memory, late.megabytes, 'MB', { name: 'after ten', value: early.megabytes });
}

/** Starting the application on a long series, and changing from story to story. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    const first = await startApplication({ userDataFolder });
    const long = [await ask(first, "create({ name: 'Other' })"), await ask(first, "create({ name: 'Long' })")];
    await ask(first, "create({ name: 'Short' })");
    await leave(first);
    const shortStart = await startMs(userDataFolder, 'Short');

    long.forEach(makeLong);
    const bareMs = await bareFillMs();
    const second = await startApplication({ userDataFolder, environment: WATCHED });
    await showSwitches(second, long, bareMs);
    await leave(second);
    show(within(1500, 'starting with a long series'), await startMs(userDataFolder, 'Long'), shortStart, 'new series');
  });
