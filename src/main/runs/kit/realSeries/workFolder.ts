import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { withCleanUp } from '../../../files/withCleanUp';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { rebuildGraphReplacingAll } from '../../../services/series/GraphRebuilder';
import { withGraph } from '../graph';
import { copySeries, requireSeriesIn, withOpenedSeries } from './copies';

/** Where a measure keeps its copies, bundles and imports. */

/** What was measured stands, also when its folder won't go. */
function removeWorkFolder(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  } catch {
    console.log(`(temp not fully removed: ${folder})`);
  }
}

/** A temporary folder named after its run. One that is kept is named in the last line. */
export function withWorkFolder<T>(
  prefix: string,
  job: (folder: string) => Promise<T>,
  { isKept = false } = {},
): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), prefix));
  return withCleanUp(
    () => (isKept ? console.log(`KEPT ${folder}`) : removeWorkFolder(folder)),
    () => job(folder),
  );
}

/** A fresh copy at `copyPath` is the series in force. */
export async function withCopyAt<T>(dbPath: string, copyPath: string, job: () => T | Promise<T>): Promise<T> {
  await copySeries(dbPath, copyPath);
  requireSeriesIn(copyPath, dbPath);
  return withOpenedSeries(copyPath, job);
}

/** A graph filled from the series in force, as at a start of the application. */
export const withFilledGraph = <T>(job: (graph: GraphClient) => Promise<T>): Promise<T> =>
  withGraph(async (graph) => {
    await rebuildGraphReplacingAll(graph);
    return job(graph);
  });
