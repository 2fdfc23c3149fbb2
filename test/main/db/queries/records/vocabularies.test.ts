import { expect, test } from 'vitest';
import { getRawDatabase } from '../../../../../src/main/db/database';
import { upsertCharacterProfile } from '../../../../../src/main/db/queries/records/characters/characterProfiles';
import * as words from '../../../../../src/main/db/queries/records/vocabularies';
import { seedIdentityVocabularies } from '../../../../../src/main/db/upgrade/vocabularies';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

test('a word that is there already comes back, and says whether it reads differently', () => {
  expect(() => words.addGender(' ?! ')).toThrow('A gender needs at least one letter or digit.');
  const { row } = words.addRelationshipType(' Bond-mate ');
  expect(row).toMatchObject({
    type: 'BOND_MATE',
    label: 'Bond-mate',
    category: 'other',
    implies: null,
    builtin: false,
  });
  expect(words.addRelationshipType('bond-mate')).toEqual({ row, collided: false });
  expect(words.addRelationshipType('Bond mate')).toEqual({ row, collided: true });
  expect(words.addRelationshipType('ally')).toMatchObject({ row: { type: 'ALLY_OF' }, collided: false });
  words.updateRelationshipTypeSemantics('BOND_MATE', { symmetric: true, implies: 'KNOWS', label: ' Mate ' });
  expect(words.getRelationshipType('BOND_MATE')).toMatchObject({ symmetric: true, implies: 'KNOWS', label: 'Mate' });
  expect(words.listRelationshipTypes().at(-1)?.type).toBe('BOND_MATE');
});

test('a kinship word is set, changed and cleared', () => {
  words.setKinshipTerm('SPOUSE_OF', 'NON_BINARY', ' Partner ');
  words.setKinshipTerm('SPOUSE_OF', 'FEMALE', 'Lady');
  words.setKinshipTerm('SPOUSE_OF', 'MALE', ' ');
  const cells = words.listKinshipTerms().filter(({ relType }) => relType === 'SPOUSE_OF');
  expect(cells.map(({ gender, term, builtin }) => [gender, term, builtin])).toEqual([
    ['FEMALE', 'Lady', true],
    ['NON_BINARY', 'Partner', false],
  ]);
});

test('what the author cleared or removed is as she left it when the series is opened again', () => {
  const reopen = () => seedIdentityVocabularies(getRawDatabase());
  const forms = { subject: 'vor', object: 'vem', possessive: 'vys', reflexive: 'vemself' };
  upsertCharacterProfile({ name: 'Ivo', pronouns: 'VOR_VEM' });
  words.setKinshipTerm('SPOUSE_OF', 'FEMALE', '');
  words.addPronounSet('vor/vem', forms);
  words.removePronounSet('VOR_VEM');
  reopen();
  expect(words.listKinshipTerms().filter(({ term }) => term === 'Wife' || term === '')).toEqual([]);
  expect(words.addPronounSet('Vor / vem', forms)).toMatchObject({
    row: { label: 'Vor / vem', ...forms },
    collided: false,
  });
  words.setKinshipTerm('SPOUSE_OF', 'FEMALE', 'Wife');
  expect(words.listKinshipTerms().some(({ term }) => term === 'Wife')).toBe(true);
});
