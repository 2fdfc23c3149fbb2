import { setImmediate as letOthersWork } from 'node:timers/promises';

export const SLICE_MS = 20;

/** Does a job for each item, and lets the window's requests through every few milliseconds. */
export async function forEachInSlices<Item>(items: Iterable<Item>, job: (item: Item) => void): Promise<void> {
  await letOthersWork();
  let since = performance.now();
  for (const item of items) {
    job(item);
    if (performance.now() - since < SLICE_MS) continue;
    await letOthersWork();
    since = performance.now();
  }
}
