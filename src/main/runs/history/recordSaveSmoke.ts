/*
 * Runs a list of history checks in a fixed order against one in-memory database and one graph,
 * then cleans up and optionally times a write. The checks share a single context object holding
 * the graph, two working folders and an attempt function. That function turns each result, or a
 * thrown error, into a reported line. The timing pass comes last and uses a database named in the
 * environment, not the in-memory one.
 */
import { existsSync, mkdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { getRawDatabase, initDatabase } from '../../db/database';
import { notedWrite } from '../../services/history/notedWrites';
import { type Closing, ESCAPES } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { withCopyOfSeries, withOpenedSeries } from '../kit/realSeries';
import { selfCheck } from '../kit/selfCheck';
import { checkAttribution, checkDeletedRecords } from './deletedRecordsSmoke';
import { checkEventHistory } from './eventHistorySmoke';
import { checkFactHistory } from './factHistorySmoke';
import type { HistoryCheck } from './historyCheck';
import { checkLinkHistory } from './linkHistorySmoke';
import { checkMapMadeRecords } from './mapMadeRecordsSmoke';
import { checkMintedRecords } from './mintHistorySmoke';
import { checkReadingHistory } from './readingHistorySmoke';
import { checkSavedEdits } from './savedEditsSmoke';
import { checkSavedPictures } from './savedPicturesSmoke';

const closing: Closing = {
  passed: ({ name }) => `${name}_OK`,
  failed: ({ name, failed, labels }) => `${name}_FAIL (${failed}): ${labels.join(' | ')}`,
  escaped: ESCAPES.threw,
};

/** Proves that every way in which a record changes leaves the right entry in its History. */
export const runRecordSaveSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'SAVE_SMOKE', banner: 'SAVE_SMOKE — every Save is kept (72-01)', closing }, async ({ ok }) => {
    const work = join(tmpdir(), `kelmo-save-smoke-${process.pid}`);
    // A throw inside a body becomes a failed label, so the checks after it still run. Code that a
    // check runs outside attempt has no such cover: a throw there leaves withGraph and skips the
    // remaining checks.
    const attempt: HistoryCheck['attempt'] = async (label, body) => {
      try {
        ok(label, ...(await body()));
      } catch (failure) {
        ok(label, false, failure instanceof Error ? failure.message : failure);
      }
    };
    try {
      await withGraph(async (graph) => {
        initDatabase(':memory:');
        const check = { graph, media: join(work, 'media'), incoming: join(work, 'incoming'), attempt };
        mkdirSync(check.incoming, { recursive: true });
        await checkSavedEdits(check);
        await checkSavedPictures(check);
        await checkDeletedRecords(check);
        await checkMapMadeRecords(check);
        await checkMintedRecords(check);
        await checkAttribution(check);
        await checkReadingHistory(check);
        await checkLinkHistory(check);
        await checkFactHistory(check);
        await checkEventHistory(check);
      });
    } finally {
      // With force set, removal does not throw when the folder was never made, for instance if
      // withGraph failed before mkdirSync.
      rmSync(work, { recursive: true, force: true });
      // Being in the finally block, the timing also runs after a check has thrown. An unset
      // variable skips it.
      const { KELMO_SAVE_TIMING_DB: timed } = process.env;
      // A series of the author's would be upgraded, and any other database would become one.
      if (timed) await (existsSync(timed) ? withCopyOfSeries : withOpenedSeries)(timed, () => measureNotedWrite(timed));
    }
  });

const COUNTED = ['character_profiles', 'location_profiles', 'prop_profiles', 'secret_profiles', 'story_arcs'];

/** Times what an act costs in a real series, where every record is compared before and after it. */
async function measureNotedWrite(dbPath: string): Promise<void> {
  // The table name is spliced into the SQL because an identifier cannot be a bound parameter, so
  // pass only fixed names. The pluck call makes get return the bare number instead of a row
  // object.
  const rowsOf = (table: string) => getRawDatabase().prepare(`SELECT count(*) FROM ${table}`).pluck().get() as number;
  const counts = COUNTED.map((table) => `${table}=${rowsOf(table)}`);
  const saves = rowsOf('record_saves');
  const times: string[] = [];
  for (let round = 0; round < 5; round += 1) {
    const start = performance.now();
    // The act does nothing, so the time measured is the cost of notedWrite itself. Rounds are
    // listed separately, so a slow first one stays visible.
    await notedWrite('canon', () => undefined);
    times.push((performance.now() - start).toFixed(1));
  }
  console.log(
    `TIMING ${dbPath}: ${counts.join(' ')} · notedWrite (no-op act) ms = ${times.join(', ')} · record_saves written: ${rowsOf('record_saves') - saves}`,
  );
}
