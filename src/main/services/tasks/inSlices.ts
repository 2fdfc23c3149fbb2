import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Steps } from '../../../shared/common/steps';

export const SLICE_MS = 20;

let lastTurn = Promise.resolve();

/**
 * One job goes on in each turn of the loop. A page sets several going, whose slices would else add up to one long hold.
 * Who comes from an answer, such as the graph's, is still in the turn that heard it, so a whole one is let pass.
 */
export function letOthersWork(): Promise<void> {
  lastTurn = lastTurn.then(() => nextTurn()).then(() => nextTurn());
  return lastTurn;
}

/** Does a job for each item, and lets the window's requests through every few milliseconds. */
export async function forEachInSlices<Item>(items: Iterable<Item>, job: (item: Item) => void): Promise<void> {
  await letOthersWork();
  let sliceStart = performance.now();
  for (const item of items) {
    job(item);
    if (performance.now() - sliceStart < SLICE_MS) continue;
    await letOthersWork();
    sliceStart = performance.now();
  }
}

/** The same for a computation that says itself where it may be interrupted. */
export async function finishInSlices<Result>(steps: Steps<Result>): Promise<Result> {
  let sliceStart = -Infinity;
  for (;;) {
    if (performance.now() - sliceStart >= SLICE_MS) {
      await letOthersWork();
      sliceStart = performance.now();
    }
    const step = steps.next();
    if (step.done) return step.value;
  }
}
