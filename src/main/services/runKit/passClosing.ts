import { type Recorder, startRecorder } from './recorder';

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
