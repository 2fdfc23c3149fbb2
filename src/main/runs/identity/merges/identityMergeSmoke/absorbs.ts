/*
 * Checks the act of absorbing one subject into another, together with its preview, its undo and
 * the promotion of an alias. checkAbsorbs first builds a small cast and makes one absorb with
 * swapped names, which is never undone; its run id and the resulting record, Torvald, are used by
 * the steps that follow. The helpers share one series and build on each other's leftovers, so
 * their order is fixed. Where a step does roll back, later checks depend on the state that this
 * restores.
 */
import { rowOf, updateRows } from '../../../../db/queries/identity/tableRows';
import {
  getCharacterProfile,
  upsertCharacterProfile,
} from '../../../../db/queries/records/characters/characterProfiles';
import { upsertVariantLink } from '../../../../db/queries/records/variants/entityVariants';
import { absorbSubject, previewAbsorb } from '../../../../services/identity/absorb';
import { censusCorpus } from '../../../../services/identity/aliasCensus/corpus';
import { rollbackMerges } from '../../../../services/identity/identityMerge';
import { listUnrowedRefs } from '../../../../services/identity/nameTriage';
import { checkPromoteAlias, promoteAlias } from '../../../../services/identity/promoteAlias';
import { refusalOf } from '../../../kit/failures';
import type { Recorder } from '../../../kit/selfCheck';
import { addFacts, changesSince, countEvidenceOf, profileCount, snapshotSeries } from '../../seriesRows';
import { addCharacter, addEvent, addStamp, aliasesOf, colOf, evCount, sameNames, stampCount } from './fixture';

const EWALDS = { keep: 'Ewald', absorb: 'Ewald Tunnard' };
/**
 * The names that Ewald must answer to after the absorb: the alias that each record had, and the
 * absorbed name itself.
 */
const EWALDS_ALIASES = ['Cup-carrier', 'Ewald Tunnard', 'Mr. Larkmoore'];

/**
 * Reads the three columns afresh each time and joins them, so one comparison shows which side won
 * each field.
 */
const ewald = (): string => ['age', 'role', 'occupation'].map((column) => colOf('Ewald', column)).join(' / ');

/**
 * The two records differ in each way that matters: age and role are filled on both sides,
 * occupation only on the absorbed one. With age preferred, the result is "nineteen" from the
 * absorbed side, the kept role, and "gentlemiller" filled in.
 */
function checkChosenFields({ ok }: Recorder): void {
  addCharacter('Ewald', '', 'the short name');
  addCharacter('Ewald Tunnard', 'gentlemiller', 'the long name');
  updateRows('character_profiles', { name: 'Ewald' }, { age: '38 years old', aliases: '["Mr. Larkmoore"]' });
  updateRows('character_profiles', { name: 'Ewald Tunnard' }, { age: 'nineteen', aliases: '["Cup-carrier"]' });
  // Both facts are about the same field but disagree on its value. One citation each makes two on
  // the kept fact after the absorb.
  addFacts([
    ['f-ewald-fear', 'character', 'Ewald', 'greatestFear', 'deep water', 'e-ewald-1'],
    ['f-tunnard-fear', 'character', 'Ewald Tunnard', 'greatestFear', 'the dark', 'e-tunnard-1'],
  ]);
  // Taken after the whole setup and right before the act, so that any difference after the
  // rollback comes from the absorb or its undo.
  const before = snapshotSeries();

  const { runId, preferred, folded } = absorbSubject('character', { ...EWALDS, prefer: ['age'] });
  ok(
    '19. an absorb takes the preferred field, keeps a contested one, fills an empty one and unites the aliases',
    ewald() === 'nineteen / the short name / gentlemiller' &&
      sameNames(aliasesOf('Ewald'), ...EWALDS_ALIASES) &&
      profileCount('Ewald Tunnard') === 0 &&
      preferred.join() === 'age',
    [ewald(), aliasesOf('Ewald'), profileCount('Ewald Tunnard'), preferred],
  );
  ok(
    '19b. the citation of a shared field moves to the kept fact',
    countEvidenceOf('f-ewald-fear') === 2 && folded.citationsReparented >= 1 && folded.citationsLost === 0,
    [countEvidenceOf('f-ewald-fear'), folded],
  );
  // The rollback is more than a check: checkPreviews absorbs the same pair again and needs both
  // records as they were.
  rollbackMerges(runId);
  ok('20. its undo restores every column, time stamps too', changesSince(before).length === 0, changesSince(before));
}

