import { type Recorder, startRecorder } from './recorder';

/** The last lines that runs end with, beside the recorder's own. Each answers the exit code. */

/** Ends a run that closes with "ALL GREEN", or with its failed assertions in one line. */
export function finishAllGreen(name: string, { failures }: Recorder): 0 | 1 {
  const outcome = failures.length === 0 ? 'ALL GREEN' : `${failures.length} FAILED — ${failures.join(' · ')}`;
  console.log(`\n${name} smoke: ${outcome}`);
  return failures.length === 0 ? 0 : 1;
}

/** Ends a run whose last line tells how many assertions passed and failed. One that was never reached has failed. */
export function finishWithCounts(name: string, { count, failures }: Recorder, planned: number): 0 | 1 {
  const passed = count - failures.length;
  const failed = planned - passed;
  console.log(`${name} ${passed} ${failed} — ${failed === 0 ? 'all assertions PASS' : 'FAILURES ABOVE'}`);
  return failed === 0 ? 0 : 1;
}

/** Ends a run that names each failed assertion on a line of its own. `about` stands after the count of failures. */
export function finishWithFailures(name: string, { failures }: Recorder, about = ''): 0 | 1 {
  console.log(`\n${name}: ${failures.length === 0 ? 'all assertions passed' : `${failures.length} FAILED${about}`}`);
  for (const label of failures) console.log(`  - ${label}`);
  return failures.length === 0 ? 0 : 1;
}

/**
 * A run that closes with a line of its own when all went well, which `job` answers, and else with its failures in one
 * line. An error that escapes `job` ends the run.
 */
export async function runToPass(
  name: string,
  job: (recorder: Recorder) => string | Promise<string>,
  { outOfAll = false } = {},
): Promise<0 | 1> {
  const recorder = startRecorder(name);
  const { failures } = recorder;
  try {
    const passed = await job(recorder);
    const failed = outOfAll ? `${failures.length} of ${recorder.count}` : failures.length;
    console.log(failures.length === 0 ? passed : `${name} FAILED (${failed}): ${failures.join(' | ')}`);
  } catch (failure) {
    console.log(`${name} FAILED (threw): ${failure instanceof Error ? failure.stack : failure}`);
    return 1;
  }
  return failures.length === 0 ? 0 : 1;
}
