import { copyFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { show, within } from '../kit/figures';
import { longWorld } from '../kit/longWorld';
import { createStopwatch, has } from '../kit/shownAfter';
import { startOnSeries } from '../kit/startOnSeries';
import { median } from '../kit/timing';

const CANVAS = 'main canvas';
const STEPS = 20;

/** From each turn of the wheel until its frame is drawn. */
const zoomStepsMs = (page: Page, deltaY: number): Promise<number[]> =>
  page.evaluate(`(async () => {
    const canvas = ${has(CANVAS)};
    const { left, top, width } = canvas.getBoundingClientRect();
    const wheel = { deltaY: ${deltaY}, ctrlKey: true, clientX: left + width / 2, clientY: top + 200, cancelable: true };
    const times = [];
    for (let step = 0; step < ${STEPS}; step += 1) {
      const began = performance.now();
      canvas.dispatchEvent(new WheelEvent('wheel', wheel));
      await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
      times.push(performance.now() - began);
    }
    return times;
  })()`);

/** The timeline of 5,000 scenes in the real window. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    const { page, ended } = await startOnSeries(userDataFolder, (dbPath) => copyFileSync(longWorld(), dbPath));
    await page.getByText('connected', { exact: true }).waitFor();
    await page.evaluate('taleweft.timeline.derive()');
    const { time, showMedians } = createStopwatch(page, 1000);
    const press = (name: string | RegExp) => () => page.getByRole('button', { name }).first().click();
    const shows = (text: string) => `${has('aside[aria-label=Inspector]')}.textContent.includes('${text}')`;

    await time('opening the timeline', 'click', press(/^Timeline/), has(CANVAS));
    await page.getByText('told by here').waitFor();
    const steps = [...(await zoomStepsMs(page, -60)), ...(await zoomStepsMs(page, 60))];
    show(within(85, 'a zoom step'), median(steps), Math.max(...steps), 'the slowest');

    await page.getByRole('searchbox', { name: 'Search the timeline' }).fill('Scene 2500');
    await time('selecting an event', 'click', press(/"Scene 2500"/), shows('Edit scene'));
    await time('opening its editor', 'click', press('Edit scene'), shows('Save changes'));
    await page.getByLabel('Title', { exact: true }).fill('Halfway');
    await time('an edit, saved and shown', 'click', press('Save changes'), shows('HalfwayEvent'));
    await page.close();
    await ended;
    showMedians();
  });