/**
 * The run passed in absorbed a name and also took it over, so it consists of two linked decisions.
 * Asking for only one of them must be refused and leave the record of Torvald standing.
 */
function checkRefusals({ ok }: Recorder, swapRunId: string): void {
  const half = refusalOf(() => rollbackMerges(swapRunId, 'Torvald'));
  ok(
    "20b. half of an absorb can't be undone alone",
    half.includes('two halves of ONE act') && half.includes('roll back the whole run') && profileCount('Torvald') === 1,
    half || 'nothing was thrown',
  );

  // Counted before the link is made, so the check can ask for exactly one more and prove that the
  // refused absorb did not remove it.
  const links = evCount('character');
  for (const name of ['Variant A', 'Variant B']) addCharacter(name);
  upsertVariantLink('character', 'Variant A', 'Variant B', 'human');
  const linked = refusalOf(() => absorbSubject('character', { keep: 'Variant A', absorb: 'Variant B' }));
  ok(
    '21. variants are not absorbed into each other',
    linked.includes('VARIANTS of one figure') && profileCount('Variant B') === 1 && evCount('character') === links + 1,
    [linked || 'nothing was thrown', profileCount('Variant B'), evCount('character')],
  );
}

function checkAliases({ ok }: Recorder): void {
  // Without an index row this becomes the text "undefined", so the check fails with a readable
  // detail instead of throwing.
  const body = String(rowOf('search_index', { entity_type: 'character_profile', entity_key: 'Torvald' })?.body);
  ok('22. a displaced name can still be searched for', body.includes('Rambler'), body.slice(0, 80));
  upsertCharacterProfile({ name: 'Round Trip', aliases: ['The Other Name', 'A Third'] });
  const aliases = JSON.stringify(getCharacterProfile('Round Trip')?.aliases);
  ok('22b. aliases are read back as the list that was written', aliases === '["The Other Name","A Third"]', aliases);
}

/**
 * The preview returns its refusal as text and the act throws it; both must give the same sentence,
 * so that what is announced is what happens.
 */
function checkPreviews({ ok }: Recorder): void {
  // Rambler gave up its record when it took the name Torvald, so keeping it would mean keeping a
  // side without a row.
  const swapped = { keep: 'Rambler', absorb: 'Torvald' };
  const refused = previewAbsorb('character', swapped);
  const thrown = refusalOf(() => absorbSubject('character', swapped));
  ok(
    '23. preview and act refuse swapped sides with one sentence',
    refused.refusal === thrown && thrown.includes('swap the sides') && !refused.contested.length && !refused.keepHasRow,
    [refused.refusal, thrown],
  );

  // The preview has to be taken before the act, since afterwards there is no second record left to
  // compare.
  const { contested, fillable, absorbHasRow, aliasesAfter } = previewAbsorb('character', EWALDS);
  const [chosen = [], filled = []] = [contested, fillable].map((fields) => fields.map(({ column }) => column));
  // This time role is preferred, so age stays "38 years old" and role becomes "the long name". The
  // absorb is not undone, which leaves Ewald as the only one of the two for the promotion check.
  absorbSubject('character', { ...EWALDS, prefer: ['role'] });
  ok(
    '24. the act does what the preview offered',
    sameNames(chosen, 'age', 'role') &&
      sameNames(filled, 'occupation') &&
      absorbHasRow &&
      sameNames(aliasesAfter.keepName, ...EWALDS_ALIASES) &&
      ewald() === '38 years old / the long name / gentlemiller' &&
      profileCount('Ewald Tunnard') === 0,
    [chosen, filled, ewald()],
  );
}

/**
 * Ghost Name has a stamp from the setup but no record. The list is compared with the census as
 * well, because the two count the same thing by separate calls.
 */
