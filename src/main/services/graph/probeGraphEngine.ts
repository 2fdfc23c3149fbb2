import { messageOf } from '../../../shared/common/unknownValues';
import { GraphClient } from './GraphClient';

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
    return { ok: false, count: 0, error: messageOf(failure) };
  }
}
