import { expect, test } from 'vitest';
import { addRows } from '../../../../src/main/runs/identity/seriesRows';
import { applyDecision } from '../../../../src/main/services/identity/identityDecision';
import { assembleIdentityQueue } from '../../../../src/main/services/identity/identityQueue';
import { mergeSubject } from '../../../../src/main/services/identity/mergeSubject';
import { renameSubject } from '../../../../src/main/services/identity/rename';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

const cards = () => assembleIdentityQueue().pending.map(({ members }) => members.map(({ name }) => name).join(' | '));
const part = (...members: string[]) =>
  applyDecision({ verdict: 'reject', subjectKind: 'character', identityClass: 'phonetic-variant', members });

test('a group is asked about for as long as two of its names are undecided', () => {
  addRows('character_profiles', 'name', [['Katrin'], ['Katryn'], ['Katren']]);
  const link = (face: string) => applyDecision({ verdict: 'variant', anchorRef: 'Katrin', memberRefs: [face] });
  link('Katryn');
  expect(cards()).toEqual(['Katren | Katrin']);
  link('Katren');
  expect(cards()).toEqual([]);
});

test('a name that was given up is asked about again once a record has it', () => {
  addRows('character_profiles', 'name', [['Katrin'], ['Katryn']]);
  mergeSubject('character', 'Katryn', 'Katrin');
  renameSubject('character', 'Katrin', 'Helga');
  renameSubject('character', 'Helga', 'Katrin');
  expect(cards()).toEqual([]);
  addRows('character_profiles', 'name', [['Katryn']]);
  expect(cards()).toEqual(['Katrin | Katryn']);
});

test("a version that was made for a friend's text is never asked about", () => {
  const [ofAnna, ofKatrin] = ['Anna (a tale by Jon)', 'Katrin (a tale by Jon)'];
  addRows('character_profiles', 'name', [
    ['Anna'],
    [ofAnna],
    ['Katrin'],
    ['Katryn'],
    [ofKatrin],
    ['Mara'],
    ['Mara (1973)'],
  ]);
  addRows('entity_variants', 'kind ref_a ref_b linked_by', [
    ['character', 'Anna', ofAnna, 'tool'],
    ['character', 'Katrin', ofKatrin, 'tool'],
  ]);
  expect(cards()).toEqual(['Mara | Mara (1973)', 'Katrin | Katryn']);
});

test('a later spelling is asked about, and names that were parted never meet on a card again', () => {
  addRows('character_profiles', 'name', [['Katrin'], ['Katryn']]);
  expect(cards()).toEqual(['Katrin | Katryn']);
  part('Katrin', 'Katryn');
  expect(cards()).toEqual([]);

  addRows('character_profiles', 'name', [['katrin'], ['Katren']]);
  expect(cards()).toEqual(['Katrin | katrin', 'Katren | Katrin | katrin']);
  part('Katrin', 'Katren');
  part('katrin', 'Katren');
  expect(cards()).toEqual(['Katrin | katrin', 'Katren | Katryn']);
});
