/*
 * Wraps a smoke job in the common self-check, gives it a fresh series file and puts the smoke's
 * name in the failure line.
 */
import { CLOSINGS } from '../kit/closings';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withSeriesFile } from '../kit/series';

/** A self-check of upkeep, on an open series in a scratch folder. */
export function checkOnScratchSeries(
  name: string,
  banner: string,
  job: (recorder: Recorder, dbPath: string) => unknown,
): Promise<number> {
  return selfCheck(
    {
      name,
      banner,
      closing: {
        failed: ({ failed, count, labels }) => `${name} FAILED (${failed}/${count}): ${labels.join(' | ')}`,
        escaped: CLOSINGS.ownLine.escaped,
      },
    },
    (recorder) =>
      withSeriesFile((dbPath) => {
        console.log(`  scratch corpus (NOT a real series): ${dbPath}`);
        // Returned so that the promise of an async job reaches `withSeriesFile` and is not left
        // running unobserved.
        return job(recorder, dbPath);
      }),
  );
}
