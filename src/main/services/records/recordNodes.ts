import { toSafeInteger } from '../../../shared/common/storedValues';
import { serializeFieldValue } from '../../../shared/facts/fieldValues';
import { LENIENT } from '../../db/queries/records/recordStore';
import type { GraphClient } from '../graph/GraphClient';
import { NODE_PROPERTIES, type NodeTable, type PropertyType } from '../graph/graphSchema';
import type { GraphParams, GraphValue } from '../graph/literals';
import type { GraphRow } from '../graph/rows';

const asDeclared: Record<PropertyType, (value: unknown) => GraphValue> = {
  STRING: serializeFieldValue,
  'STRING[]': LENIENT.list,
  INT64: toSafeInteger,
};

/** The property by which nodes of this kind are told apart. */
export const keyOf = (table: NodeTable): string => Object.keys(NODE_PROPERTIES[table])[0] as string;

/** The properties of a node as a question returns them, each under its own name. */
export const propertiesOf = (alias: string, table: NodeTable): string =>
  Object.keys(NODE_PROPERTIES[table])
    .map((property) => `${alias}.${property} AS ${property}`)
    .join(', ');

/** What the graph keeps of a record: every property that it declares, in its form. */
export function nodeOf(table: NodeTable, record: GraphRow): GraphParams {
  // Thousands of nodes are made at once, and to fill a copy of their declaration is the quickest way to each.
  const node: GraphParams = { ...NODE_PROPERTIES[table] };
  for (const [property, type] of Object.entries(NODE_PROPERTIES[table])) {
    node[property] = asDeclared[type](record[property]);
  }
  return node;
}

/** `areNew` is for whoever knows that the graph has none of them; where it has one, the write fails. */
export interface PutOptions {
  areNew?: boolean;
}

/**
 * Puts nodes in the place of those with the same keys, whose edges go with them. Changing a node instead would cost a
 * third of a megabyte each time: the engine keeps all earlier values until the graph is closed.
 */
export async function putNodes(
  graph: GraphClient,
  table: NodeTable,
  rows: GraphRow[],
  { areNew }: PutOptions = {},
): Promise<void> {
  const key = keyOf(table);
  const nodes = rows.map((node) => nodeOf(table, node));
  const properties = Object.keys(NODE_PROPERTIES[table]).map((property) => `${property}: row.${property}`);
  await Promise.all([
    graph.writeRows(
      `MATCH (n:${table} {${key}: row.${key}}) DETACH DELETE n`,
      areNew ? [] : nodes.map((node) => ({ [key]: node[key] as GraphValue })),
    ),
    graph.writeRows(`CREATE (:${table} {${properties.join(', ')}})`, nodes),
  ]);
}

const BATCH = 250;

/** Writes a long list some hundred at a time, so that others who ask the graph get their turn in between. */
export async function inBatches<Item>(items: readonly Item[], write: (batch: Item[]) => Promise<void>): Promise<void> {
  for (let start = 0; start < items.length; start += BATCH) await write(items.slice(start, start + BATCH));
}

/** One kind of record as the graph holds it. */
export interface RecordNodes<Stored> {
  /** Writes whole records, one or some hundred at a time. */
  put(graph: GraphClient, records: Stored[], options?: PutOptions): Promise<void>;
  get(graph: GraphClient, ref: string | number): Promise<Stored | null>;
  /** All of them, by their keys. */
  list(graph: GraphClient): Promise<Stored[]>;
  remove(graph: GraphClient, ref: string | number): Promise<void>;
}

/** `toNode` and `fromNode` are for a kind that the graph keeps under other names than the record does. */
export function recordNodes<Stored>(
  table: NodeTable,
  toNode: (record: Stored) => object = (record) => record as object,
  fromNode: (node: GraphRow) => Stored = (node) => node as Stored,
): RecordNodes<Stored> {
  const key = keyOf(table);
  return {
    put: (graph, records, options) => putNodes(graph, table, records.map(toNode) as GraphRow[], options),
    async get(graph, ref) {
      const [node] = await graph.query(`MATCH (r:${table} {${key}: $ref}) RETURN ${propertiesOf('r', table)}`, { ref });
      return node ? fromNode(node) : null;
    },
    async list(graph) {
      const nodes = await graph.query(`MATCH (r:${table}) RETURN ${propertiesOf('r', table)} ORDER BY r.${key}`);
      return nodes.map(fromNode);
    },
    remove: (graph, ref) => graph.writeTransaction(`MATCH (r:${table} {${key}: $ref}) DETACH DELETE r`, { ref }),
  };
}
