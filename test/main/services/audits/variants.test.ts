import { expect, test } from 'vitest';
import { declareAuthorship } from '../../../../src/main/db/queries/facts/authorship';
import { listTexts } from '../../../../src/main/db/queries/identity/tableRows';
import { addMint } from '../../../../src/main/runs/identity/namedRows';
import { addRows } from '../../../../src/main/runs/identity/seriesRows';
import { detectConvergences, mintCanonVerdict } from '../../../../src/main/services/audits/canonVerdict';
import { mintConvergence, undoMint } from '../../../../src/main/services/audits/convergenceMint';
import { assembleVariantRollUp } from '../../../../src/main/services/audits/variantRollUp';
import { mergeSubject } from '../../../../src/main/services/identity/mergeSubject';
import { renameSubject } from '../../../../src/main/services/identity/rename';
import { unlinkEntityVariantPair } from '../../../../src/main/services/records/variants/variantRecords';
import { createAuthoredEvent } from '../../../../src/main/services/timeline/eventAuthoring';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

const link = (...links: string[][]) =>
  addRows(
    'entity_variants',
    'linked_by kind ref_a ref_b',
    links.map((row) => ['human', ...row]),
  );
const cast = (...refs: string[]) => refs.map((ref) => ({ kind: 'character' as const, ref }));

test('the roll-up chains links into groups, keeps a member that is gone, and takes no persona', () => {
  addRows('character_profiles', 'name', [['Ada (old)'], ['Ada (young)'], ['The Fox']]);
  addRows('prop_profiles', 'name', [['Key'], ['Key (bent)']]);
  link(['character', 'Ada (old)', 'Ada (young)'], ['character', 'Ada (lost)', 'Ada (young)']);
  link(['persona', 'Ada (old)', 'The Fox'], ['prop', 'Key', 'Key (bent)']);
  expect(assembleVariantRollUp()).toMatchObject({
    figures: [
      {
        key: 'Ada (lost)',
        title: 'Ada',
        members: [
          { label: 'lost', missing: true },
          { label: 'old', missing: false },
          { label: 'young', missing: false },
        ],
      },
    ],
    places: [],
    props: [{ title: 'Key', members: [{ missing: false }, { missing: false }] }],
  });
});

test('versions meet also when the one that links them is absent; a namesake of another kind is no version', () => {
  link(['character', 'Ada', 'Ada (old)'], ['character', 'Ada (old)', 'Ada (young)'], ['character', 'Tom', 'Tom (old)']);
  expect(detectConvergences([...cast('Ada (young)', 'Tom', 'Ada'), { kind: 'prop', ref: 'Tom (old)' }])).toEqual([
    { figure: 'Ada', members: ['Ada', 'Ada (young)'] },
  ]);
});

test("a meeting is canon only in the author's own series, and when everybody in it is", () => {
  addRows('bible_facts', 'id subject_kind subject_ref field origin in_canon', [
    ['f1', 'character', 'Mixed', 'role', 'authored', 0],
    ['f2', 'character', 'Mixed', 'age', 'authored', 1],
    ['f3', 'character', 'Outside', 'role', 'authored', 0],
  ]);
  addMint([{ kind: 'character', ref: 'Minted', sourceRef: 'Mixed' }]);
  expect(mintCanonVerdict(cast('Mixed', 'Blank'))).toMatchObject({ inCanon: true, authorshipDeclared: false });
  expect(mintCanonVerdict(cast('Outside', 'Mixed', 'Minted'))).toMatchObject({
    inCanon: false,
    why: expect.stringContaining('— character "Outside", character "Minted" —'),
  });
  declareAuthorship({ isOriginalAuthor: false, declaredBy: 'human', source: 'settings' });
  expect(mintCanonVerdict(cast('Blank'))).toMatchObject({ inCanon: false, authorshipDeclared: true });
});

test('the undo of a mint removes nobody into whom a minted version was merged, whatever they are called by then', () => {
  addRows('character_profiles', 'name', [['Ada'], ['Tom']]);
  const participants = ['Ada', 'Tom'].map((entityRef) => ({ entityKind: 'character' as const, entityRef, role: null }));
  const { id } = createAuthoredEvent({ title: 'The ball', seqIndex: 1, participants });
  const { mintId } = mintConvergence(id, {}, 'human');
  unlinkEntityVariantPair('character', 'Ada', 'Ada (converged at The ball)');
  mergeSubject('character', 'Ada (converged at The ball)', 'Ada');
  renameSubject('character', 'Ada', 'Countess');
  expect(undoMint(mintId)).toMatchObject({ rowsRemoved: 1, retained: [{ ref: 'Countess' }] });
  expect(listTexts('character_profiles', 'name').sort()).toEqual(['Countess', 'Tom']);
});
