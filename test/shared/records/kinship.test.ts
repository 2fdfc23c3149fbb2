import { expect, test } from 'vitest';
import { mapKinshipTerms, tieSentences, vocabToken } from '../../../src/shared/records/kinship';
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

test('a tie is offered once when it reads from both ends, and twice when it does not', () => {
  const irene = { name: 'Irene', gender: 'FEMALE' };
  const godfrey = { name: 'Godfrey', gender: 'MALE' };
  const offered = tieSentences(irene, godfrey, RELATIONSHIP_TYPE_SEEDS, mapKinshipTerms(KINSHIP_TERM_SEEDS));
  const of = (...types: string[]) => offered.filter((tie) => types.includes(tie.type)).map((tie) => tie.label);
  expect(of('SPOUSE_OF')).toEqual(['Irene is the Wife of Godfrey']);
  expect(of('PARENT_OF', 'CHILD_OF')).toEqual(['Irene is the Mother of Godfrey', 'Irene is the Daughter of Godfrey']);
  expect(of('LOVES')).toEqual(['Irene is the Loves of Godfrey', 'Godfrey is the Loves of Irene']);
  expect(offered.find((tie) => tie.key === 'LOVES|r')).toMatchObject({ from: 'Godfrey', to: 'Irene' });
});
