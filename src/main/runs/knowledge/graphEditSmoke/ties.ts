import { characterNodeId, characterRelEdgeId } from '../../../../shared/knowledge/graphIds';
import { type TieSentence, tieSentences } from '../../../../shared/records/kinship';
import type { WholeGraph } from '../../../../shared/types/knowledge/graphView';
import { countRowsOf, deleteRows } from '../../../db/queries/identity/tableRows';
import {
  countCharacterRelationships,
  listDurableRelationshipsFor,
} from '../../../db/queries/records/characters/characterRelationships';
import {
  kinshipTermMap,
  listRelationshipTypes,
  relationshipTypeExists,
} from '../../../db/queries/records/vocabularies';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { assembleGraph } from '../../../services/knowledge/graphAssembly';
import { createCharacter } from '../../../services/records/characters/characters';
import {
  addCharacterRelationship,
  removeCharacterRelationship,
} from '../../../services/records/characters/characterTies';
import { rebuildGraphFromSqlite, rebuildGraphReplacingAll } from '../../../services/series/GraphRebuilder';
import type { Expectations } from '../../kit/expectations';

export const MARY = 'Mary Morstan';
const [ALICE, WATSON] = ['Alice Rucastle', 'John Watson'];
const TIED = [
  { name: MARY, gender: 'FEMALE' },
  { name: ALICE, gender: 'MALE' },
] as const;
const LOVES_EDGE = 'LOVES|Character:Alice Rucastle|Character:Mary Morstan';

const offeredSentences = () => tieSentences(...TIED, listRelationshipTypes(), kinshipTermMap());

function sentenceOf(key: string): TieSentence {
  const sentence = offeredSentences().find((offered) => offered.key === key);
  if (!sentence) throw new Error(`The sentence ${key} is not offered.`);
  return sentence;
}

const endsOf = (ties: readonly Pick<TieSentence, 'type' | 'from' | 'to'>[], ...types: string[]): string[][] =>
  ties.filter(({ type }) => types.includes(type)).map(({ from, to }) => [from, to]);

function checkSentences({ equal }: Expectations): void {
  const offered = offeredSentences();
  const [forward, reversed] = [
    [MARY, ALICE],
    [ALICE, MARY],
  ];
  equal('1  a SYMMETRIC type offers exactly ONE sentence — it reads the same both ways', endsOf(offered, 'SPOUSE_OF'), [
    forward,
  ]);
  equal(
    '1b ★ an INVERSE PAIR is two sentences with the SAME from/to — the type carries the direction, not a swap control',
    [endsOf(offered, 'PARENT_OF'), endsOf(offered, 'CHILD_OF')],
    [[forward], [forward]],
  );
  equal(
    '1c ★ an ASYMMETRIC type with NO inverse is the ONLY one offered twice, and the second sentence stores the REVERSED row',
    endsOf(offered, 'LOVES'),
    [forward, reversed],
  );
  equal(
    "1d ★ each sentence's word comes from ITS OWN subject: Mary is the MOTHER, Mary is the DAUGHTER",
    [sentenceOf('PARENT_OF|f').label, sentenceOf('CHILD_OF|f').label],
    ['Mary Morstan is the Mother of Alice Rucastle', 'Mary Morstan is the Daughter of Alice Rucastle'],
  );
  equal(
    "1e the reversed sentence reads through the OTHER subject's gender",
    sentenceOf('LOVES|r').label,
    'Alice Rucastle loves Mary Morstan',
  );
}

async function checkCanvasWrites({ equal }: Expectations, graph: GraphClient): Promise<void> {
  async function choose(key: string) {
    const { from, to, type } = sentenceOf(key);
    await addCharacterRelationship(graph, from, to, type, 'human');
    const edge = (await assembleGraph()).edges.find(({ relType }) => relType === type);
    return {
      id: edge?.id,
      drawn: [edge?.source, edge?.target],
      stored: endsOf(listDurableRelationshipsFor(from), type),
    };
  }
  const loves = await choose('LOVES|r');
  equal(
    "2  ★ the edge's SOURCE is the sentence's SUBJECT — Alice → Mary, not Mary → Alice",
    loves.drawn,
    [ALICE, MARY].map(characterNodeId),
  );
  equal(
    '2b the DURABLE row agrees with the drawing (from=Alice, to=Mary) — the row, not just the picture',
    loves.stored,
    [[ALICE, MARY]],
  );
  const parent = await choose('PARENT_OF|f');
  equal(
    '2c ★ the A-SUBJECT direction lands the same way: "Mary is the Mother of Alice" draws Mary → Alice',
    parent.drawn,
    [MARY, ALICE].map(characterNodeId),
  );
  equal(
    '2d and its DURABLE row is from=Mary, to=Alice — the generational order a four-generation family came out upside down on (20-06)',
    parent.stored,
    [[MARY, ALICE]],
  );
  equal(
    '3  ★ characterRelEdgeId equals the hand-written literal',
    characterRelEdgeId(ALICE, MARY, 'LOVES'),
    LOVES_EDGE,
  );
  equal(
    "3b ★ and assembleGraph emitted exactly that id — so the canvas's optimistic edge is the read path's edge, not a ghost that duplicates on reload",
    loves.id,
    LOVES_EDGE,
  );
}

