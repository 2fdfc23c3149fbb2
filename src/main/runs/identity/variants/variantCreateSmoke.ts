/*
 * Checks the creation of a character variant from a source and a label: its name, its record, its
 * link and the facts that copying writes. All checks work on one small seeded cast and build on
 * each other. The empty and the copied variant come first, the refusals must leave the number of
 * records as it was, the merge planner then has to respect the link, and the unlink comes last
 * because it takes away a link the earlier checks made.
 */
import { isDeepStrictEqual as same } from 'node:util';
import { closeGroups } from '../../../../shared/records/variantGroups';
import { composeVariantKey } from '../../../../shared/records/variantNames';
import type { TableRow } from '../../../../shared/types/identity/identityLedger';
import { countRowsOf, rowOf, rowsOf } from '../../../db/queries/identity/tableRows';
import { listVariantLinks } from '../../../db/queries/records/characters/characterVariants';
import { planMerges } from '../../../services/identity/identityPlan';
import {
  createCharacterVariantCore,
  listCharacterVariants,
  unlinkCharacterVariants,
} from '../../../services/records/characters/characterVariants';
import { CLOSINGS } from '../../kit/closings';
import { refusalOf } from '../../kit/failures';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { describeMerge, plannedMergeOf, refusalClassOf } from '../planLookups';
import { addFacts, addRows, countEvidenceOf, profileCount } from '../seriesRows';

const KELLOW = 'Thaddeus Kellow';
const NYC = 'Thaddeus Kellow (1973 NYC)';
const SHE = 'Thaddeus Kellow (she)';
const MIRROR = 'Mary Lyndell (Mirror)';
const RUDDLE = 'John Ruddle (Earth-2)';

/**
 * Copying is off unless asked for, and each variant here is created as 'human', which check 1b
 * looks for in the link row.
 */
const create = (source: string, label: string, { copyFields = false } = {}) =>
  createCharacterVariantCore(source, label, { copyFields }, 'human');
/**
 * A missing row becomes an empty object, so its fields read as undefined. A comparison with ''
 * then fails rather than passing for a record that was not written.
 */
const profileOf = (name: string): TableRow => rowOf('character_profiles', { name }) ?? {};
const factsOf = (name: string): TableRow[] => rowsOf('bible_facts', { subject_ref: name });
const countLinks = (where: TableRow): number => countRowsOf('entity_variants', { kind: 'character', ...where });
const countProfiles = (): number => countRowsOf('character_profiles');

function seed(): void {
  addRows('character_profiles', 'name occupation role age psychology speech_patterns', [
    [KELLOW, 'consulting detective', 'protagonist', '33', 'ruthlessly observant', '["clipped"]'],
    ['Mary Lyndell', 'governess', 'supporting', '26', '', '[]'],
    [MIRROR, 'starship pilot', 'antagonist', '31', 'mirror-universe cruelty', '["drawls"]'],
    [RUDDLE, 'army doctor', 'supporting', '35', '', '[]'],
  ]);
  // The only seeded fact, and it has a citation. It lets check 2d see whether a copy carries
  // citations along, and 2e whether the source loses its own.
  addFacts([['f-h', 'character', KELLOW, 'occupation', 'consulting detective', 'e-h']]);
}

function checkEmptyVariant({ ok }: Recorder): void {
  const { key, copiedFields } = create(KELLOW, '1973 NYC');
  ok(
    "1. the name is the source's with the label behind it",
    key === NYC && composeVariantKey(KELLOW, '1973 NYC') === NYC,
    key,
  );
  const [rows, links] = [profileCount(NYC), countLinks({ ref_a: KELLOW, ref_b: NYC, linked_by: 'human' })];
  ok('1b. one act writes the record and its link', rows === 1 && links === 1, { rows, links });
  const groups = closeGroups(listVariantLinks());
  ok(
    '1c. the two are one class',
    same(
      groups.find((group) => group.includes(KELLOW)),
      [KELLOW, NYC],
    ),
    groups,
  );
  const { occupation, age, psychology } = profileOf(NYC);
  // Expects empty strings, not absent fields: the record exists, but neither the occupation nor
  // the age came over from the source.
  ok('1d. without copying, nothing is inherited', occupation === '' && age === '', { occupation, age, psychology });
  const facts = factsOf(NYC).length;
  ok('1e. …and no fact is written', facts === 0 && copiedFields === 0, { facts, copiedFields });
}

function checkCopiedVariant({ ok }: Recorder): void {
  const { key, copiedFields, skippedArrayFields } = create(KELLOW, 'she', { copyFields: true });
  ok('2. a copy is named in the same way', key === SHE, key);
  const { occupation, speech_patterns: speech } = profileOf(SHE);
  ok('2b. texts and lists are copied', occupation === 'consulting detective' && speech === '["clipped"]', {
    occupation,
    speech,
  });
  const facts = factsOf(SHE);
  // The four are occupation, role, age and psychology, each filled in on the source. The speech
  // patterns are a list: they are copied to the record but get no fact.
  ok(
    '2c. each copied text is an authored fact',
    facts.filter(({ origin }) => origin === 'authored').length === 4 && copiedFields === 4,
    { facts: facts.length, copiedFields },
  );
  // The source's occupation fact is cited, so a copy that took the evidence along would show a
  // count above zero here.
  ok(
    '2d. no citation crosses over to the variant',
    facts.every(({ id }) => countEvidenceOf(String(id)) === 0),
    "a citation of the source's text describes the source's figure",
  );
  ok(
    '2e. the source keeps its fact, with its citation and its origin',
    factsOf(KELLOW).length === 1 &&
      countEvidenceOf('f-h') === 1 &&
      rowOf('bible_facts', { id: 'f-h' })?.origin === 'revealed',
  );
  ok('2f. the copied list is counted as having no fact', skippedArrayFields === 1, skippedArrayFields);
}

