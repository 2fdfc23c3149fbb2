import { expect, test } from 'vitest';
import * as words from '../../../../../src/main/db/queries/records/vocabularies';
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
