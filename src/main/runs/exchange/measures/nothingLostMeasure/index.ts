/*
 * Runs the stages one by one over the live series, gathers their answers into one census and
 * writes it beside a transcript. A stage that throws is recorded and the next one still runs. The
 * live files are hashed before the first stage and compared after the last, so the result covers
 * the whole run. It answers 0 when no stage threw and the live files are intact, otherwise 1.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { getInstallation } from '../../../../services/app/installation';
import {
  intactLine,
  isIntact,
  listLiveSeries,
  makeReportFolder,
  startTranscript,
  traceOf,
  watchInstallation,
  withWorkFolder,
  writeJson,
} from '../../../kit/realSeries';
import { passHistoryDoors } from './historyDoors';
import { walkUnderPolicies } from './pageUnderPolicies';
import { priceTables } from './pricedTables';
import { bundleRetiredTable } from './retiredTable';
import { compareShelfLicenses } from './shelfLicenses';
import { PLAN, type Stage } from './stage';

/**
 * Looks, on copies, at each place where something of a series could be lost on its way out or back in. It judges no
 * finding: it fails when a stage can't be carried out, or when a live file has changed meanwhile.
 */

const STAGES: Record<string, Stage> = {
  A: priceTables,
  A75: bundleRetiredTable,
  B: passHistoryDoors,
  E: compareShelfLicenses,
  D: walkUnderPolicies,
};

export async function runNothingLostMeasure(): Promise<0 | 1> {
  // `||` rather than `??`, so a variable set to an empty text falls back to the installed folder
  // as well.
  const userData = process.env.KELMO_NOTHINGLOST_ROOT || getInstallation().userDataFolder;
  const seriesRoot = join(userData, 'series');
  if (!existsSync(seriesRoot)) throw new Error(`no series folder under ${userData}`);
  const series = listLiveSeries(seriesRoot);
  if (series.length === 0) throw new Error(`There is no series in ${seriesRoot}.`);
  const reports = makeReportFolder(PLAN);
  // Must come before any stage: a change made earlier than this snapshot would not show in the
  // comparison.
  const watch = await watchInstallation(userData);
  const { say, writeTo } = startTranscript();
  return withWorkFolder('nothing-lost-', async (temporary) => {
    const now = new Date().toISOString();
    say(`NOTHING LOST · ${PLAN} · ${now} · live ${userData} (copied, never opened) · temp ${temporary}`);
    say(`live files hashed: ${watch.before.size}`);

    const census: Record<string, object> = {};
    let hasThrown = false;
    for (const [key, stage] of Object.entries(STAGES)) {
      try {
        // A folder per key keeps stages apart, since several of them use the same names inside,
        // such as `tmp`.
        census[key] = await stage({ series, folder: join(temporary, key), say });
      } catch (failure) {
        census[key] = { threw: traceOf(failure) };
        say(`PART ${key} THREW: ${traceOf(failure)}`);
        hasThrown = true;
      }
    }

    const files = await watch.compare();
    say(`\n${intactLine(files)}`);
    // Both reports are written before the result is worked out, so a run that ends in 1 because of
    // a stage still leaves its findings. `liveIntact` stands beside the stage keys.
    writeJson(join(reports, 'census.json'), { ...census, liveIntact: isIntact(files) });
    writeTo(join(reports, 'measure.log'));
    return !hasThrown && isIntact(files) ? 0 : 1;
  });
}
