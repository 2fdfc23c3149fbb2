/*
 * Measures how smoothly the page draws, by the time between frames and by the work its thread does
 * for each. showFrames reads the browser's counters, lets framesMs run a fixed number of frames
 * inside the page, and reads the counters again. The mouse events are made in the page itself, and
 * none are sent while the globe rests.
 */
import type { Page } from 'playwright-core';
import { show, showAmount, within } from './figures';
import { has } from './shownAfter';
import { median } from './timing';

/**
 * Both the length of the loop in the page and the divisor for the work per frame, so the two have
 * to stay one number.
 */
const FRAMES = 60;

/** What the browser has to keep, and to look through at each change of style. */
export const showElements = async (page: Page): Promise<void> =>
  showAmount('elements on the page', await page.evaluate<number>("document.querySelectorAll('*').length"), '');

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

export async function showFrames(page: Page, what: string, hand: { turning: boolean }): Promise<void> {
  const session = await page.context().newCDPSession(page);
  // The thread's own time, which other work on the machine doesn't lengthen.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  // The counters are in seconds and keep adding up, so a single reading says nothing about the
  // frames. A metric that isn't reported gives NaN rather than a flattering 0.
  async function spentMs(metric: string): Promise<number> {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === metric)?.value ?? Number.NaN);
  }
  const [work, script] = [await spentMs('TaskDuration'), await spentMs('ScriptDuration')];
  const frames = await framesMs(page, hand);
  // If the counter stood at 500 ms before the frames and stands at 800 ms now, each of the 60
  // frames took 5 ms.
  const perFrame = async (metric: string, before: number) => ((await spentMs(metric)) - before) / FRAMES;
  // The limit of 35 applies only while the globe turns, and the limit of 16 on script only while
  // it rests.
  show(hand.turning ? within(35, what) : what, median(frames));
  show('  the longest', Math.max(...frames));
  show('  work of the page', await perFrame('TaskDuration', work));
  show(hand.turning ? '  of it script' : within(16, '  of it script'), await perFrame('ScriptDuration', script));
}
