import { describe, expect, test } from 'vitest';
import { getRawDatabase } from '../../../../../src/main/db/database';
import {
  countEvidence,
  deleteFactsForSubject,
  type FactInput,
  getFact,
  listFactsForSubject,
  ratifyFactsByIds,
  recordFactChanges,
  setFactCanonical,
  setFactRatified,
  upsertFact,
} from '../../../../../src/main/db/queries/facts/bibleFacts';
import { listFactsFiltered } from '../../../../../src/main/db/queries/facts/factFilters';
import { factImage } from '../../../../../src/main/db/queries/facts/factHistory';
import { listFactHistory, listFactHistoryById } from '../../../../../src/main/db/queries/facts/factHistoryEntries';
import { rollbackInferredFacts } from '../../../../../src/main/db/queries/facts/inferredRollback';
import {
  getCharacterProfile,
  upsertCharacterProfile,
} from '../../../../../src/main/db/queries/records/characters/characterProfiles';
import type { FactOrigin } from '../../../../../src/shared/types/facts/bible';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

const passage = { documentId: 'd1', quote: 'Mara took the helm.', charStart: 4, charEnd: 23 };
const occupation = (assertedValue: string, more: Partial<FactInput> = {}): FactInput => ({
  subjectKind: 'character',
  subjectRef: 'Mara',
  field: 'occupation',
  assertedValue,
  origin: 'revealed',
  confidence: 'high',
  evidence: [passage],
  ...more,
});
const acts = (factId: string): string[] => listFactHistoryById(factId).map((entry) => entry.act);

describe('a fact that shows nothing for itself is refused', () => {
  test.each([
    { how: 'revealed, without a passage', more: { evidence: [] }, says: 'must cite the passage that reveals it' },
    {
      how: 'revealed, with context alone',
      more: { evidence: [{ ...passage, locator: 'context' }] },
      says: '(it carries 1 evidence row(s), but none of them CITES: context)',
    },
    {
      how: 'revealed, with a second passage that has no end',
      more: { evidence: [passage, { documentId: 'd1', quote: 'helm', charStart: 4 }] },
      says: 'without a source span',
    },
    {
      how: 'inferred, without a reason',
      more: { origin: 'inferred' as FactOrigin, reasoning: '  ' },
      says: 'NO reasoning',
    },
  ])('$how', ({ more, says }) => {
    const { id } = upsertFact(occupation('pilot'));
    expect(() => upsertFact(occupation('smuggler', more))).toThrow(says);
    expect(getFact(id)).toMatchObject({ assertedValue: 'pilot', evidence: [passage] });
  });

  test('a claim that waits for a person is support enough', () => {
    const { evidence, context } = upsertFact(
      occupation('pilot', { evidence: [{ ...passage, locator: 'human_review' }] }),
    );
    expect([evidence.length, context.length]).toEqual([0, 1]);
  });
});

test.each([
  { reading: 'the same value, from a pastiche', ruled: false, value: 'pilot', inCanon: false, stands: true },
  { reading: 'another value, from a pastiche', ruled: false, value: 'barista', inCanon: false, stands: false },
  { reading: 'another value, after she ruled it canon', ruled: true, value: 'barista', inCanon: false, stands: true },
])('canon after reading $reading: $stands', ({ ruled, value, inCanon, stands }) => {
  const { id } = upsertFact(occupation('pilot'));
  if (ruled) setFactCanonical(id, true, 'human');
  expect(upsertFact(occupation(value, { inCanon }))).toMatchObject({ id, assertedValue: value, inCanon: stands });
  expect(upsertFact(occupation('captain')).inCanon, 'an inference says nothing of canon').toBe(stands);
  expect(upsertFact(occupation('captain', { inCanon: true })).inCanon, 'her own text says so').toBe(true);
});

test('what she has taken out of canon stays there, though her own text says it', () => {
  const { id } = upsertFact(occupation('pilot', { inCanon: false }));
  setFactCanonical(id, false, 'human');
  expect(upsertFact(occupation('pilot', { inCanon: true })).inCanon).toBe(false);
});

