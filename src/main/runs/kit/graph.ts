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
