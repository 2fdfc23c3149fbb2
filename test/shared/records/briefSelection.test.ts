import { expect, test } from 'vitest';
import { type BriefSelectionRef, withKindSelected, withTicksMoved } from '../../../src/shared/records/briefSelection';

const SELECTION: BriefSelectionRef[] = [
  { kind: 'character', ref: 'Mara' },
  { kind: 'location', ref: 'Mara' },
  { kind: 'character', ref: 'Tam' },
];
const read = (ticks: readonly BriefSelectionRef[]) => ticks.map(({ kind, ref }) => `${kind} ${ref}`).join(', ');

test('ticks keep their order, and ticking nothing new changes nothing', () => {
  expect(read(withKindSelected(SELECTION, 'character', ['Wren', 'Tam']))).toBe(
    'location Mara, character Tam, character Wren',
  );
  expect(withKindSelected(SELECTION, 'character', ['Tam', 'Mara', 'Tam'])).toBe(SELECTION);
});

test.each([
  { act: 'a rename', from: ['Mara'], to: 'Wren', ticks: 'character Wren, location Mara, character Tam' },
  { act: 'a merge of two ticked', from: ['Mara'], to: 'Tam', ticks: 'location Mara, character Tam' },
  { act: 'an absorb', from: ['Mara', 'Tam'], to: 'Mara', ticks: 'character Mara, location Mara' },
  { act: 'a delete', from: ['Mara'], to: null, ticks: 'location Mara, character Tam' },
  { act: 'a rename of another', from: ['Varrick'], to: 'Wren', ticks: read(SELECTION) },
])('ticks after $act', ({ from, to, ticks }) => {
  expect(read(withTicksMoved(SELECTION, 'character', from, to))).toBe(ticks);
});