test('a ratification, or its withdrawal, stays with the value and goes with it', () => {
  const { id } = upsertFact(occupation('pilot'));
  for (const ratified of [false, true]) {
    setFactRatified(id, ratified, 'human');
    const reread = upsertFact(occupation('pilot', { evidence: [{ ...passage, quote: 'She flew.' }] }));
    expect(reread).toMatchObject({ ratified, ratifiedBy: 'human' });
  }
  expect(upsertFact(occupation('smuggler'))).toMatchObject({ ratified: false, ratifiedBy: null, ratifiedAt: null });
});

test('the history tells all passages of a value, and stores each of them once', () => {
  const quotes = ['Mara took the helm.', 'She flew.', 'The pilot slept.'];
  const cite = (...cited: (string | undefined)[]) =>
    upsertFact(occupation('pilot', { evidence: cited.map((quote) => ({ ...passage, quote })) }));
  const { id } = cite(quotes[0]);
  cite(quotes[0], quotes[1]);
  cite(...quotes);
  cite(quotes[0], quotes[2]);
  expect(listFactHistoryById(id).map((entry) => entry.citations.map(({ quote }) => quote))).toEqual([
    [quotes[0]],
    [quotes[0], quotes[1]],
    quotes,
    [quotes[0], quotes[2]],
  ]);
  const stored = getRawDatabase().prepare("SELECT sum(json_array_length(body, '$.citations')) FROM fact_history");
  expect(stored.pluck().get()).toBe(quotes.length);
});

test('the history tells each change once, with the fact as it left it, and outlives the fact', () => {
  const { id } = upsertFact(occupation('pilot'));
  upsertFact(occupation('pilot'));
  upsertFact(occupation('smuggler', { evidence: [{ ...passage, quote: 'She ran the blockade.' }] }));
  setFactRatified(id, true, 'human');
  setFactRatified(id, true, 'human');
  setFactCanonical(id, false, 'human');
  const ship = upsertFact(
    occupation('a sloop', { subjectKind: 'prop', field: 'type', origin: 'authored', evidence: [] }),
  );
  deleteFactsForSubject('character', 'Mara', { who: 'tool', whoName: null, method: 'merge' });
  expect(getFact(ship.id)).toEqual(ship);

  expect(acts(id)).toEqual(['created', 'changed', 'ratified', 'not_canon', 'deleted']);
  const [created, changed, , , deleted] = listFactHistory('character', 'Mara', 'occupation');
  expect(created).toMatchObject({
    who: 'tool',
    method: 'derived',
    value: 'pilot',
    citations: [{ quote: passage.quote }],
  });
  expect(changed?.changed).toEqual(['asserted_value', 'citations']);
  expect(deleted).toMatchObject({ method: 'merge', value: 'smuggler', inCanon: false, ratifiedBy: 'human' });
  expect(countEvidence()).toBe(0);
});

test('a ruling on many logs each fact that it moves, in the order asked and as a single ruling does', () => {
  const raw = getRawDatabase();
  const odd = { ...passage, quote: '“🚀”\n\t"\\\u0001', charStart: 0 };
  const [age, role, build, bystander] = [
    upsertFact(occupation('["forty"]', { field: 'age', evidence: [passage, odd] })).id,
    upsertFact(occupation('hero', { field: 'role', origin: 'imported', evidence: [] })).id,
    upsertFact(occupation('lean', { field: 'build', origin: 'authored' })).id,
    upsertFact(occupation('pilot')).id,
  ];
  expect(ratifyFactsByIds([role, 'none', build, age, role], true, 'human')).toEqual({ changed: [role, age] });
  expect(getFact(bystander)?.ratified).toBe(false);
  setFactRatified(bystander, true, 'human');
  const logged = `SELECT fact_id, who, who_name, method, changed, body FROM fact_history WHERE act = 'ratified'`;
  const by = { who: 'author', who_name: null, method: 'act', changed: '["ratified"]' };
  expect(raw.prepare(logged).all()).toEqual(
    [role, age, bystander].map((id) => ({ fact_id: id, ...by, body: JSON.stringify(factImage(raw, id)) })),
  );
});

test.each([
  { write: 'a new value', act: () => upsertFact(occupation('smuggler')) },
  { write: 'a ruling on many', act: (id: string) => ratifyFactsByIds([id], true, 'human') },
])('$write that can’t be logged leaves the fact as it was', ({ act }) => {
  const fact = upsertFact(occupation('pilot'));
  getRawDatabase().exec(
    `CREATE TRIGGER full_disk BEFORE INSERT ON fact_history BEGIN SELECT RAISE(ABORT, 'disk full'); END`,
  );
  expect(() => act(fact.id)).toThrow('disk full');
  expect(getFact(fact.id)).toEqual(fact);
});

