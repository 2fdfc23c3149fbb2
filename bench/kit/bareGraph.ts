import { listCharacterProfiles } from '../../src/main/db/queries/records/characters/characterProfiles';
import { listCharacterRelationships } from '../../src/main/db/queries/records/characters/characterRelationships';
import { listLocationProfiles } from '../../src/main/db/queries/records/locationProfiles';
import type { GraphClient } from '../../src/main/services/graph/GraphClient';
import type { GraphParams } from '../../src/main/services/graph/literals';
import { inBatches, nodeOf } from '../../src/main/services/records/recordNodes';

const propertiesOf = (row: GraphParams = {}): string =>
  Object.keys(row)
    .map((property) => `${property}: row.${property}`)
    .join(', ');

/** Reads the open series, and answers the bare work of filling an empty graph with its people, places and ties. */
export function prepareBareFill(): (graph: GraphClient) => Promise<void> {
  const people = listCharacterProfiles().map((person) => nodeOf('Character', { ...person }));
  const places = listLocationProfiles().map((place) => nodeOf('Location', { ...place }));
  const ties = listCharacterRelationships().map((tie): GraphParams => ({ ...tie }));
  const { fromRef, toRef, relType, ...details } = ties[0] ?? {};
  const ends = 'MATCH (a:Character {name: row.fromRef}) MATCH (b:Character {name: row.toRef})';
  const writes = [
    [`CREATE (:Character {${propertiesOf(people[0])}})`, people],
    [`CREATE (:Location {${propertiesOf(places[0])}})`, places],
    [`${ends} CREATE (a)-[:CHARACTER_REL {type: row.relType, ${propertiesOf(details)}}]->(b)`, ties],
  ] as const;
  return async (graph) => {
    for (const [cypher, rows] of writes) await inBatches(rows, (some) => graph.writeRows(cypher, some));
  };
}
