import type { Recorder } from './recorder';

/** Ends a run whose last line tells how many assertions passed and failed. One that was never reached has failed. */
export function finishWithCounts(name: string, { count, failures }: Recorder, planned: number): 0 | 1 {
  const passed = count - failures.length;
  const failed = planned - passed;
  console.log(`${name} ${passed} ${failed} — ${failed === 0 ? 'all assertions PASS' : 'FAILURES ABOVE'}`);
  return failed === 0 ? 0 : 1;
}
