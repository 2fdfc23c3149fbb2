/*
 * Times starting the application and switching stories, with a long series against a new one in
 * the same user data folder. The first run creates both series, and the starts with 'Short' are
 * timed while both are still new. A second run then times the switches and leaves 'Long' open for
 * the last round of starts.
 */
import { copyFileSync } from 'node:fs';
import { withTemporaryFolder } from '../src/main/runs/kit/series';
import type { SeriesRecord } from '../src/shared/types/series';
import { type Application, startApplication } from '../test/window/kit';
import { longSeries } from './longSeries';
import { median, medianMs, show } from './timing';

const STARTS = 5;

const ask = ({ page }: Application, question: string) =>
  page.evaluate(`taleweft.series.${question}`) as Promise<SeriesRecord>;

async function leave({ page, ended }: Application): Promise<void> {
  await page.close();
  // The next start uses the same folder, so this run has to be over first.
  await ended;
}

/** From the start of the program until the last story stands on the screen. */
async function startMs(userDataFolder: string, story: string): Promise<number> {
  const times: number[] = [];
  for (let start = 0; start < STARTS; start += 1) {
    const began = performance.now();
    const application = await startApplication({ userDataFolder });
    await application.page.getByRole('heading', { name: story, exact: true }).waitFor();
    times.push(performance.now() - began);
    await leave(application);
  }
  return median(times);
}

/** Starting the application and changing from story to story, with a long series beside a new one. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    const first = await startApplication({ userDataFolder });
    const long = await ask(first, "create({ name: 'Long' })");
    const short = await ask(first, "create({ name: 'Short' })");
    await leave(first);
    const shortStart = await startMs(userDataFolder, 'Short');

    // No application is running here, so the file can be replaced under the id that 'Long' already
    // has.
    copyFileSync(longSeries(), long.dbPath);
    const second = await startApplication({ userDataFolder });
    const switchTo = ({ id }: SeriesRecord) => ask(second, `switch('${id}')`);
    const switches = [await medianMs(1, () => switchTo(long)), await medianMs(1, () => switchTo(short))] as const;
    // The starts below wait for the heading 'Long', so that story has to be the open one when this
    // run ends.
    await switchTo(long);
    await leave(second);
    show('starting with a long series', await startMs(userDataFolder, 'Long'), shortStart, 'new series');
    show('switching to a long series', ...switches, 'new series');
  });
