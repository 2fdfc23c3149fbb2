import type { GraphClient } from '../../graph/GraphClient';
import type { GraphParams } from '../../graph/literals';
import type { GraphRow } from '../../graph/rows';

const WRITE_KEYWORD = /\b(?:DELETE|REMOVE|CREATE|SET|MERGE|DROP)\b/;
/** These make a value of any size out of a number, and the engine's limits of time and memory don't stop them. */
const INFLATING_FUNCTION = /(?<![A-Z_])(?:RANGE|REPEAT|[LR]PAD)\b`?\s*[(/]/;

/** Every save waits for the graph while a query runs. */
const LIMITS = { timeoutMs: 5000, maxRows: 500 };
/** An answer stays in the conversation for good, and is sent again with every call. */
const MAX_ANSWER_CHARS = 60_000;

/** Runs a model's query. It can read the graph; `queryReadOnly` keeps it from files and from a second statement. */
export async function queryWorld(graph: GraphClient, template: string, params: GraphParams): Promise<GraphRow[]> {
  const words = template.trim().toUpperCase();
  if (!/^(?:MATCH|OPTIONAL)/.test(words)) throw new Error('Only read queries (MATCH) are allowed via queryWorld');
  if (WRITE_KEYWORD.test(words)) throw new Error('Write operations are not allowed via queryWorld');
  if (INFLATING_FUNCTION.test(words)) throw new Error('range, repeat, lpad and rpad are not allowed via queryWorld');
  const rows = await graph.queryReadOnly(template, params, LIMITS);
  // A sum comes as a number that JSON has no form for.
  const answer = JSON.stringify(rows, (_, value) => (typeof value === 'bigint' ? Number(value) : value));
  if (answer.length > MAX_ANSWER_CHARS) {
    throw new Error('The answer is too long. Return only the properties you need, or add a LIMIT.');
  }
  return JSON.parse(answer);
}
