import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import { type Label, show, showHold } from './figures';

/** The middle of several times: one pause of the machine doesn't count. */
export const median = (times: number[]): number => times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

export async function medianMs(runs: number, job: (run: number) => unknown): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < runs; run += 1) {
    const began = performance.now();
    await job(run);
    times.push(performance.now() - began);
  }
  return median(times);
}

/** The longest time for which `job` kept the main loop from turning. */
export async function longestHoldMs(job: () => unknown): Promise<number> {
  const pauses = monitorEventLoopDelay({ resolution: 1 });
  pauses.enable();
  // A hold is only seen between two turns of the loop.
  await wait(5);
  await job();
  await wait(5);
  pauses.disable();
  return pauses.max / 1e6;
}

/** Runs `job` once, and reports its time with its longest hold of the main loop. */
export async function showLongWork<T>(label: Label, job: () => T | Promise<T>, holdsBecause?: string): Promise<T> {
  let [answer, ms] = [undefined as T, 0];
  const holdMs = await longestHoldMs(async () => {
    ms = await medianMs(1, async () => (answer = await job()));
  });
  show(label, ms);
  showHold(holdMs, holdsBecause);
  return answer;
}
