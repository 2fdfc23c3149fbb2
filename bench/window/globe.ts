import { copyFileSync } from 'node:fs';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { within } from '../kit/figures';
import { longWorld } from '../kit/longWorld';
import { createStopwatch, has } from '../kit/shownAfter';
import { startOnSeries } from '../kit/startOnSeries';
import { showElements, showFrames } from '../kit/windowFrames';

const IS_DRAWN = `${has('main')}.textContent.includes(' markers')`;
const CAN_PLAY = `${IS_DRAWN} && /[1-9]\\d* movers? placed/.test(${has('main')}.textContent)`;

/** The globe of 3,000 places, 10,000 relations and 2,000 movers in the real window. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    const { page, ended } = await startOnSeries(userDataFolder, (dbPath) => copyFileSync(longWorld(), dbPath));
    await page.getByText('connected', { exact: true }).waitFor({ timeout: 120_000 });
    await page.setViewportSize({ width: 1600, height: 950 });
    await page.evaluate('taleweft.timeline.derive()');
    const { time, showMedians } = createStopwatch(page, 2000);
    const press = (name: string | RegExp) => () => page.getByRole('button', { name }).first().click();

    await time(within(1500, 'opening the globe, first time'), 'click', press(/^Globe/), IS_DRAWN);
    for (const [what, isShown] of [
      [within(1500, 'opening it again'), IS_DRAWN],
      ['… until the story can be played', CAN_PLAY],
    ] as const) {
      for (let run = 0; run < 3; run += 1) {
        await page.evaluate("location.hash = '/search'");
        await time(what, 'click', press(/^Globe/), isShown);
      }
    }
    await page.waitForTimeout(3000);
    await showElements(page);

    // By the middle of the story some 1,500 movers are on their way.
    const scrubber = page.getByRole('slider', { name: 'Scrub story-time' });
    await scrubber.fill(String(Math.round(Number(await scrubber.getAttribute('max')) / 2)));
    await showFrames(page, 'a frame of turning the globe', { turning: true });
    await press('▶ Play')();
    await showFrames(page, 'a frame of playing', { turning: false });
    await page.getByRole('tab', { name: 'Timeline' }).click();
    await showFrames(page, '… beside the timeline', { turning: false });
    await page.close();
    await ended;
    showMedians();
  });
