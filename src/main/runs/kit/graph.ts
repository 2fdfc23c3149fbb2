import { GraphClient } from '../../services/graph/GraphClient';

/** Runs `job` with an empty graph of its own. */
export async function withGraph<T>(job: (graph: GraphClient) => Promise<T>): Promise<T> {
  const graph = new GraphClient();
  try {
    await graph.open();
    await graph.initSchema();
    return await job(graph);
  } finally {
    await graph.close();
  }
}

/** Ends a run at the first thing that isn't as it should be. */
export function must(holds: boolean, otherwise: string): void {
  if (!holds) throw new Error(otherwise);
}

/** A run that works on a graph and tells its outcome in one line; what `job` answers is what it counted. */
export async function runOnGraph(
  name: string,
  job: (graph: GraphClient) => Promise<{ counts: string; isRight: boolean }>,
): Promise<0 | 1> {
  try {
    const { counts, isRight } = await withGraph(job);
    console.log(`${name}_OK (${counts})`);
    return isRight ? 0 : 1;
  } catch (failure) {
    console.error(`${name}_FAIL`, failure);
    return 1;
  }
}
