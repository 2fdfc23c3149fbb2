/*
 * Covers the two ways characters can be tied together: personas, which are two faces of one
 * person, and variants, which are versions of a character under a key such as "Mara (older)".
 * Persona links are stored as sorted pairs and read as a connected group, separately from rulings
 * on the same pairs. Making a variant copies the row, writes facts for copied text, links the two
 * and may store a reason, all or nothing. The cases start from three characters written before
 * each test.
 */
import { beforeEach, expect, test } from 'vitest';
import { getRawDatabase } from '../../../../../src/main/db/database';
import { listFactsForSubject, setFactCanonical, upsertFact } from '../../../../../src/main/db/queries/facts/bibleFacts';
import {
  deleteCharacterProfile,
  upsertCharacterProfile,
} from '../../../../../src/main/db/queries/records/characters/characterProfiles';
import { listVariantLinks } from '../../../../../src/main/db/queries/records/variants/entityVariants';
import { getVariantReason } from '../../../../../src/main/db/queries/records/variants/variantReasons';
import { withGraph } from '../../../../../src/main/runs/kit/graph';
import * as characters from '../../../../../src/main/services/records/characters/characterGraph';
import { entityRowExists } from '../../../../../src/main/services/records/variants/variantRecords';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();
beforeEach(() => {
  // The blank age and the list of aliases matter to the copying tests: both reach the row of a
  // version, but neither counts as a copied field. Only occupation does.
  upsertCharacterProfile({ name: 'Mara', occupation: 'pilot', age: ' ', aliases: ['Finch'] });
  for (const name of ['Ben', 'The Countess']) upsertCharacterProfile({ name });
});

test('two faces of a person are linked once, whoever asks again, and are no versions of each other', () => {
  expect(characters.linkPersonaPair('The Countess', 'Mara', 'human')).toEqual(['Mara', 'The Countess']);
  // Asking again with the names swapped finds the same sorted pair, and the link keeps its first
  // author: linkedBy stays human although a tool asked last.
  characters.linkPersonaPair('Mara', 'The Countess', 'tool');
  characters.linkPersonaPair('The Countess', 'Ben', 'human');
  expect(listVariantLinks('persona')).toEqual([
    { refA: 'Ben', refB: 'The Countess', linkedBy: 'human' },
    { refA: 'Mara', refB: 'The Countess', linkedBy: 'human' },
  ]);
  // Ben was never linked to Mara. He reaches her through The Countess, so personas have to be
  // followed from link to link.
  expect([characters.listCharacterPersonas('Ben'), characters.listCharacterVariants('Ben')]).toEqual([
    ['Mara', 'The Countess'],
    [],
  ]);
  // Deleting the profile leaves its links in place: Ben still reaches Mara through the missing
  // Countess, who is only left out of the list. When she is written again she takes up her old
  // links.
  deleteCharacterProfile('The Countess');
  expect(characters.listCharacterPersonas('Ben')).toEqual(['Mara']);
  upsertCharacterProfile({ name: 'The Countess' });
  // A ruling of different does not cut an existing link. After the unlink Mara has nobody, yet Ben
  // still lists The Countess, the very pair that was ruled on.
  characters.rulePersonaPair('The Countess', 'Ben', 'different', 'He was at sea.', 'human');
  characters.unlinkPersonaPair('The Countess', 'Mara');
  expect([characters.listCharacterPersonas('Mara'), characters.listCharacterPersonas('Ben')]).toEqual([
    [],
    ['The Countess'],
  ]);
  expect(characters.listPersonaRulings()).toMatchObject([{ refA: 'Ben', refB: 'The Countess', ruling: 'different' }]);
});

test.each([
  { link: () => characters.linkPersonaPair('Mara', 'Mara', 'human'), why: 'as a persona of itself: "Mara".' },
  {
    // Names are matched by exact case, so "mara" is as unknown as "Nobody" and both are named in
    // the error.
    link: () => characters.linkVariantPair('mara', 'Nobody', 'human'),
    why: 'Cannot link variants: no character named "mara" or "Nobody". Create the variant first.',
  },
  {
    link: () => characters.rulePersonaPair('Mara', 'Nobody', 'deferred', '', 'human'),
    why: 'Cannot rule on personas: no character named "Nobody".',
  },
])('refused: $why', ({ link, why }) => {
  expect(link).toThrow(why);
});

