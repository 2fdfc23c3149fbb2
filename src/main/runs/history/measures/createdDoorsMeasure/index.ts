/*
 * Measures, for each series asked for, which ways of creating or removing records leave History
 * behind. On a copy it counts the records without History, times a write that changes nothing,
 * then runs the doors one by one with a census around each. The imports are measured afterwards
 * from a second copy of the live database, so the records made by the doors don't reach them. The
 * figures are both spoken to the transcript and returned as one object per series.
 */
import { dirname, join } from 'node:path';
import { importBundle } from '../../../../services/exchange/bundle/importBundle';
import { writeBundle } from '../../../../services/exchange/bundle/writeBundle';
import { writeReadable } from '../../../../services/exchange/readable/readableFile';
import { importReadable } from '../../../../services/exchange/readable/readableImport';
import type { GraphClient } from '../../../../services/graph/GraphClient';
import { notedWrite } from '../../../../services/history/notedWrites';
import {
  copySeries,
  type LiveSeries,
  measureEachSeries,
  startClock,
  type Transcript,
  withCopyAt,
  withFilledGraph,
  withOpenedSeries,
  withWorkFolder,
} from '../../../kit/realSeries';
import { withRegistryIn } from '../../../kit/series';
import { doorsInTurn } from './doors';
import { reportDoor, reportNoHistory } from './recordCensus';

/** Which of the ways to make or remove a record outside its editor leave a History behind. */

async function measureDoors(graph: GraphClient, say: Transcript['say']) {
  say('\n── the corpus as it stands (before any door runs)');
  // Must come before the doors, which add and remove records and would change these counts.
  const asIs = reportNoHistory('records promoted from Ingestion Review, untouched since', say);

  const notedWriteMs: number[] = [];
  while (notedWriteMs.length < 3) {
    const elapsedMs = startClock();
    // The callback does nothing, so the time measured is what notedWrite itself costs. Each run
    // has its own clock, and three runs show how much the figure varies.
    await notedWrite('canon', () => undefined);
    notedWriteMs.push(elapsedMs());
  }
  say(`\n── notedWrite's whole-table read (an act that moves nothing), 3 runs: ${notedWriteMs.join(' / ')} ms`);

  const doors = [];
  // Each door has to be awaited before the loop asks for the next. Collecting the generator into
  // an array first would build later doors before the earlier ones had acted, with ids still null.
  for (const door of doorsInTurn(graph, say)) doors.push(await reportDoor(door, say));
  return { asIs, notedWriteMs, doors };
}

async function measureImports({ slug, dbPath }: LiveSeries, folder: string, say: Transcript['say']) {
  say(`\n═══ ${slug}: the imports (a fresh copy → a temp userData) ═══`);
  const [sourceDbPath, userDataDir] = [join(folder, `${slug}-src`, 'taleweft.db'), join(folder, `${slug}-machine`)];
  // Copied from the live path, not from the copy the doors worked on. Both exports then read this
  // one database.
  await copySeries(dbPath, sourceDbPath);
  const source = { series: { name: `${slug} measure`, slug, description: '' }, sourceDbPath };
  // The census reads whichever series is open, so the imported database has to be opened around
  // it.
  const censusOf = (importedPath: string, label: string) =>
    withOpenedSeries(importedPath, () => reportNoHistory(label, say));

  async function throughReadable() {
    const file = join(folder, `${slug}.md`);
    await writeReadable({ ...source, destFile: file, madeBy: 'Taleweft measure' });
    const { series, queued } = await importReadable({ file, userDataDir, nameOverride: `${slug} readable measure` });
    return censusOf(series.dbPath, `readable import (${queued} waiting in Ingestion Review)`);
  }
  async function throughBundle() {
    const file = join(folder, `${slug}.kelmobundle`);
    await writeBundle({ ...source, destFile: file, seriesDir: dirname(sourceDbPath), appVersion: '9.9.9' });
    const { series } = await importBundle({ file, userDataDir, nameOverride: `${slug} bundle measure` });
    return censusOf(series.dbPath, '.kelmobundle import');
  }
  // The two properties are evaluated in order, so the readable import is finished before the
  // bundle one starts. Both go into the same user data folder, which is why each passes its own
  // series name.
  return withRegistryIn(userDataDir, async () => ({
    readable: await throughReadable(),
    bundle: await throughBundle(),
  }));
}

const measureSeries = (series: LiveSeries, say: Transcript['say']): Promise<object> =>
  withWorkFolder('created-measure-', async (folder) => {
    say(`\n═══ ${series.slug} (a copy) ═══`);
    // The graph is filled while the copy is open, and the doors write to that copy. The await lets
    // this part finish before the imports begin.
    const measured = await withCopyAt(series.dbPath, join(folder, series.slug, 'taleweft.db'), () =>
      withFilledGraph((graph) => measureDoors(graph, say)),
    );
    return { ...measured, imports: await measureImports(series, folder, say) };
  });

export const runCreatedDoorsMeasure = (): Promise<0 | 1> =>
  measureEachSeries({
    title: 'CREATE DOORS',
    plan: '94-02',
    fileName: 'created-measure',
    slugs: process.env.KELMO_CREATED_MEASURE_SERIES,
    measure: measureSeries,
  });
