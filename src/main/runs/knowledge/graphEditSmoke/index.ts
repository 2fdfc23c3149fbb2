import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, initDatabase } from '../../../db/database';
import { copyDatabase } from '../../../db/queries/exchange/stagedCopy';
import { assembleGraph } from '../../../services/knowledge/graphAssembly';
import { rebuildGraphReplacingAll } from '../../../services/series/GraphRebuilder';
import { type Expectations, expectationsOf } from '../../kit/expectations';
import { failureCountCheck } from '../../kit/failureCountCheck';
import { withGraph } from '../../kit/graph';
import { withEmptySeries, withTemporaryFolder } from '../../kit/series';
import { checkFeeds, listUnaccounted, plantFeeds, printRegistry } from './feeds';
import { checkRemovability, checkTies } from './ties';

const checkFixture = (expectations: Expectations): Promise<void> =>
  withGraph(async (graph) => {
    await checkTies(expectations, graph);
    await plantFeeds(graph);
    const view = await assembleGraph();
    checkRemovability(expectations, view);
    console.log('');
    printRegistry(view, 4);
    checkFeeds(expectations, view);
  });

/** Only a copy of the series is upgraded and drawn. */
const drawCopyOf = (dbPath: string) =>
  withTemporaryFolder(async (folder) => {
    const copy = join(folder, `graph-edit-real-${process.pid}.db`);
    await copyDatabase(dbPath, copy);
    try {
      initDatabase(copy);
      await withGraph(rebuildGraphReplacingAll);
      return await assembleGraph();
    } finally {
      closeDatabase();
    }
  });

async function checkRealSeries({ ok, equal }: Expectations, dbPath: string): Promise<void> {
  if (!existsSync(dbPath)) {
    console.log(`\n  ⚠️ KELMO_GRAPH_EDIT_REAL_DB is set but no file is there: ${dbPath}`);
    ok('real-corpus path not found', false);
    return;
  }
  const view = await drawCopyOf(dbPath);
  console.log(`\n  REAL CORPUS — ${dbPath}\n  ${view.nodes.length} nodes · ${view.edges.length} drawn relationships`);
  printRegistry(view, 5);
  equal('9  ★★ REAL CORPUS: the law of the shape survives a live series', listUnaccounted(view), []);
  ok(
    '9b ★★ 40-04c CLOSED: this corpus draws at least one relationship — it drew ZERO before 43-01 while its database held the rows all along',
    view.edges.length > 0,
  );
}

const banner = "\nGRAPH_EDIT — the sentence is the row; the canvas edge is the read path's edge (23-04)\n";

/** Proves that an edit on the canvas is a durable write, and that the view accounts for every stored row. */
export const runGraphEditSmoke = (): Promise<number> =>
  failureCountCheck({ name: 'GRAPH_EDIT', banner }, async (recorder) => {
    await withEmptySeries(() => checkFixture(expectationsOf(recorder)));
    const { KELMO_GRAPH_EDIT_REAL_DB: realSeries } = process.env;
    if (realSeries) await checkRealSeries(expectationsOf(recorder), realSeries);
  });
