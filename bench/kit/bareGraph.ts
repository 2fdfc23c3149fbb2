/*
 * Gives the bare time of filling a graph something to be measured on. The records are read and the
 * statements put together when `prepareBareFill` is called, so the function that it answers does
 * nothing but write. People and places are written before the ties, which look up their two ends
 * among the people.
 */
import { listCharacterProfiles } from '../../src/main/db/queries/records/characters/characterProfiles';
import { listCharacterRelationships } from '../../src/main/db/queries/records/characters/characterRelationships';
import { listLocationProfiles } from '../../src/main/db/queries/records/locationProfiles';
import type { GraphClient } from '../../src/main/services/graph/GraphClient';
import type { GraphParams } from '../../src/main/services/graph/literals';
import { rowsOf } from '../../src/main/services/graph/rows';
import { unwindRows } from '../../src/main/services/graph/unwindRows';
import { inBatches, nodeOf } from '../../src/main/services/records/recordNodes';

/**
 * Turns the keys of one row into a property list: `{ name, age }` gives 'name: row.name, age:
 * row.age'. The callers pass the first row only, so all rows of a kind need the same keys.
 */
const propertiesOf = (row: GraphParams = {}): string =>
  Object.keys(row)
    .map((property) => `${property}: row.${property}`)
    .join(', ');

/** The engine by itself, which is given what it asks for: rows of separate values. */
async function write(graph: GraphClient, cypher: string, rows: GraphParams[]): Promise<void> {
  const connection = graph.requireConn();
  // Prepared once with all the rows in view, then executed for each batch with that batch's rows
  // alone.
  const statement = await connection.prepare(unwindRows(cypher, rows).statement);
  await inBatches(rows, async (some) => {
    await rowsOf(await connection.execute(statement, { rows: unwindRows(cypher, some).rows }));
  });
}

/** Reads the open series, and answers the bare work of filling an empty graph with its people, places and ties. */
export function prepareBareFill(): (graph: GraphClient) => Promise<void> {
  const people = listCharacterProfiles().map((person) => nodeOf('Character', { ...person }));
  const places = listLocationProfiles().map((place) => nodeOf('Location', { ...place }));
  const ties = listCharacterRelationships().map((tie): GraphParams => ({ ...tie }));
  // The two ends and the type have their own places in the statement; only what is left becomes
  // further properties of the tie.
  const { fromRef, toRef, relType, ...details } = ties[0] ?? {};
  // A tie with an end that has no node matches nothing, and is left out without an error.
  const ends = 'MATCH (a:Character {name: row.fromRef}) MATCH (b:Character {name: row.toRef})';
  const writes = [
    [`CREATE (:Character {${propertiesOf(people[0])}})`, people],
    [`CREATE (:Location {${propertiesOf(places[0])}})`, places],
    [`${ends} CREATE (a)-[:CHARACTER_REL {type: row.relType, ${propertiesOf(details)}}]->(b)`, ties],
  ] as const;
  return async (graph) => {
    for (const [cypher, rows] of writes) await write(graph, cypher, rows);
  };
}
