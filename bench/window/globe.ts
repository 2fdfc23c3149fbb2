import { copyFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { show, within } from '../kit/figures';
import { longWorld } from '../kit/longWorld';
import { createStopwatch, has } from '../kit/shownAfter';
import { startOnSeries } from '../kit/startOnSeries';
import { median } from '../kit/timing';

const FRAMES = 60;
const IS_DRAWN = `${has('main')}.textContent.includes(' markers')`;
const CAN_PLAY = `${IS_DRAWN} && /[1-9]\\d* movers? placed/.test(${has('main')}.textContent)`;

/** The time of each frame, while a hand turns the globe or while it rests. */
const framesMs = (page: Page, { turning }: { turning: boolean }): Promise<number[]> =>
  page.evaluate(`(async () => {
    const surface = ${has('.map-surface')};
    const { x, y, width, height } = surface.getBoundingClientRect();
    const send = (type, step) => ${turning} && surface.dispatchEvent(new MouseEvent(type,
      { clientX: x + width / 2 + 2 * step, clientY: y + height / 2, bubbles: true, cancelable: true, view: window }));
    const nextFrame = () => new Promise((answer) => requestAnimationFrame(() => answer(performance.now())));
    const frames = [];
    send('mousedown', 0);
    for (let step = 1, last = await nextFrame(); step <= ${FRAMES}; step += 1) {
      send('mousemove', step);
      const now = await nextFrame();
      frames.push(now - last);
      last = now;
    }
    send('mouseup', ${FRAMES});
    return frames;
  })()`);

async function showFrames(page: Page, what: string, hand: { turning: boolean }): Promise<void> {
  const session = await page.context().newCDPSession(page);
  // The thread's own time, which other work on the machine doesn't lengthen.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  async function spentMs(metric: string): Promise<number> {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === metric)?.value ?? Number.NaN);
  }
  const [work, script] = [await spentMs('TaskDuration'), await spentMs('ScriptDuration')];
  const frames = await framesMs(page, hand);
  const perFrame = async (metric: string, before: number) => ((await spentMs(metric)) - before) / FRAMES;
  show(hand.turning ? within(35, what) : what, median(frames));
  show('  work of the page', await perFrame('TaskDuration', work));
  show(hand.turning ? '  of it script' : within(16, '  of it script'), await perFrame('ScriptDuration', script));
}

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
