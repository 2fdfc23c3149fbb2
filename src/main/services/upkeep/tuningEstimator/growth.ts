/*
 * Works out from the recorded samples how many bytes a day the database gains and how large it
 * would be in 90 days, or says why no trend can be given yet.
 */
import { parseStoredTime } from '../../../../shared/common/storedTime';
import type { GrowthReading } from '../../../../shared/types/upkeep/tuning';
import { listObservations } from '../../../db/queries/upkeep/storageObservations';

const PROJECTION_DAYS = 90;
const MS_PER_DAY = 86_400_000;

const unavailable = (have: number, reason: string): GrowthReading => ({ available: false, reason, have, need: 2 });

/** How fast the series grows, from its oldest sample to its newest. Too little to go by is never a rate of zero. */
export function readGrowth(): GrowthReading {
  const samples = listObservations();
  // The samples come newest first. A single one is both newest and oldest.
  const [newest, oldest] = [samples.at(0), samples.at(-1)];
  if (!newest || !oldest) {
    return unavailable(
      0,
      'Taleweft has not recorded how big this series is yet. The first measurement is taken when you open this page.',
    );
  }
  if (samples.length === 1) {
    return unavailable(
      1,
      'Taleweft has one measurement of this series so far. A second one, on a later day, is what makes a trend.',
    );
  }
  const days =
    (parseStoredTime(newest.observedAt).getTime() - parseStoredTime(oldest.observedAt).getTime()) / MS_PER_DAY;
  if (Number.isNaN(days) || days < 1) {
    // However many samples there are, within one day they count as a single measurement, hence 1.
    return unavailable(
      1,
      'Taleweft has measurements of this series, but they are all from within a day of each other. A trend needs measurements at least a day apart.',
    );
  }
  // From 100 MB to 130 MB in 10 days is 3 MB a day, which projects to 130 + 270 = 400 MB.
  const bytesPerDay = (newest.dbBytes - oldest.dbBytes) / days;
  return {
    available: true,
    bytesPerDay,
    currentBytes: newest.dbBytes,
    projectedBytes90d: newest.dbBytes + bytesPerDay * PROJECTION_DAYS,
    samples: samples.length,
    firstObservedAt: oldest.observedAt,
    lastObservedAt: newest.observedAt,
  };
}