async function checkDurability({ equal }: Expectations, graph: GraphClient): Promise<void> {
  const countFacts = () => countRowsOf('bible_facts', { subject_kind: 'relationship' });
  equal('4  ★ the ties reached SQLITE, not just the derived graph', countCharacterRelationships(), 2);
  const { relationships, relationshipsUnresolved } = await rebuildGraphFromSqlite(graph);
  equal(
    '4b ★ THE REPLAY SOURCES THEM FROM SQLITE: rebuildGraphFromSqlite counts both ties, unresolved = 0',
    [relationships, relationshipsUnresolved],
    [2, 0],
  );
  equal("4c a props-less tie records the ROW and ZERO facts — a tie's existence is not a FIELD", countFacts(), 0);
  await addCharacterRelationship(graph, MARY, WATSON, 'KNOWS', 'human', { relation: 'client and confidant' });
  equal(
    '4d ★ the SAME public writer records authored provenance when a property IS asserted — so the canvas is on the provenance path, not beside it',
    countFacts(),
    1,
  );
}

async function checkRemoval({ ok, equal }: Expectations, graph: GraphClient): Promise<void> {
  const typesToMary = () => listDurableRelationshipsFor(ALICE).flatMap(({ to, type }) => (to === MARY ? type : []));
  await addCharacterRelationship(graph, ALICE, MARY, 'SUSPECTS', 'human');
  equal('5  setup: the ordered pair now holds TWO ties of different types', typesToMary().sort(), [
    'LOVES',
    'SUSPECTS',
  ]);
  await removeCharacterRelationship(graph, ALICE, MARY, 'LOVES');
  const drawn = (await assembleGraph()).edges.map(({ id }) => id);
  ok(
    '5b ★ the named tie is gone from the durable store AND from the read path',
    !typesToMary().includes('LOVES') && !drawn.includes(LOVES_EDGE),
    typesToMary(),
  );
  ok(
    "5c ★ the pair's OTHER tie is untouched — removal is by TRIPLE, never by pair",
    drawn.includes(characterRelEdgeId(ALICE, MARY, 'SUSPECTS')),
    drawn,
  );
  ok(
    "5d the control character's tie survives every write and removal above",
    drawn.includes(characterRelEdgeId(MARY, WATSON, 'KNOWS')),
    drawn,
  );
}

/** For a view that has edges of other kinds too. */
export function checkRemovability({ ok, equal }: Expectations, { nodes, edges }: WholeGraph): void {
  const characters = new Set(nodes.filter(({ type }) => type === 'Character').map(({ id }) => id));
  const ties = edges.filter(({ source, target }) => characters.has(source) && characters.has(target));
  const types = ties.map(({ relType }) => relType);
  ok(
    '6  every both-endpoints-Character edge is a removable character relationship',
    types.length > 0 && types.every((type) => relationshipTypeExists(type)),
    types,
  );
  equal(
    '6b no edge outside the CHARACTER_REL feed can ever pass that predicate — they have no author-facing writer',
    ties.filter(({ kind }) => kind !== 'CHARACTER_REL'),
    [],
  );
}

async function checkRebuilds({ equal }: Expectations, graph: GraphClient): Promise<void> {
  const ghost = 'Ghost Of A Merge';
  const countNodes = async (name: string) =>
    (await graph.query('MATCH (c:Character {name: $name}) RETURN c', { name })).length;
  await createCharacter(graph, { name: ghost });
  const seeded = await countNodes(ghost);
  deleteRows('character_profiles', { name: ghost });
  await rebuildGraphFromSqlite(graph);
  equal(
    '7  ★★ COUNTER-PROOF: the ADDITIVE rebuild leaves a node whose SQLite row is gone — the defect, reproduced',
    [seeded, await countNodes(ghost)],
    [1, 1],
  );
  await rebuildGraphReplacingAll(graph);
  equal(
    '7b ★★ the CLEARING rebuild removes it — and does not take the live records with it',
    [await countNodes(ghost), await countNodes(WATSON)],
    [0, 1],
  );
}

export async function checkTies(expectations: Expectations, graph: GraphClient): Promise<void> {
  for (const character of [...TIED, { name: WATSON, gender: 'MALE' }]) await createCharacter(graph, character);
  checkSentences(expectations);
  for (const check of [checkCanvasWrites, checkDurability, checkRemoval, checkRebuilds])
    await check(expectations, graph);
}
