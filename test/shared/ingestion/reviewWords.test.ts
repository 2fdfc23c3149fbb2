import { expect, test } from 'vitest';
import { claimsOf, joinTexts, typedText, withChanges } from '../../../src/shared/ingestion/candidatePayload';
import { identityDelta, promoteDialogText } from '../../../src/shared/ingestion/reviewWords';

const names = (character: number, location: number) => ({ character, location });

test.each([
  [names(1, 2), names(3, 2), 'This run left 2 characters more than before the run. 3 characters and 2 places still'],
  [names(2, 0), names(1, 1), 'left 1 character fewer than before the run and 1 place more than before the run. 1 char'],
  [names(1, 1), names(1, 1), 'This run changed nothing here — 1 character and 1 place still to sort out.'],
  [null, names(0, 2), 'Names to sort out: 0 characters and 2 places'],
  [names(1, 1), null, 'Identity counts unavailable'],
])('names to sort out, from %o to %o', (before, after, sentence) => {
  expect(identityDelta(before, after)).toContain(sentence);
});

test('the question before a promotion names what can never be promoted', () => {
  const preflight = { batchSize: 9, promotable: 4, unpromotable: { a: 2, b: 3 }, reasons: { a: 'has no record' } };
  expect(promoteDialogText(preflight)).toContain(
    'bible.\n\n5 can NEVER be promoted, and will still be 5 after this run:\n• a (2) — has no record\n• b (3) — no writer is registered\n\nThat',
  );
});

test('a candidate shows every value with its quotations, and nothing that is empty or only repeats its title', () => {
  const quoted = { field: 'aliases', origin: 'revealed', confidence: 'high', quote: 'they called her Heron' } as const;
  const payload = { name: 'Mara', age: 0, role: '', aliases: ['Heron', 'Pilot'], ties: [{ to: 'Ivo', kind: null }] };
  const joined = { ...payload, consolidated: true, consolidated_from: [{ candidateId: '09f91a9b', title: 'Mara' }] };
  const mara = { candidateType: 'character', title: 'Mara', payload: joined } as const;
  const later = { ...quoted, toldIn: 'Chapter 2' };
  expect(claimsOf({ ...mara, fieldProvenance: [quoted, quoted, later] })).toEqual([
    { field: 'age', value: '0', support: [] },
    { field: 'aliases', value: 'Heron, Pilot', support: [quoted, later] },
    { field: 'ties', value: 'to: Ivo', support: [] },
  ]);
  const tie = { candidateType: 'relationship', title: 'Mara and Ivo', payload: { type: 'STUDENT_OF' } } as const;
  expect(claimsOf({ ...tie, fieldProvenance: [] })).toEqual([{ field: 'type', value: 'student of', support: [] }]);
});

test('an edit changes only what she has changed, though a draft was read while she typed', () => {
  const opened = {
    occupation: 'nurse',
    build: 'slim ',
    age: 40,
    origin: 'Kent',
    aliases: ['Ada'],
    ties: [{ to: 'Ivo' }],
  };
  const typed = { ...opened, build: 'slim', age: '41', origin: ' ', aliases: ['Ada', '', ' Ms Hale '], role: '' };
  const stored = { ...opened, occupation: 'judge', role: 'foil' };
  const { origin, ...kept } = stored;
  expect(withChanges(stored, { opened, typed })).toEqual({ ...kept, age: '41', aliases: ['Ada', 'Ms Hale'] });
});

test.each([
  [undefined, ''],
  [40, '40'],
  [['Ada', 'Ms Hale'], 'Ada\nMs Hale'],
  [['Two\nlines'], null],
  [[{ to: 'Ivo' }], null],
  [{ to: 'Ivo' }, null],
])('%j is typed as %j, or only as JSON', (value, text) => expect(typedText(value)).toBe(text));

test.each([
  ['red hair.', 'a scar', 'red hair; a scar'],
  [
    'a white beard; a scar from a rope; one ear',
    'A white beard; a blue anchor',
    'a white beard; a scar from a rope; one ear; a blue anchor',
  ],
])('of %j and %j, what both say stands there once', (text, other, both) => {
  expect(joinTexts(text, other)).toBe(both);
});
