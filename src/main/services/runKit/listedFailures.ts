import type { Recorder } from './recorder';

/** Ends a run that names each failed assertion on a line of its own. `about` stands after the count of failures. */
export function finishWithFailures(name: string, { failures }: Recorder, about = ''): 0 | 1 {
  console.log(`\n${name}: ${failures.length === 0 ? 'all assertions passed' : `${failures.length} FAILED${about}`}`);
  for (const label of failures) console.log(`  - ${label}`);
  return failures.length === 0 ? 0 : 1;
}
