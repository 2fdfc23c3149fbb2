import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, onTestFinished } from 'vitest';
import { closeDatabase, initDatabase } from '../../src/main/db/database';
import { GraphClient } from '../../src/main/services/graph/GraphClient';

async function openEmpty(graph: GraphClient): Promise<void> {
  await graph.open();
  await graph.initSchema();
}

/** One graph for the tests of a file or a group; it keeps what they write. */
export function graphForAllTests(): GraphClient {
  const graph = new GraphClient();
  beforeAll(() => openEmpty(graph));
  afterAll(() => graph.close());
  return graph;
}

/** A series in a folder and an empty graph, until the running test ends. */
export async function openSeriesFileAndGraph(): Promise<{ folder: string; graph: GraphClient }> {
  const folder = mkdtempSync(join(tmpdir(), 'series-'));
  initDatabase(join(folder, 'salt.db'));
  const graph = new GraphClient();
  onTestFinished(async () => {
    await graph.close();
    closeDatabase();
    rmSync(folder, { recursive: true });
  });
  await openEmpty(graph);
  return { folder, graph };
}
