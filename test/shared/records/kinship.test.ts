import { expect, test } from 'vitest';
import { mapKinshipTerms, tieInWords, tieSentences, vocabToken } from '../../../src/shared/records/kinship';
import { KINSHIP_TERM_SEEDS, RELATIONSHIP_TYPE_SEEDS } from '../../../src/shared/records/vocabularySeeds';

test.each([
  ['Sworn Enemy', 'SWORN_ENEMY'],
  [' --she/her-- ', 'SHE_HER'],
  ['Straße 9', 'STRASSE_9'],
  ['Café 9', 'CAF_9'],
  ['названый брат', 'НАЗВАНЫЙ_БРАТ'],
  ['?! …', ''],
])('the token of "%s" is "%s"', (label, token) => {
  expect(vocabToken(label)).toBe(token);
});

test.each([
  ['Knows', 'A knows B'],
  ['Works for', 'A works for B'],
  ['Mentor of', 'A is the Mentor of B'],
  ['Parents of', 'A is the Parents of B'],
  ['Boss', 'A is the Boss of B'],
  ['Nemesis', 'A is the Nemesis of B'],
])('a tie with the label "%s" reads "%s"', (label, sentence) => {
  expect(tieInWords('A', label, 'B')).toBe(sentence);
});

test('a tie is offered once when it reads from both ends, and twice when it does not', () => {
  const irene = { name: 'Irene', gender: 'FEMALE' };
  const godfrey = { name: 'Godfrey', gender: 'MALE' };
  const offered = tieSentences(irene, godfrey, RELATIONSHIP_TYPE_SEEDS, mapKinshipTerms(KINSHIP_TERM_SEEDS));
  const of = (...types: string[]) => offered.filter((tie) => types.includes(tie.type)).map((tie) => tie.label);
  expect(of('SPOUSE_OF')).toEqual(['Irene is the Wife of Godfrey']);
  expect(of('PARENT_OF', 'CHILD_OF')).toEqual(['Irene is the Mother of Godfrey', 'Irene is the Daughter of Godfrey']);
  expect(of('LOVES')).toEqual(['Irene loves Godfrey', 'Godfrey loves Irene']);
  expect(offered.find((tie) => tie.key === 'LOVES|r')).toMatchObject({ from: 'Godfrey', to: 'Irene' });
});
