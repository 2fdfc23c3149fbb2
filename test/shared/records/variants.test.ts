import { expect, test } from 'vitest';
import { closeGroups, convergingFiguresIn, isHiddenInReality } from '../../../src/shared/records/variantGroups';
import * as names from '../../../src/shared/records/variantNames';

test.each([
  { name: ' Mara ', base: 'Mara', label: '', young: 'Mara (young)' },
  { name: 'Mara ( older )', base: 'Mara', label: 'older', young: 'Mara (young)' },
  { name: 'Mara (a) (b)', base: 'Mara (a)', label: 'b', young: 'Mara (a) (young)' },
  { name: 'Mara [1973]', base: 'Mara [1973]', label: '', young: 'Mara [1973] (young)' },
  { name: 'Mara (older (much))', base: 'Mara (older (much))', label: '', young: 'Mara (older (much)) (young)' },
  { name: '(older)', base: '(older)', label: '', young: '(older) (young)' },
])('"$name" is "$label" of "$base"', ({ name, base, label, young }) => {
  expect([names.variantBaseName(name), names.variantLabelOf(name)]).toEqual([base, label]);
  expect(names.composeVariantKey(name, ' young ')).toBe(young);
  expect(names.composeVariantKey(name, ' ')).toBe('');
});

test('a scene without a label counts its realities, and a group goes by the name that has no label', () => {
  expect(names.composeSceneVariantTitle('The trial (first)', ' ', 2)).toBe('The trial (reality 3)');
  expect(names.groupTitle(['Mara (older)', 'The captain', 'Mara'])).toBe('The captain');
  expect([names.groupTitle(['Mara (older)', 'Mara (young)']), names.groupTitle([])]).toEqual(['Mara', '']);
});

test.each([
  { met: 'Mara', scene: 'The trial', label: 'converged at The trial' },
  { met: 'Mara (older)', scene: 'A Ledger (2003)\n in Jade', label: 'older, converged at A Ledger 2003 in Jad' },
  { met: 'Mara', scene: ' () ', label: 'converged at scene 1f3a9c02' },
  { met: 'Mara', scene: 'The trial of the captain, 🌊', label: 'converged at The trial of the captain,' },
])('who met in "$scene" is "$label"', ({ met, scene, label }) => {
  const composed = names.composeConvergenceLabel(met, scene, '1f3a9c02-77');
  expect(composed).toBe(label);
  expect(names.validateVariantLabel(composed).ok).toBe(true);
});

test('links close into groups, whoever they go through', () => {
  const links = [
    ['Wren', 'Ysolde'],
    ['Cy', 'Dan'],
    ['Ada', 'Bea'],
    ['Bea', 'Cy'],
    ['Ada', 'Dan'],
  ].map(([refA = '', refB = '']) => ({ refA, refB }));
  expect(closeGroups(links)).toEqual([
    ['Ada', 'Bea', 'Cy', 'Dan'],
    ['Wren', 'Ysolde'],
  ]);
});

test('a figure converges where two of its versions are present', () => {
  const groups = [
    { title: 'Mara', memberRefs: ['mara (young)', 'Mara', 'Mara (older)'] },
    { title: 'Ben', memberRefs: ['Ben', 'Ben (older)'] },
  ];
  expect(convergingFiguresIn(['Ben', 'mara (young)', 'Mara (older)'], groups)).toEqual([
    { figure: 'Mara', members: ['Mara (older)', 'mara (young)'] },
  ]);
});

test.each([
  { selection: {}, hidden: [] },
  { selection: { Ada: 'Ada (older)' }, hidden: ['Ada'] },
  { selection: { Ada: 'Ben', Ben: 'Ben' }, hidden: ['Ben (older)'] },
])('with $selection chosen, $hidden are hidden', ({ selection, hidden }) => {
  const groups = ['Ada', 'Ben'].map((key) => ({ key, members: [{ ref: key }, { ref: `${key} (older)` }] }));
  const everybody = ['Ada', 'Ada (older)', 'Ben', 'Ben (older)', 'Cy'];
  expect(everybody.filter((ref) => isHiddenInReality(ref, groups, selection))).toEqual(hidden);
});
