/*
 * Makes sure that a series is open, then seeds candidates into it and prints the seeder's answer,
 * with exit code 1 when there is no series to open.
 */
import { hasSeries } from '../../../db/database';
import { listSeries } from '../../../db/queries/series/series';
import { createLogger } from '../../../services/app/logger';
import { seedDevCandidates } from '../../../services/ingestion/devSeed';
import { openSeries } from '../../../services/series/seriesSwitch';

/** Puts the sample candidates into the open series, or else into the first. */
export function runSeedCandidates(): 0 | 1 {
  if (!hasSeries()) {
    const [first] = listSeries();
    // An empty list leaves first undefined, and the run ends before anything is seeded.
    if (!first) {
      console.log('SEED_CANDIDATES_SKIP no series exist — create one in the app first');
      return 1;
    }
    openSeries(first);
    createLogger('Main').info(`Seeder opened first series DB: ${first.name} (${first.dbPath})`);
  }
  console.log(`SEED_CANDIDATES_OK ${seedDevCandidates()}`);
  return 0;
}