function checkBareNames({ ok }: Recorder): void {
  const bare = listUnrowedRefs('character');
  const { refsWithNoProfile } = censusCorpus('smoke', new Map());
  ok(
    '25. stamped names without a record are listed, as many as the census counts',
    bare.some(({ ref, stamps }) => ref === 'Ghost Name' && stamps > 0) &&
      bare.every(({ ref }) => profileCount(ref) === 0) &&
      bare.length === refsWithNoProfile,
    [bare, refsWithNoProfile],
  );
  // A name without a record can be absorbed too. Its stamp goes to Torvald, whose two become the
  // three that the promotion check expects.
  absorbSubject('character', { keep: 'Torvald', absorb: 'Ghost Name' });
  const left = listUnrowedRefs('character');
  ok(
    '26. an absorbed bare name leaves the list and becomes an alias',
    left.every(({ ref }) => ref !== 'Ghost Name') &&
      left.length === bare.length - 1 &&
      aliasesOf('Torvald').includes('Ghost Name'),
    [left, aliasesOf('Torvald')],
  );
}

function checkPromotion({ ok }: Recorder): void {
  // Sums up a name as its records, stamps and sorted aliases. Sorting keeps the comparison
  // independent of the order in which aliases are stored.
  const standing = (name: string) =>
    `${profileCount(name)} row, ${stampCount(name)} stamps, [${aliasesOf(name).sort()}]`;
  const both = () => `${standing('Torvald')} · ${standing('Rambler')}`;
  const { runId, survivingName } = promoteAlias('character', { name: 'Torvald', alias: 'Rambler' });
  ok(
    '27. a promoted alias takes the record and its stamps, and the old name becomes an alias',
    survivingName === 'Rambler' && both() === '0 row, 0 stamps, [] · 1 row, 3 stamps, [Ghost Name,Torvald]',
    [survivingName, both()],
  );
  // After the undo the two halves of the text have changed places, with the aliases as they were
  // before the promotion.
  rollbackMerges(runId);
  ok('27b. its undo turns that back', both() === '1 row, 3 stamps, [Ghost Name,Rambler] · 0 row, 0 stamps, []', both());

  // Each alias fails for its own reason: Halvorn is not among Torvald's aliases, and Ewald has a
  // record of its own. Neither attempt may alter a record, which the counts at the end of the
  // check confirm.
  const [unknown = '', taken = ''] = ['Halvorn', 'Ewald'].map((alias) =>
    refusalOf(() => promoteAlias('character', { name: 'Torvald', alias })),
  );
  ok(
    '28. an unknown alias and the name of another record are refused, each with the way through',
    unknown.includes(`is not one of "Torvald"'s other names`) &&
      unknown.includes('add it') &&
      taken.includes('already has its own character record') &&
      taken.includes('combine the two') &&
      profileCount('Torvald') === 1 &&
      profileCount('Ewald') === 1,
    [unknown, taken],
  );
  const { refusal } = checkPromoteAlias('character', { name: 'Torvald', alias: 'Halvorn' });
  ok('28b. the check says what the act throws', refusal === unknown, refusal);
}

export function checkAbsorbs(recorder: Recorder): void {
  addCharacter('Rambler', '', 'a wanderer');
  // Torvald is listed twice to get two stamps, each on its own event, and the position keeps the
  // ids apart. Ghost Name gets one stamp and is left without a record for checkBareNames.
  for (const [at, name] of ['Torvald', 'Torvald', 'Ghost Name'].entries()) {
    addEvent(`ev-road-${at}`, 'On the road', 2 + at);
    addStamp(`p-road-${at}`, `ev-road-${at}`, name);
  }
  // The kept record is Rambler's, but it ends up under the absorbed name. Its role shows that the
  // content came from Rambler, and the old name lives on as an alias.
  const flagship = absorbSubject('character', { keep: 'Rambler', absorb: 'Torvald', name: 'Torvald' });
  recorder.ok(
    '15. a record can take the name that it absorbs, and keeps its own as an alias',
    colOf('Torvald', 'role') === 'a wanderer' && aliasesOf('Torvald').join() === 'Rambler' && !profileCount('Rambler'),
    flagship,
  );
  checkChosenFields(recorder);
  checkRefusals(recorder, flagship.runId);
  checkAliases(recorder);
  checkPreviews(recorder);
  checkBareNames(recorder);
  checkPromotion(recorder);
}
