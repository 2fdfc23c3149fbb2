/*
 * Tests the guard of `queryWorld` against a real graph holding one character. Reads that should
 * pass run first, then a list of texts that must be refused, and last the disk is checked for a
 * file that a query might have written. A broken expectation throws through `must`, so the first
 * failure ends the run.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { queryWorld } from '../../services/writing/room/queryWorld';
import { CLOSINGS } from '../kit/closings';
import { thrownBy } from '../kit/failures';
import { withGraph } from '../kit/graph';
import { must, selfCheck } from '../kit/selfCheck';
import { withTemporaryFolder } from '../kit/series';

/**
 * The last entry writes nothing and is refused all the same: being harmless is not enough to be
 * let through.
 */
const WRITES = [
  "CREATE (:Character {name: 'Bob'})",
  "MATCH (c:Character {name: 'Alice'}) SET c.name = 'Eve'",
  'MATCH (c:Character) DETACH DELETE c',
  "MERGE (:Character {name: 'Z'})",
  'RETURN 1',
];

/** The first two name something that holds the letters of a word that writes. */
const HARMLESS = [
  '  match (s:SetupPayoff) return s.setup',
  'OPTIONAL MATCH (d:Draft) RETURN d.createdAt',
  'MATCH (c:Character) RETURN sum(size(c.name))',
];

export const runQueryWorldSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'QUERYWORLD_SMOKE', closing: CLOSINGS.summary }, () =>
    withTemporaryFolder((folder) =>
      withGraph(async (graph) => {
        // Seeded directly on the graph, because `queryWorld` would refuse a CREATE.
        await graph.writeTransaction("CREATE (:Character {name: 'Alice'})");
        const rows = await queryWorld(graph, 'MATCH (c:Character {name: $n}) RETURN c.name AS name', { n: 'Alice' });
        must(rows.length === 1, 'MATCH read did not return the seeded row');
        // Passing means not throwing. The rows are ignored, as most of these labels have no data
        // here.
        for (const text of HARMLESS) await queryWorld(graph, text, {});

        const [diary, copy] = ['diary.csv', 'copy.csv'].map((name) => join(folder, name)) as [string, string];
        // The file has to exist, or a refusal to load it could come from its absence and not from
        // the guard.
        writeFileSync(diary, 'private\n');
        // Each text opens with an acceptable MATCH and then goes too far: reading a file, writing
        // one, adding a second statement, building a huge range, listing 600 items, or carrying a
        // literal of 70,000 characters.
        const overreaching = [
          `MATCH (c:Character) LOAD FROM ${JSON.stringify(diary)} RETURN *`,
          `MATCH (c:Character) RETURN c.name; COPY (MATCH (c:Character) RETURN c.name) TO ${JSON.stringify(copy)}`,
          'MATCH (c:Character) RETURN c.name; MATCH (c:Character) RETURN c.name',
          'MATCH (c:Character) RETURN size(range(1, 2000000000))',
          `MATCH (c:Character) UNWIND [${Array(600).fill(1)}] AS n RETURN n`,
          `MATCH (c:Character) RETURN '${'x'.repeat(70_000)}' AS long`,
        ];
        for (const text of [...WRITES, ...overreaching]) {
          // An empty string from `thrownBy` means that nothing was thrown, so the query was let
          // through.
          must((await thrownBy(() => queryWorld(graph, text, {}))) !== '', `guard failed to reject: ${text}`);
        }
        // A throw alone does not prove this, since the copy could have been made before the error
        // was raised.
        must(!existsSync(copy), 'a query wrote a file');
        return `rows→${rows.length}`;
      }),
    ),
  );
