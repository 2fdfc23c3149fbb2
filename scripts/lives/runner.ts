import type { RunnerTestCase } from 'vitest';
import { TestRunner } from 'vitest';

declare module 'vitest' {
  interface TaskMeta {
    /** Conditions without which the test failed, and those without which it passed though they made a difference in it. */
    held?: number[];
    lived?: number[];
    isBroken?: boolean;
  }
}

/**
 * Runs each test as it is, and then once more for every condition that made a difference in it, without that condition. Those
 * that a test of this process has held are not tried again. What came out is in the test's `meta`.
 */

const MOST_MS = 60_000;

const heldIds = new Set<number>();
const differed = new Set<number>();
/** Undefined where the test runs as it is. */
let leftOut: number | undefined;
let began = 0;

/** The value that a condition has in this run. */
function leaveOut(id: number, without: unknown, value: unknown): unknown {
  if (leftOut !== undefined) {
    // A loop may have lost its end.
    if (performance.now() - began > MOST_MS) throw new Error('This takes too long.');
    return id === leftOut ? without : value;
  }
  if (typeof without !== 'function') {
    if (Boolean(value) !== without) differed.add(id);
    return value;
  }
  return (...given: unknown[]): unknown => {
    const isKept = (value as (...given: unknown[]) => unknown)(...given);
    if (!isKept) differed.add(id);
    return isKept;
  };
}
Object.assign(globalThis, { leaveOut });

export default class extends TestRunner {
  private trials: number[] = [];

  override async onBeforeRunTask(test: RunnerTestCase): Promise<void> {
    await super.onBeforeRunTask(test);
    let hasBegun = false;
    // Only its first run tells how many follow, so their number is asked for before each.
    const timesLeft = (): number => {
      const goesOn = !hasBegun || this.trials.length > 0;
      hasBegun = true;
      return goesOn ? Number.MAX_SAFE_INTEGER : -1;
    };
    Object.assign(test, { repeats: { valueOf: timesLeft } });
    differed.clear();
  }

  override onBeforeTryTask(test: RunnerTestCase): void {
    super.onBeforeTryTask(test);
    leftOut = this.trials.shift();
    began = performance.now();
  }

  onAfterRetryTask({ meta, result }: RunnerTestCase): void {
    const hasFailed = result?.state === 'fail';
    if (leftOut !== undefined) {
      const ids = hasFailed ? 'held' : 'lived';
      meta[ids] = [...(meta[ids] ?? []), leftOut];
      if (hasFailed) heldIds.add(leftOut);
    } else if (hasFailed) meta.isBroken = true;
    else this.trials = [...differed].filter((id) => !heldIds.has(id));
    Object.assign(result ?? {}, { state: 'pass', errors: undefined });
    leftOut = undefined;
  }
}
