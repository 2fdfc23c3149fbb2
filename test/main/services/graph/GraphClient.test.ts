/*
 * Checks the graph client against a real engine: values survive writing and reading, clients do
 * not share data, a graph can be replaced while in use, and questions from outside can only read.
 * Each test gets its own opened client with the schema in place. Tests of outside questions go
 * through askReadOnly and then look at the graph through the client itself, to see that it still
 * answers and is unchanged.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { GraphClient } from '../../../../src/main/services/graph/GraphClient';
import { queryReadOnly } from '../../../../src/main/services/graph/isolatedQuery';
import { inlineParams } from '../../../../src/main/services/graph/literals';
import { probeGraphEngine } from '../../../../src/main/services/graph/probeGraphEngine';

let graph: GraphClient;

// The order matters: a client that is not open rejects queries, and the tests write characters
// that the schema has to know.
beforeEach(async () => {
  graph = new GraphClient();
  await graph.open();
  await graph.initSchema();
});
afterEach(() => graph.close());

/**
 * MERGE finds the character by name, so a second write with the same name updates that one and
 * adds none.
 */
const WRITE = 'MERGE (c:Character {name: $name}) SET c.aliases = $aliases, c.age = $age';
const READ = 'MATCH (c:Character {name: $name}) RETURN c.aliases AS aliases, c.age AS age';
/**
 * These values hold both kinds of quotes, text that looks like a parameter, and a backslash at the
 * very end, which could swallow the closing quote of a literal. NaN is expected back as null.
 */
const difficult = { name: `O'Hara \\ "Hal" $age`, aliases: [`King's 'hand'`, 'a\\'], age: Number.NaN };

test('values arrive as they are, bound and written in alike', async () => {
  // The first round writes with literals and reads with bound parameters, the second does the
  // reverse, so a mistake in either way shows up.
  await graph.query(inlineParams(WRITE, difficult));
  expect(await graph.query(READ, { name: difficult.name })).toEqual([{ aliases: difficult.aliases, age: null }]);
  await graph.query(WRITE, { ...difficult, age: '40' });
  expect(await graph.query(inlineParams(READ, difficult))).toEqual([{ aliases: difficult.aliases, age: '40' }]);
});

test.each(['😀 row.name', '\u0301 accent first', 'parted\u001fhere', 'long '.repeat(2000)])(
  'many rows arrive as they are: %.20s',
  async (role) => {
    // Numbering from 10 to 21 keeps two digits in every name, so sorting by name gives the order
    // of the rows. From 0, "10" would sort before "2". Rows 0, 3 and 5 hold an empty list, an
    // empty text and a null among filled ones.
    const rows = Array.from({ length: 12 }, (_, at) => ({
      name: `${difficult.name} ${at + 10}`,
      role: at === 3 ? '' : role,
      aliases: at === 0 ? [] : difficult.aliases,
      // A text in only some of them.
      age: at === 5 ? null : `${at}`,
    }));
    await graph.writeRows(
      'CREATE (:Character {name: row.name, role: row.role, aliases: row.aliases, age: row.age})',
      rows,
    );
    const read = 'MATCH (c:Character) RETURN c.name AS name, c.role AS role, c.aliases AS aliases, c.age AS age';
    expect(await graph.query(`${read} ORDER BY name`)).toEqual(rows);
  },
);

test('each client has a graph of its own, whatever the others do', async () => {
  await graph.query(WRITE, difficult);
  const other = new GraphClient();
  await expect(other.query('MATCH (c:Character) RETURN c')).rejects.toThrow('Graph not open. Call open() first.');
  await other.open();
  await other.initSchema();
  expect(await other.query('MATCH (c:Character) RETURN c')).toEqual([]);
  // It is left running on purpose: closing has to let a query that was already asked finish, and
  // here it must still count 0.
  const unfinished = other.query('MATCH (c:Character) RETURN count(c) AS count');
  // Closing twice at once must not fail, and neither that nor the engine probes may disturb the
  // other client, which is asked last.
  await Promise.all([other.close(), other.close(), probeGraphEngine(), probeGraphEngine()]);
  expect(await unfinished).toEqual([{ count: 0 }]);
  expect(other.getState()).toBe('disconnected');
  expect(await graph.query(READ, { name: difficult.name })).toHaveLength(1);
});