test('a character’s history takes in her ties and skills, and what her facts lived through under another name', () => {
  const authored = { origin: 'authored', confidence: 'high', assertedValue: 'x' } as const;
  const tie = upsertFact({
    ...authored,
    subjectKind: 'relationship',
    subjectRef: 'Mara|Ivo|MENTOR_OF',
    field: 'since',
  });
  upsertFact({ ...authored, subjectKind: 'skill', subjectRef: 'Mara|Trimming wicks', field: 'level' });
  expect(['Mara', 'Ivo', 'MENTOR_OF', 'M%'].map((name) => listFactHistory('character', name).length)).toEqual([
    2, 1, 0, 0,
  ]);

  const { id } = upsertFact(occupation('pilot'));
  recordFactChanges({ who: 'author', whoName: null, method: 'merge' }, [id, tie.id], () => {
    getRawDatabase().prepare(`UPDATE bible_facts SET subject_ref = 'Mara Voss' WHERE id = ?`).run(id);
  });
  expect(listFactHistory('character', 'Mara Voss').map((entry) => entry.act)).toEqual(['created', 'moved']);
});

test('a rollback takes back inferences since a time, but not what the author vouched for', () => {
  upsertCharacterProfile({ name: 'Mara', occupation: 'pilot', fatalFlaw: 'pride', age: 'forty', build: 'wiry' });
  upsertCharacterProfile({ name: 'Ivo', fatalFlaw: 'greed' });
  const inferred = {
    origin: 'inferred',
    reasoning: 'It shows.',
    evidence: [{ ...passage, locator: 'context' }],
  } as const;
  upsertFact(occupation('pilot'));
  upsertFact(occupation('pride', { ...inferred, field: 'fatalFlaw' }));
  upsertFact(occupation('lean', { ...inferred, field: 'build', inCanon: false }));
  const vouched = upsertFact(occupation('forty', { ...inferred, field: 'age' }));
  setFactRatified(vouched.id, true, 'human');

  const older = upsertFact(occupation('greed', { ...inferred, subjectRef: 'Ivo', field: 'fatalFlaw' }));
  getRawDatabase().prepare(`UPDATE bible_facts SET created_at = '2020-01-01 10:00:00' WHERE id = ?`).run(older.id);
  upsertFact(occupation('damp', { ...inferred, subjectKind: 'location', field: 'mood' }));

  const aMinuteAgo = new Date(Date.now() - 60_000).toISOString();
  expect(rollbackInferredFacts(aMinuteAgo, { dryRun: true })).toMatchObject({
    citationsTargeted: 2,
    inferredRemaining: 4,
  });
  expect(rollbackInferredFacts(aMinuteAgo)).toMatchObject({ columnsCleared: 1, factsDeleted: 2, orphanCitations: 0 });
  expect(listFactsForSubject('character', 'Mara').map((fact) => fact.field)).toEqual(['age', 'occupation']);
  expect(getCharacterProfile('Mara')).toMatchObject({
    occupation: 'pilot',
    fatalFlaw: '',
    age: 'forty',
    build: 'wiry',
  });
  expect(getCharacterProfile('Ivo')?.fatalFlaw).toBe('greed');
});

test('a filter lists what is still to be ratified, by subject and then by field', () => {
  const [, , ratified] = [{ field: 'species' }, {}, { subjectRef: 'Ivo' }, { subjectRef: 'émile' }].map((more) =>
    upsertFact(occupation('pilot', more)),
  );
  setFactRatified(ratified?.id ?? '', true, 'human');
  const listed = (query?: string) =>
    listFactsFiltered({ query }).map(({ subjectRef, field }) => `${subjectRef} ${field}`);
  expect(listed()).toEqual(['émile occupation', 'Mara occupation', 'Mara species']);
  expect(listed('SPEC')).toEqual(['Mara species']);
  upsertFact(occupation('pilot', { subjectRef: 'Ёлка [50%]' }));
  for (const query of ['ёЛ', '[5', '0%']) expect(listed(query)).toEqual(['Ёлка [50%] occupation']);
  expect(listed('5_%')).toEqual([]);
});
