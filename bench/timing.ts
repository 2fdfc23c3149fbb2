import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';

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

const shown = (ms: number): string => `${ms.toFixed(ms < 10 ? 1 : 0)} ms`.padStart(10);

/** Prints a figure, beside what the bare work takes where there is such a thing. */
export function show(what: string, ours: number, bare?: number, bareName = 'bare SQL'): void {
  console.log(`${what.padEnd(34)}${shown(ours)}${bare === undefined ? '' : `   ${bareName}${shown(bare)}`}`);
}

/** Runs `job` once, and prints its time beside its longest hold of the main loop. */
export async function showLongWork(what: string, job: () => unknown): Promise<void> {
  let ms = 0;
  const held = await longestHoldMs(async () => {
    ms = await medianMs(1, job);
  });
  show(what, ms, held, 'longest hold');
}