test('a graph is renewed behind the back of those who use it', async () => {
  await graph.query(WRITE, { ...difficult, name: 'Old' });
  const names = () => graph.query('MATCH (c:Character) RETURN c.name AS name ORDER BY c.name');
  // While the new graph is being filled, readers still see the old one. A write made meanwhile
  // through writeTransaction is found in the new graph too, whereas "Old" is gone because the
  // filling did not write it.
  const renewal = graph.renew(async (fresh) => {
    await fresh.query(WRITE, { ...difficult, name: 'New' });
    expect(await names()).toEqual([{ name: 'Old' }]);
    await graph.writeTransaction(WRITE, { ...difficult, name: 'Meanwhile' });
    return 'filled';
  });
  expect(await renewal).toBe('filled');
  expect(await names()).toEqual([{ name: 'Meanwhile' }, { name: 'New' }]);
  // When the filling fails, the error reaches the caller and the present graph stays, with both
  // its names.
  await expect(graph.renew(() => Promise.reject(new Error('overtaken')))).rejects.toThrow('overtaken');
  expect(await names()).toHaveLength(2);
});

const askReadOnly = (cypher: string, params = {}) =>
  queryReadOnly(graph, cypher, params, { timeoutMs: 3000, maxRows: 10, maxChars: 10_000 });

/**
 * The process id keeps test processes that run at the same time from sharing these files.
 */
const secret = join(tmpdir(), `graph-secret-${process.pid}.csv`);
const stolen = join(tmpdir(), `graph-stolen-${process.pid}.csv`);

// The cases read a file, write one, change data, call a procedure or open a transaction. Several
// place the command where a plain search could miss it: after a UNION, behind comment marks, in a
// second statement, or directly after a number.
test.each([
  `MATCH (r:Character) LOAD FROM '${secret}' (header=false) RETURN *`,
  `MATCH (r:Character) RETURN r.name UNION ALL LOAD FROM '${secret}' (header=false) RETURN column0`,
  `MATCH (c:Character) /* **/ WITH c, ' /* */ LOAD FROM "${secret}" (header=false) RETURN * //' AS x RETURN 1`,
  `MATCH (c:Character) RETURN 1; COPY (MATCH (c:Character) RETURN c.name) TO '${stolen}'`,
  `COPY (MATCH (c:Character) RETURN c.name) TO '${stolen}'`,
  ...['1=1', '1<1e5', '1<1.5'].map(
    (is) => `MATCH (r:Character) WHERE ${is}LOAD FROM '${secret}' (header=false) RETURN *`,
  ),
  `MATCH (c:Character) SET c.age = '1'`,
  `MATCH (c:Character) CALL show_tables() RETURN *`,
  'BEGIN TRANSACTION',
])('somebody else can only ask the graph: %s', async (cypher) => {
  // The file has to exist, or the refusal could come merely from its absence.
  writeFileSync(secret, 'the safe is behind the mirror\n');
  await graph.query(WRITE, { ...difficult, age: '40' });
  await expect(askReadOnly(cypher)).rejects.toThrow();
  // An error alone does not show that nothing happened, so the output file and the stored age are
  // looked at as well.
  expect(existsSync(stolen)).toBe(false);
  expect(await graph.query(READ, { name: difficult.name })).toMatchObject([{ age: '40' }]);
});

test('a question may hold the words of commands in quotes, names and comments', async () => {
  await graph.query(WRITE, { ...difficult, age: 'a close call' });
  // Here "load" stands in a comment, "call" in quotes and inside the name "recall", and "$5" in
  // quotes is text and no parameter. None of them may get the question refused.
  const question = `match (c:Character) // load what is known\nWHERE c.age CONTAINS 'call' AND NOT c.name IN [$name, '$5'] RETURN c.age AS recall`;
  expect(await askReadOnly(question, { name: 'x' })).toEqual([{ recall: 'a close call' }]);
  await expect(askReadOnly(question), 'without the name').rejects.toThrow('asks for $name');
});

// One case nests 3000 brackets, the other asks for a hopelessly large factorial. Both must end
// with the same message, and the client's graph must still answer afterwards.
test.each([
  { would: 'crash the engine', asks: `${'('.repeat(3000)}1${')'.repeat(3000)}` },
  { would: 'never end', asks: 'factorial(9000000000000000000)' },
])('a question that would $would is stopped, and the graph goes on', async ({ asks }) => {
  await graph.query(WRITE, difficult);
  await expect(askReadOnly(`MATCH (c:Character) RETURN ${asks}`)).rejects.toThrow('was stopped');
  expect(await graph.query(READ, { name: difficult.name })).toHaveLength(1);
});

test('a question meets the graph as it is, with its ties and lists', async () => {
  await graph.query(WRITE, difficult);
  // The list holds a text with a comma and an empty text, which would be lost if lists were passed
  // on as joined text.
  await graph.query(
    "MATCH (a:Character) CREATE (a)-[:CHARACTER_REL {type: 'OWES'}]->(:Character {name: 'Tom', secrets: ['a, b', '']})",
  );
  const question = 'MATCH (a)-[r:CHARACTER_REL]->(b) RETURN a.*, r.*, b.*';
  expect(await askReadOnly(question)).toEqual(await graph.query(question));
});
