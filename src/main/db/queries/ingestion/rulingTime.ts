import { parseStoredTime } from '../../../../shared/common/storedTime';
import { getRawDatabase, type RawDatabase } from '../../database';
import { perConnection } from '../../perConnection';

const timeOf = (stored = ''): number => parseStoredTime(stored).getTime() || 0;

const newestTimes = perConnection((raw: RawDatabase) => ({
  ruling: timeOf(
    raw.prepare<[], string>("SELECT coalesce(max(updated_at), '') FROM ingestion_candidates").pluck().get(),
  ),
  /** When she last saved, deleted or merged something. */
  others: raw
    .prepare<[], string>(
      `SELECT saved_at FROM record_saves WHERE rowid = (SELECT max(rowid) FROM record_saves)
       UNION ALL
       SELECT created_at FROM identity_merges WHERE rowid = (SELECT max(rowid) FROM identity_merges)`,
    )
    .pluck(),
}));

/**
 * The time of a ruling or a promotion. The last one has the last word, so none is earlier than what the series has already: the clock
 * may have been ahead until today, or on another computer.
 */
export function timeOfRuling(): string {
  const newest = newestTimes(getRawDatabase());
  const lastTime = Math.max(newest.ruling, ...newest.others.all().map((one) => timeOf(one)));
  newest.ruling = Math.max(Date.now(), lastTime + 1);
  return new Date(newest.ruling).toISOString();
}
