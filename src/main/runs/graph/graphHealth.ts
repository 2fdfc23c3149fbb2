import { messageOf } from '../../../shared/common/unknownValues';
import { GraphClient } from '../../services/graph/GraphClient';
import { SCHEMA_STATEMENT_COUNT } from '../../services/graph/graphSchema';
import type { Closing } from '../kit/closings';
import { must, selfCheck } from '../kit/selfCheck';

export interface GraphProbeResult {
  ok: boolean;
  count: number;
  error?: string;
}

/** Whether the engine works on this machine, tried on a graph of its own. */
export async function probeGraphEngine(): Promise<GraphProbeResult> {
  const graph = new GraphClient();
  try {
    await graph.open();
    await graph.initSchema();
    for (const book of [
      { number: 1, title: 'Health' },
      { number: 2, title: 'Health II' },
    ]) {
      await graph.writeTransaction("CREATE (:Book {number: $number, title: $title, status: 'draft'})", book);
    }
    const [counted] = await graph.query('MATCH (b:Book) RETURN count(b) AS count');
    await graph.close();
    const count = Number(counted?.count);
    return { ok: count === 2, count };
  } catch (failure) {
    await graph.close().catch(() => {});
    return { ok: false, count: 0, error: failure instanceof Error ? failure.message : String(failure) };
  }
}

const closing: Partial<Closing> = {
  passed: ({ name, summary }) => `${name}_OK ${summary}`,
  escaped: { line: (failure, { name }) => `${name}_FAIL ${messageOf(failure)}`, onStderr: true },
};

export const runGraphHealthCheck = (): Promise<0 | 1> =>
  selfCheck({ name: 'GRAPH_HEALTH', closing }, async () => {
    const { ok, count, error } = await probeGraphEngine();
    must(ok, error ?? `count ${count}`);
    return `${count} (${SCHEMA_STATEMENT_COUNT} tables, in-process WASM)`;
  });
