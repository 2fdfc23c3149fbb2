import type { GraphClient } from '../graph/GraphClient';
import type { NodeTable } from '../graph/graphSchema';
import type { GraphRow } from '../graph/rows';
import { keyOf, propertiesOf, putNodes, type RecordNodes, recordNodes } from './recordNodes';

/** What a record lists and the graph keeps as nodes of their own: the rooms of a location, the points of an arc. */
export interface ChildNodes<Part> {
  /** The record's list of them. */
  field: string;
  table: NodeTable;
  edge: string;
  /** The part's key holds the record's name, so that two records can each have a part called the same. */
  toNode(part: Part, record: string): object;
  fromNode(node: GraphRow): Part;
  sortedBy: string;
}

export function recordNodesWithChildren<Stored extends { name: string }, Part>(
  table: NodeTable,
  { field, table: partTable, edge, toNode, fromNode, sortedBy }: ChildNodes<Part>,
): RecordNodes<Stored> {
  const records = recordNodes<Stored>(table);
  const partKey = keyOf(partTable);
  const whole = (record: Stored, parts: Part[]): Stored => ({ ...record, [field]: parts });

  const removeParts = (graph: GraphClient, names: string[]): Promise<void> =>
    graph.writeRows(
      `MATCH (:${table} {name: row.name})-[:${edge}]->(part:${partTable}) DETACH DELETE part`,
      names.map((name) => ({ name })),
    );

  const readParts = (graph: GraphClient, name?: string | number): Promise<GraphRow[]> =>
    graph.query(
      `MATCH (r:${table}${name === undefined ? '' : ' {name: $name}'})-[:${edge}]->(part:${partTable}) ` +
        `RETURN r.name AS owner, ${propertiesOf('part', partTable)} ORDER BY part.${sortedBy}`,
      name === undefined ? {} : { name },
    );

  return {
    async put(graph, newRecords, options) {
      const parts = new Map<unknown, GraphRow>();
      for (const record of newRecords) {
        for (const part of ((record as GraphRow)[field] as Part[] | undefined) ?? []) {
          const node = toNode(part, record.name) as GraphRow;
          parts.set(node[partKey], { ...node, owner: record.name });
        }
      }
      // Given without a wait between them, these can't be parted by another save of the same record.
      await Promise.all([
        removeParts(graph, options?.areNew ? [] : newRecords.map(({ name }) => name)),
        records.put(graph, newRecords, options),
        putNodes(graph, partTable, [...parts.values()]),
        graph.writeRows(
          `MATCH (r:${table} {name: row.owner}) MATCH (part:${partTable} {${partKey}: row.part}) CREATE (r)-[:${edge}]->(part)`,
          [...parts.values()].map((part) => ({ owner: part.owner as string, part: part[partKey] as string })),
        ),
      ]);
    },

    async get(graph, name) {
      const [record, parts] = await Promise.all([records.get(graph, name), readParts(graph, name)]);
      return record && whole(record, parts.map(fromNode));
    },

    async list(graph) {
      const [storedRecords, parts] = await Promise.all([records.list(graph), readParts(graph)]);
      const partsOf = new Map(storedRecords.map(({ name }): [unknown, Part[]] => [name, []]));
      for (const part of parts) partsOf.get(part.owner)?.push(fromNode(part));
      return storedRecords.map((record) => whole(record, partsOf.get(record.name) ?? []));
    },

    async remove(graph, name) {
      await Promise.all([removeParts(graph, [String(name)]), records.remove(graph, name)]);
    },
  };
}
