import { copyFileSync } from 'node:fs';
import { closeDatabase, initDatabase, inTransaction } from '../../src/main/db/database';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { deriveTimeline } from '../../src/main/services/timeline/deriveTimeline';
import { ROUTES } from '../../test/renderer/routes';
import { MOST_HOLD_MS, show, within } from '../kit/figures';
import { addLocalMaps } from '../kit/localMaps';
import { longWorld } from '../kit/longWorld';
import { startOnSeries } from '../kit/startOnSeries';
import { WATCHED, watchProgram } from '../kit/watchedProgram';

/** By then the slowest page has asked for all that it shows. */
const VISIT_MS = 3000;

function prepare(dbPath: string): void {
  copyFileSync(longWorld(), dbPath);
  initDatabase(dbPath);
  deriveTimeline();
  inTransaction(addLocalMaps);
  closeDatabase();
}

/** How long the first visit of each page keeps the main process from answering anything else. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    const application = await startOnSeries(userDataFolder, prepare, WATCHED);
    const { page, ended } = application;
    await page.getByText('connected', { exact: true }).waitFor({ timeout: 120_000 });
    const chapterId = await page.evaluate<string>(
      'taleweft.book.ensure().then(({ id }) => taleweft.chapter.list(id)).then((chapters) => chapters.at(-1).id)',
    );
    // The window begins on the first of them, so that one comes last.
    for (const route of ROUTES.toReversed()) {
      const { holdMs } = await watchProgram(application, async () => {
        await page.evaluate(`location.hash = '${route.replace(':chapterId', chapterId)}'`);
        await page.waitForTimeout(VISIT_MS);
      });
      show(within(MOST_HOLD_MS, `main loop held by ${route}`), holdMs);
    }
    await page.close();
    await ended;
  });