test('a version begins with what it copies as the author’s word, outside canon where it is told so', () =>
  withGraph(async (graph) => {
    // The reason is stored without its outer spaces but with its brackets. The copied fact is
    // authored and yet outside canon, because inCanon false applies to the facts the version
    // starts with.
    const options = { copyFields: true, inCanon: false, reason: ' She (and only she) survived. ' };
    const variant = await characters.createCharacterVariant(graph, 'Mara', 'older', options, 'human');
    expect(variant).toMatchObject({
      key: 'Mara (older)',
      copiedFields: 1,
      skippedArrayFields: 1,
      reasonRecorded: true,
    });
    expect(listFactsForSubject('character', 'Mara (older)')).toMatchObject([
      {
        id: variant.writtenFactIds[0],
        field: 'occupation',
        assertedValue: 'pilot',
        origin: 'authored',
        inCanon: false,
      },
    ]);
    expect(getVariantReason('character', 'Mara (older)')?.reason).toBe('She (and only she) survived.');
    expect(await characters.getCharacter(graph, 'Mara (older)')).toMatchObject({ age: ' ', aliases: ['Finch'] });

    // A version made from a version belongs to the same base name: the key is "Mara (young)", not
    // "Mara (older) (young)", and Mara lists both.
    const sibling = characters.createCharacterVariantCore('Mara (older)', 'young', { copyFields: false }, 'human');
    expect(sibling).toMatchObject({ key: 'Mara (young)', copiedFields: 0, reasonRecorded: false });
    expect(characters.listCharacterVariants('Mara')).toEqual(['Mara (older)', 'Mara (young)']);
  }));

test.each([
  { source: 'Mara', label: ' ', why: 'the variant label is empty.' },
  { source: 'Nobody', label: 'older', why: 'no character named "Nobody". Create the character first.' },
  { source: 'Mara (older)', label: 'older', why: '"older" composes back onto "Mara (older)" itself.' },
  { source: 'Mara', label: 'older', why: 'a character named "Mara (older)" already exists.' },
])('no version "$label" of "$source": $why', ({ source, label, why }) => {
  // The existing row serves the last two cases. From Mara the label leads to a name already taken,
  // while from "Mara (older)" it leads back to the source itself, which gets its own message. No
  // case may leave a link behind.
  upsertCharacterProfile({ name: 'Mara (older)' });
  const create = () => characters.createCharacterVariantCore(source, label, { copyFields: true }, 'human');
  expect(create).toThrow(`Cannot create a variant: ${why}`);
  expect(listVariantLinks('character')).toEqual([]);
});

test('a version that can’t be written whole isn’t written at all', () => {
  // With this table gone, storing the reason fails in the middle of the creation. The row, the
  // link and the copied facts must all be undone with it, so they have to share one transaction.
  getRawDatabase().exec('DROP TABLE entity_variant_reasons');
  const options = { copyFields: true, reason: 'She survived.' };
  expect(() => characters.createCharacterVariantCore('Mara', 'older', options, 'human')).toThrow();
  expect(entityRowExists('character', 'Mara (older)')).toBe(false);
  expect([listVariantLinks('character'), listFactsForSubject('character', 'Mara (older)')]).toEqual([[], []]);
});

test('a version revives nothing that she refused, and makes nobody else’s proposal her word', () =>
  withGraph(async (graph) => {
    const said = { subjectKind: 'character', subjectRef: 'Mara', origin: 'inferred', confidence: 'high' } as const;
    upsertCharacterProfile({ name: 'Mara', occupation: 'pilot', build: 'stout', role: 'rival' });
    // Three fields, three fates. The author refused the fact for occupation, so the version starts
    // with it blank. The role is a proposal outside canon that she has not ruled on, so its value
    // is copied without becoming an authored fact. The build has no fact against it and becomes
    // her word.
    const refused = upsertFact({ ...said, field: 'occupation', assertedValue: 'pilot', reasoning: 'r' });
    setFactCanonical(refused.id, false, 'human');
    upsertFact({ ...said, field: 'role', assertedValue: 'rival', reasoning: 'r', inCanon: false });

    await characters.createCharacterVariant(graph, 'Mara', 'older', { copyFields: true }, 'human');
    const version = await characters.getCharacter(graph, 'Mara (older)');
    expect(version).toMatchObject({ occupation: '', build: 'stout', role: 'rival' });
    expect(listFactsForSubject('character', 'Mara (older)')).toMatchObject([{ field: 'build' }]);
  }));
