import type { Page } from 'playwright-core';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { show, within } from '../kit/figures';
import { createStopwatch, has } from '../kit/shownAfter';
import { startOnLongSeries } from '../kit/startOnSeries';
import { median } from '../kit/timing';

const CANVAS = 'main [role=img][aria-busy]';
const IS_PLACED = has('main [role=img][aria-busy=false]');

/** Moves the view once a frame, as a hand would. Answers each frame's time, and the time until the edges are sharp. */
const moveView = (page: Page, gesture: 'zoom' | 'pan') =>
  page.evaluate<{ frames: number[]; sharpMs: number }>(`(async () => {
    const canvas = document.querySelector('${CANVAS}');
    const { x, y, width, height } = canvas.getBoundingClientRect();
    const at = (step) => ({ clientX: x + 2 + step, clientY: y + 2 + step, bubbles: true, cancelable: true, view: window });
    const middle = { ...at(0), clientX: x + width / 2, clientY: y + height / 3 };
    const nextFrame = () => new Promise((answer) => requestAnimationFrame(() => answer(performance.now())));
    const frames = [];
    canvas.dispatchEvent(new MouseEvent('mousedown', at(0)));
    for (let step = 0, last = await nextFrame(); step < 60; step += 1) {
      canvas.dispatchEvent('${gesture}' === 'pan'
        ? new MouseEvent('mousemove', at(2 * Math.min(step, 60 - step)))
        : new WheelEvent('wheel', { ...middle, deltaY: step < 30 ? -20 : 20 }));
      const now = await nextFrame();
      frames.push(now - last);
      last = now;
    }
    const ended = performance.now();
    canvas.dispatchEvent(new MouseEvent('mouseup', at(0)));
    do await nextFrame(); while (canvas.firstChild.style.transform);
    return { frames, sharpMs: (await nextFrame()) - ended };
  })()`);

/** The knowledge graph of the long series, in the real window. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    const { page, ended } = await startOnLongSeries(userDataFolder, () => undefined);
    const { time, showMedians } = createStopwatch(page, 500);
    const click = (name: string) => () => page.getByRole('button', { name }).first().click();
    await page.getByText('connected', { exact: true }).waitFor({ timeout: 120_000 });
    await page.setViewportSize({ width: 1600, height: 950 });

    await time('opening the graph, first time', 'click', click('Knowledge Graph'), IS_PLACED);
    for (let run = 0; run < 3; run += 1) {
      await page.evaluate("location.hash = '/search'");
      await time('opening the graph again', 'click', click('Knowledge Graph'), IS_PLACED);
    }

    await click('Re-run layout')();
    await page.evaluate(`window.blocks = [];
      new PerformanceObserver((list) => blocks.push(...list.getEntries())).observe({ type: 'longtask' })`);
    const confirm = () => page.getByRole('dialog').getByRole('button', { name: 'Re-run' }).click();
    await time('a force layout', 'click', confirm, `(window.began ||= !${IS_PLACED}) && ${IS_PLACED}`);
    await page.waitForTimeout(500);
    // The browser tells only of blocks above 50 ms.
    show(
      within(100, 'longest block of a layout, at most'),
      await page.evaluate<number>('Math.max(50, ...blocks.map((block) => block.duration))'),
    );

    await time('drawing all edges', 'click', click('On demand'), has('#gv-edges[aria-pressed=false]'));
    for (const gesture of ['zoom', 'pan'] as const) {
      await page.waitForTimeout(500);
      const { frames, sharpMs } = await moveView(page, gesture);
      show(within(20, `a frame of a ${gesture}, all edges`), median(frames));
      show(within(150, '… sharp again after'), sharpMs);
    }
    await page.close();
    await ended;
    showMedians();
  });