function checkRefusals({ ok }: Recorder): void {
  // Both are read before any attempt, so the checks below can compare the record and the number of
  // records with what stood there earlier.
  const [mirror, profiles] = [profileOf(MIRROR), countProfiles()];
  const counts = () => `rows ${profiles} → ${countProfiles()}`;
  // With copying on, a create that did not refuse could replace the starship pilot with the
  // governess. The comparison in 3c would show that.
  const taken = refusalOf(() => create('Mary Lyndell', 'Mirror', { copyFields: true }));
  // An empty text from refusalOf means that the call went through, so each refusal is tested by
  // its text being non-empty.
  ok('3. a name that exists is refused', taken !== '', '(did not throw)');
  ok('3b. the refusal names that record', taken.includes(MIRROR), taken);
  ok(
    '3c. that record is as it was, and nothing is linked to it',
    same(profileOf(MIRROR), mirror) && countProfiles() === profiles && countLinks({ ref_b: MIRROR }) === 0,
    `occupation ${mirror.occupation} → ${profileOf(MIRROR).occupation ?? '(row gone)'} · ${counts()}`,
  );

  ok('4. a blank label is refused', refusalOf(() => create(KELLOW, '   ')) !== '');
  const missing = refusalOf(() => create('Nobody At All', 'x'));
  ok('4b. a source that does not exist is refused by name', missing.includes('Nobody At All'), missing);
  // The label is put behind the base name, not behind the whole name of the source. From this
  // source it gives 'Thaddeus Kellow (1973 NYC)' again, which is the source itself.
  ok("4c. the source's own label is refused", refusalOf(() => create(NYC, '1973 NYC')) !== '', '(did not throw)');
  ok('4d. none of the three wrote a row', countProfiles() === profiles, counts());
}

function checkSibling({ ok }: Recorder): void {
  // The source already has a label. The new one has to replace it: 'John Ruddle (Earth-2)' with
  // 'she' gives 'John Ruddle (she)', not two labels in a row.
  const { key } = create(RUDDLE, 'she');
  ok(
    '5. a variant of a variant is its sibling',
    key === 'John Ruddle (she)',
    `${key} ("${RUDDLE} (she)" would be wrong)`,
  );
  ok(
    '5b. it is linked to the record it was made from',
    countLinks({ ref_a: RUDDLE, ref_b: 'John Ruddle (she)' }) === 1,
  );
}

function checkNeverMerged({ ok }: Recorder): void {
  // Relies on the link that checkEmptyVariant left between the source and this variant, so it has
  // to run before anything unlinks the two.
  const plan = planMerges('vc-smoke');
  const refusal = refusalClassOf(plan, NYC);
  ok(
    '6. merge planning refuses the new variant as linked',
    refusal === 'variant-linked',
    refusal ?? 'it was not refused, and would be folded away',
  );
  ok(
    '6b. …and plans no merge for it',
    !plannedMergeOf(plan, NYC),
    plan.groups.map(describeMerge).join(' ; ') || '(none)',
  );
}

function checkUnlink({ ok }: Recorder): void {
  // Both variants were linked to the source directly, so they form one class of three, and the
  // list is that class less the character asked about.
  const variants = listCharacterVariants(KELLOW);
  ok("7. a character's variants are its whole class", same(variants.toSorted(), [NYC, SHE]), variants);
  ok('7b. …without the character itself', !variants.includes(KELLOW));
  unlinkCharacterVariants(KELLOW, SHE);
  // Three things must hold together: the link is gone, both records still exist (1 + 1 = 2), and
  // the other variant is still linked.
  ok(
    '7c. an unlink removes that link alone',
    countLinks({ ref_b: SHE }) === 0 &&
      profileCount(KELLOW) + profileCount(SHE) === 2 &&
      countLinks({ ref_a: KELLOW, ref_b: NYC }) === 1,
    'an unlink is not a delete',
  );
  // The same four authored facts as in check 2c, so the variant lives on as a full record without
  // its link.
  ok('7d. the unlinked record keeps its facts', factsOf(SHE).length === 4);
}

const OPTIONS: SelfCheckOptions = {
  name: 'VARIANT_CREATE',
  banner: 'VARIANT_CREATE smoke — the create-a-variant write path (21-03)',
  closing: CLOSINGS.tally,
};

export const runVariantCreateSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) =>
    withEmptySeries(() => {
      // The seed has to come first, as each check creates from or compares with its records. The
      // checks after it share what the earlier ones wrote.
      seed();
      checkEmptyVariant(recorder);
      checkCopiedVariant(recorder);
      checkRefusals(recorder);
      checkSibling(recorder);
      checkNeverMerged(recorder);
      checkUnlink(recorder);
    }),
  );
