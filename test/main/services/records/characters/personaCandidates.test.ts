/*
 * Checks two judgements about names: whether two spellings can be one person's name, and which two
 * characters a secret suggests are one person. Pairs of names go through isSameName in both
 * orders, so the answer may not depend on which comes first. findPersonaCandidates gets
 * characters, secrets, links and rulings as plain objects, and the tests read back its counters
 * and its sorted proposals.
 */
import { expect, test } from 'vitest';
import { findPersonaCandidates } from '../../../../../src/main/services/records/characters/personaCandidates';
import { isSameName } from '../../../../../src/main/services/records/characters/sameName';
import type { CharacterRecord } from '../../../../../src/shared/types/records/character';
import type { SecretProfile } from '../../../../../src/shared/types/records/records';

// Near spellings pass up to a point: one changed letter in Gorston and two of eight in abcdefxy
// are still the same name, but three of eight in abcdexyz are not. A shared surname is not enough
// when the initial contradicts the first name, as M. does with Ben.
test.each([
  { a: 'Renée Moreau', b: 'moreau, RENEE', same: true },
  { a: 'Captain Mara Finch', b: 'Finch', same: true },
  { a: 'Wil Tuckle', b: 'Wilbold Tuckle', same: true },
  { a: 'M. Finch', b: 'Ben Finch', same: false },
  { a: 'Gorston', b: 'Gorsten', same: true },
  { a: 'abcdefgh', b: 'abcdefxy', same: true },
  { a: 'abcdefgh', b: 'abcdexyz', same: false },
  { a: 'Иван', b: 'Анна', same: false },
  { a: 'Анна Карелина', b: 'карелина', same: true },
])('"$a" and "$b": one name is $same', ({ a, b, same }) => {
  expect([isSameName(a, b), isSameName(b, a)]).toEqual([same, same]);
});

/**
 * The single space in distinctiveFeatures must count as blank: Horace Brisson has nothing else
 * here and has to come out with bodyA 0.
 */
const character = (name: string, build = ''): CharacterRecord =>
  ({ name, build, distinctiveFeatures: ' ', movementStyle: '', wardrobeTendency: '' }) as CharacterRecord;
const characters = [
  character('Nimble Pask', ' slight '),
  character('Ulrich Rusk', 'tall'),
  character('Rusk'),
  character('Horace Brisson'),
  character('Lamotte', 'lean'),
  character('Ann'),
];
const secret = (content: string, said: Partial<SecretProfile> = {}): SecretProfile =>
  ({ name: content, secretType: 'Hidden Identity', content, keeper: '', keptFrom: [], knownBy: [], ...said }) as never;

test.each([
  { content: 'Nimble Pask is Ulrich Rusk, called Rusk.', outcome: 'proposed' },
  { content: 'She is Lamotte.', keeper: 'Nimble Pask', outcome: 'proposed' },
  { content: 'Ann is nobody on file.', outcome: 'noRow' },
  { content: 'Lamotte is not who lamotte says.', outcome: 'oneNameOnly' },
  { content: 'Rusk is Ulrich Rusk.', outcome: 'sameName' },
  { content: 'Lamotte, Ulrich Rusk or Nimble Pask.', outcome: 'ambiguous' },
  { content: 'Lamotte is Ulrich Rusk.', outcome: 'alreadyLinked' },
  { content: 'Lamotte is Horace Brisson.', outcome: 'alreadyRuled' },
])('"$content" is $outcome', ({ content, keeper = '', outcome }) => {
  // Each content is passed twice, but only the Hidden Identity copy is examined, hence
  // secretsExamined 1. Lamotte and Ulrich Rusk are both linked and ruled on, and the pair must
  // still be counted under alreadyLinked.
  const report = findPersonaCandidates({
    characters,
    secrets: [secret(content, { keeper }), secret(content, { secretType: 'identities' })],
    links: [{ refA: 'Lamotte', refB: 'Ulrich Rusk' }],
    rulings: [
      { refA: 'Lamotte', refB: 'Ulrich Rusk' },
      { refA: 'Horace Brisson', refB: 'Lamotte' },
    ],
  });
  expect(report).toMatchObject({ secretsExamined: 1, [outcome]: 1, distinctPairs: outcome === 'proposed' ? 1 : 0 });
});

test('two secrets about one pair are one proposal, and those with two bodies come first', () => {
  const told = [
    secret('Horace Brisson is Lamotte.'),
    secret('The other name', { content: 'Ulrich Rusk is Nimble Pask.', keptFrom: ['Ann'] }),
    secret('A ship, and Nimble Pask who is Ulrich Rusk'),
  ];
  // The weak pair is told first and must come out last, because Horace Brisson has no body detail.
  // Inside the strong proposal the secrets are ordered by name, not by arrival, and secretEvidence
  // keeps that same order.
  const { proposals } = findPersonaCandidates({ characters, secrets: told, links: [], rulings: [] });
  expect(proposals).toMatchObject([
    {
      refA: 'Nimble Pask',
      refB: 'Ulrich Rusk',
      grade: 'strong',
      bodyDetailsA: [{ field: 'build', value: 'slight' }],
      secrets: ['A ship, and Nimble Pask who is Ulrich Rusk', 'The other name'],
      secretEvidence: [{ keptFrom: [] }, { content: 'Ulrich Rusk is Nimble Pask.', keptFrom: ['Ann'] }],
    },
    { refA: 'Horace Brisson', refB: 'Lamotte', grade: 'weak', bodyA: 0, bodyB: 1 },
  ]);
});
