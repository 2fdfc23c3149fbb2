import type { Recorder } from './recorder';

/** Ends a run that closes with "ALL GREEN", or with its failed assertions in one line. */
export function finishAllGreen(name: string, { failures }: Recorder): 0 | 1 {
  const outcome = failures.length === 0 ? 'ALL GREEN' : `${failures.length} FAILED — ${failures.join(' · ')}`;
  console.log(`\n${name} smoke: ${outcome}`);
  return failures.length === 0 ? 0 : 1;
}
