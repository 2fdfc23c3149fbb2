import { expect, test } from 'vitest';
import { getRawDatabase } from '../../../../../src/main/db/database';
import * as images from '../../../../../src/main/db/queries/pictures/entityImages';
import { upsertCharacterProfile } from '../../../../../src/main/db/queries/records/characters/characterProfiles';
import {
  characterRefExists,
  resolveCharacterRef,
} from '../../../../../src/main/db/queries/records/characters/characterRefs';
import * as ties from '../../../../../src/main/db/queries/records/characters/characterRelationships';
import {
  listSkillsFor,
  upsertCharacterSkill,
} from '../../../../../src/main/db/queries/records/characters/characterSkills';
import {
  listLocationContainments,
  upsertLocationContainment,
} from '../../../../../src/main/db/queries/records/locationContainments';
import * as variants from '../../../../../src/main/db/queries/records/variants/entityVariants';
import * as mints from '../../../../../src/main/db/queries/records/variants/variantMints';
import {
  getVariantReasons,
  setVariantReason,
} from '../../../../../src/main/db/queries/records/variants/variantReasons';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

test('a tie gains the details that are given and keeps the others, beside ties of other types', () => {
  ties.upsertCharacterRelationship('Mara', 'Ben', 'KNOWS', { since: 'the flood', dynamic: 'wary' });
  ties.upsertCharacterRelationship('Mara', 'Ben', 'KNOWS', { dynamic: 'fond' });
  ties.upsertCharacterRelationship('Ben', 'Mara', 'SPOUSE_OF');
  expect(ties.listDurableRelationshipsFor('Ben')).toEqual([
    { from: 'Ben', to: 'Mara', type: 'SPOUSE_OF' },
    { from: 'Mara', to: 'Ben', type: 'KNOWS', since: 'the flood', dynamic: 'fond' },
  ]);
  ties.deleteCharacterRelationship('Mara', 'Ben', 'KNOWS');
  expect(ties.countCharacterRelationships()).toBe(1);
});

test('a skill named again without a level keeps its level, and one named with an empty level loses it', () => {
  upsertCharacterSkill('Mara', 'sailing', 'expert');
  upsertCharacterSkill('Mara', 'sailing');
  expect(listSkillsFor('Mara')).toEqual([{ charRef: 'Mara', skillName: 'sailing', level: 'expert' }]);
  upsertCharacterSkill('Mara', 'sailing', '');
  expect(listSkillsFor('Mara')).toMatchObject([{ level: '' }]);
});

test('one location lies in another once, and "within" where nothing else is said', () => {
  const pair = { childRef: 'Attic', parentRef: 'Manor' };
  upsertLocationContainment({ ...pair, status: 'part of' });
  upsertLocationContainment({ ...pair, status: '' });
  expect(listLocationContainments()).toEqual([{ ...pair, status: 'within' }]);
});

test('links, rulings and reasons of one axis say nothing about another', () => {
  variants.upsertVariantLink('character', 'Ada', 'Ada (older)', 'human');
  variants.upsertVariantLink('character', 'Ada', 'Ada (older)', 'tool');
  variants.upsertVariantLink('persona', 'Ada', 'The Countess', 'human');
  variants.upsertVariantRuling('persona', 'Ada', 'Ben', 'unsettled', '', 'human');
  expect(variants.listVariantLinks('character')).toEqual([{ refA: 'Ada', refB: 'Ada (older)', linkedBy: 'human' }]);
  expect(variants.listVariantLinksFor('persona', 'The Countess')).toEqual(['Ada']);
  variants.deleteVariantRuling('persona', 'Ada', 'Ben');
  expect([variants.countVariantRulings('persona'), variants.countVariantLinks('persona')]).toEqual([0, 1]);

  setVariantReason('character', 'Ada (older)', 'She (and only she) survived.', 'human');
  const reasons = getVariantReasons('character', ['Ada', 'Ada (older)']);
  expect([...reasons.keys()]).toEqual(['Ada (older)']);
  expect(reasons.get('Ada (older)')?.reason).toBe('She (and only she) survived.');
});

test('a scene that is minted again stays one act with what it made last', () => {
  const mint = {
    sourceEventId: 'trial',
    mintId: 'first',
    variantEventId: 'trial 2',
    canonWhy: '',
    label: '',
    actor: 'human',
  };
  const made = { kind: 'character', ref: 'Ada (older)', sourceRef: '' };
  mints.upsertMint({ ...mint, minted: [], inCanon: true });
  mints.upsertMint({ ...mint, mintId: 'second', variantEventId: 'trial 3', minted: [made], inCanon: false });
  expect(mints.listMints()).toMatchObject([
    { mintId: 'first', variantEventId: 'trial 3', minted: [made], inCanon: false },
  ]);
  expect(mints.listMintedRefs()).toEqual(
    new Map([['character:Ada (older)', { inCanon: false, sourceEventId: 'trial' }]]),
  );
  getRawDatabase().prepare('UPDATE variant_mints SET minted_json = ?').run('[null, 3, {"kind": "prop"}]');
  expect(mints.getMintById('first')?.minted).toEqual([]);
  mints.deleteMint('first');
  expect(mints.getMintByEvent('trial')).toBeNull();
});

test('the first picture in order is the face, and a new one comes last', () => {
  const picture = { kind: 'prop', ref: 'Chart', thumbName: '', caption: '', sourceNote: 'A sketch.', addedBy: '' };
  const first = images.insertEntityImage({ ...picture, fileName: 'a.png' });
  const second = images.insertEntityImage({ ...picture, fileName: 'b.png' });
  expect(images.primaryImageFor('prop', 'Chart')).toEqual({ ...first, addedBy: 'human' });
  images.setImageOrder(second.id, -1);
  images.updateImageText(second.id, { caption: 'The north coast' });
  expect(images.savedImagesOf('prop', 'Chart')).toEqual([
    { fileName: 'b.png', caption: 'The north coast', sourceNote: 'A sketch.' },
    { fileName: 'a.png', caption: '', sourceNote: 'A sketch.' },
  ]);
  images.deleteEntityImage(first.id);
  expect([images.isImageFileShown('a.png'), images.isImageFileShown('b.png')]).toEqual([false, true]);
});

test.each([
  { typed: ' o’hara, mara ', matchClass: 'normalized', names: ['O’Hara, Mara'], chosen: 'O’Hara, Mara' },
  { typed: 'Mara', matchClass: 'exact', names: ['Mara', 'Mara Finch', 'O’Hara, Mara'], chosen: 'Mara' },
  { typed: 'fin', matchClass: 'partial', names: ['Mara Finch'], chosen: null },
  { typed: 'АННА', matchClass: 'normalized', names: ['Анна'], chosen: 'Анна' },
  { typed: '…', matchClass: 'none', names: [], chosen: null },
])('"$typed" may mean $names', ({ typed, matchClass, names, chosen }) => {
  for (const name of ['O’Hara, Mara', 'Mara Finch', 'Mara', 'Анна']) upsertCharacterProfile({ name });
  const { candidates, ...resolution } = resolveCharacterRef(typed);
  expect(candidates.map(({ name }) => name)).toEqual(names);
  expect(resolution).toEqual({ typed: typed.trim(), matchClass, autoSelectable: chosen });
  expect(characterRefExists('mara')).toBe(false);
});
