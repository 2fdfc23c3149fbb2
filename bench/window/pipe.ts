import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type DesktopWindow, openWindow } from '../../desktop';
import { openBrowserPage } from '../../desktop/browserPage';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { show } from '../kit/figures';
import { medianMs } from '../kit/timing';

const CALLS = 500;
const LONG = 50_000_000;

/** Asks what the benchmark tells it to, and says how long each took as the page sees it. */
const PAGE = `
  const median = (times) => times.sort((a, b) => a - b)[times.length >> 1];
  const time = async (what) => { const began = performance.now(); await bridge.ask(what); return performance.now() - began; };
  const times = async (what, runs) => { const all = []; while (runs--) all.push(await time(what)); return median(all); };
  await bridge.ask('up');
  await bridge.ask('done', await times('short', ${CALLS}), await times('long', 5));`;

const BRIDGE = `
  const { ask, expose } = require('desktop-bridge');
  expose('bridge', { ask: (channel, ...args) => ask(channel, args) });`;

/** Opening the window, asking through it and answering at length. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (folder) => {
    const page = pathToFileURL(join(folder, 'index.html')).href;
    writeFileSync(join(folder, 'index.html'), '<script type="module" src="./page.js"></script>');
    writeFileSync(join(folder, 'page.js'), PAGE);
    writeFileSync(join(folder, 'bridge.js'), BRIDGE);
    const settings = {
      title: 'Bench',
      width: 1600,
      height: 1000,
      minWidth: 0,
      minHeight: 0,
      backgroundColor: '#000000' as const,
      page,
      bridge: join(folder, 'bridge.js'),
      userDataFolder: join(folder, 'data'),
      isHidden: true,
      answer: () => null,
      isOwnPage: () => true,
      onForeignAddress: () => undefined,
    };
    const long = 'a'.repeat(LONG);

    const ours = await new Promise<number[]>((resolve) => {
      const began = performance.now();
      let start = 0;
      const window: DesktopWindow = openWindow({
        ...settings,
        answer({ channel, args }) {
          if (channel === 'up') start = performance.now() - began;
          if (channel === 'done') void window.close().then(() => resolve([start, ...(args as number[])]));
          return channel === 'long' ? long : null;
        },
      });
    });
    const bare = await measurePipe(settings, long);
    ['start to a page that asks', 'a request and its answer', 'an answer of 50 MB'].forEach((what, at) => {
      show(what, ours[at] ?? 0, bare[at] ?? 0, 'bare pipe');
    });
  });

/** The same over the naked pipe: a browser that answers, a command, and a text sent in one command. */
async function measurePipe(settings: Parameters<typeof openBrowserPage>[0], long: string): Promise<number[]> {
  const began = performance.now();
  const page = openBrowserPage(settings);
  const evaluate = (expression: string) => page.command('Runtime.evaluate', { expression });
  await evaluate('1');
  const start = performance.now() - began;
  const call = await medianMs(CALLS, () => evaluate('1'));
  const longText = `void ${JSON.stringify(long)}`;
  const longCall = await medianMs(1, () => evaluate(longText));
  await page.close();
  return [start, call, longCall];
}
