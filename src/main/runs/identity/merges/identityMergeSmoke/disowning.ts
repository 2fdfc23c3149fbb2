/*
 * Compares what a disown reports with the rows it leaves behind, and holds the preview to the same
 * answers as the act. Each part inserts the names it rules on, disowns them and reads the tables
 * and the ledger again. Where a ruling is taken back, the run id returned by the disown is what
 * the rollback goes by. The tables are shared between the parts, so counts are taken for one name
 * or against an earlier reading.
 */
import { isDeepStrictEqual } from 'node:util';
import type { DisownRequest } from '../../../../../shared/types/identity/identityActs';
import type { DisownPayload } from '../../../../../shared/types/identity/identityLedger';
import { listLedgerEntries } from '../../../../db/queries/identity/ledger';
import { countStamps, factsOn, getProfileRow, setProfileColumn } from '../../../../db/queries/identity/profileRows';
import { countRowsOf, deleteRows, insertRow, rowsOf } from '../../../../db/queries/identity/tableRows';
import { checkDisown, disownSubject, previewDisown } from '../../../../services/identity/disown';
import { rollbackMerges } from '../../../../services/identity/identityMerge';
import { listSuspectRows, listUnrowedRefs } from '../../../../services/identity/nameTriage';
import { refusalOf } from '../../../kit/failures';
import type { Recorder } from '../../../kit/selfCheck';
import { addFact, addStamp, count } from '../../namedRows';
import { colOf } from './fixture';

/** Ruling that a name is not a person: what it keeps, what it leaves alone, and how it is taken back. */

const disown = (request: DisownRequest) => disownSubject('character', request);
const preview = (request: DisownRequest) => previewDisown('character', request);
const hasRecord = (name: string): boolean => getProfileRow('character', name) !== null;

const addCharacter = (name: string, occupation: string, role = '', others = {}): void =>
  insertRow('character_profiles', { name, occupation, role, ...others });

/**
 * Finds the first disown entry for the name and parses its payload. Without such an entry the
 * result is undefined, which the undo checks use as proof that the ruling has gone.
 */
function rulingOn(name: string) {
  const ruling = listLedgerEntries(null, name).find(({ verdict }) => verdict === 'disown');
  return ruling && { ...ruling, payload: JSON.parse(ruling.payloadJson) as DisownPayload };
}

/** What the preview and the act refuse a request with. */
const refusalsOf = (request: DisownRequest) => ({
  previewed: preview(request).refusal ?? '',
  thrown: refusalOf(() => disown(request)),
});
/**
 * A preview that refuses nothing yields an empty text, so equality alone isn't enough: two empty
 * texts would agree without any refusal.
 */
const areOneSentence = ({ previewed, thrown }: ReturnType<typeof refusalsOf>) => thrown !== '' && previewed === thrown;

const PARENT = 'Salvage Parent';

function checkSalvage({ ok }: Recorder): void {
  const [conflated, worthKeeping] = ['Conflated Row (Salvage Parent)', 'a good occupation worth keeping'];
  const reason = 'the ingest merged two characters into one row';
  // The parent starts with a filled occupation and one alias. The salvage must therefore replace a
  // value rather than fill a gap, and an alias added by mistake would show in the list.
  addCharacter(PARENT, 'the real person', 'protagonist', { build: 'wiry', aliases: '["Nickname"]' });
  addCharacter(conflated, worthKeeping, 'two people');
  const outcome = disown({ disown: conflated, keep: PARENT, take: ['occupation'], reason });
  const ruling = rulingOn(conflated);
  ok(
    '44. a disown salvages the taken field, deletes the false row, records the reason and adds no alias',
    colOf(PARENT, 'occupation') === worthKeeping &&
      colOf(PARENT, 'aliases') === '["Nickname"]' &&
      !hasRecord(conflated) &&
      ruling?.decidedBy === 'human' &&
      ruling.canonicalRef === PARENT &&
      ruling.payload.reason === reason &&
      outcome.salvaged.join() === 'occupation' &&
      outcome.keep === PARENT,
    { outcome, ruling, parent: getProfileRow('character', PARENT) },
  );

  const rich = { disown: 'Rich Unstamped (Robin)', reason: 'a bird, and no person' };
  // Occupation, role, build and speech_patterns are filled, which gives the four discarded fields
  // expected below.
  addCharacter(rich.disown, 'a whole occupation', 'a whole role', { build: 'short', speech_patterns: 'clipped' });
  // The array is evaluated from left to right, so the preview sees the row before the disown
  // deletes it. Swapping the two calls would leave the preview nothing to count.
  const [{ refusal, fieldsDiscarded }, { stampsLeft, salvaged, keep }] = [preview(rich), disown(rich)];
  // With no keeper, the ledger entry names the disowned name itself as its canonical reference,
  // while the outcome reports keep as null.
  ok(
    '45. a disown may keep nothing, and its preview counts every field that goes',
    isDeepStrictEqual([refusal, fieldsDiscarded, stampsLeft, salvaged, keep], [null, 4, 0, [], null]) &&
      rulingOn(rich.disown)?.canonicalRef === rich.disown &&
      !hasRecord(rich.disown),
    { refusal, fieldsDiscarded, stampsLeft, salvaged, keep, canonicalRef: rulingOn(rich.disown)?.canonicalRef },
  );

  // Undoes the first run although another disown has followed it. The false row must return with
  // both fields, and the parent must get back the occupation that the salvage overwrote.
  const { profilesRestored } = rollbackMerges(outcome.runId);
  const values = [colOf(conflated, 'role'), colOf(conflated, 'occupation'), colOf(PARENT, 'occupation')];
  ok(
    '46. the undo brings the whole row back and reverts the salvaged field',
    profilesRestored === 1 &&
      isDeepStrictEqual(values, ['two people', worthKeeping, 'the real person']) &&
      !rulingOn(conflated),
    { profilesRestored, values, ruling: rulingOn(conflated) },
  );

  // In turn: an unknown name, a blank reason, a field taken with no one to keep it, a name kept in
  // favour of itself, and an unknown keeper. The act is really attempted each time, so the
  // parent's surviving record shows that none went through.
  const refusals = [
    { disown: 'No Such Row At All', reason: 'x' },
    { disown: PARENT, reason: '   ' },
    { disown: PARENT, take: ['build'], reason: 'x' },
    { disown: PARENT, keep: PARENT, reason: 'x' },
    { disown: PARENT, keep: 'Also No Such Row', reason: 'x' },
  ].map(refusalsOf);
  // The set has five members only if no two requests share a sentence, so a general message for
  // several causes would fail.
  ok(
    '47. preview and act refuse five requests, each in one sentence of its own',
    refusals.every(areOneSentence) && new Set(refusals.map(({ thrown }) => thrown)).size === 5 && hasRecord(PARENT),
    refusals.map((pair) => (areOneSentence(pair) ? 'eq' : pair)),
  );
}

function checkLeftovers({ ok }: Recorder): void {
  const ghost = 'Fact Bearer (Ghost)';
  addCharacter(ghost, 'has facts');
  addStamp('p-36-02-fb', 'character', ghost, 'e-36-01');
  addFact('bf-36-02-1', 'character', ghost, 'occupation', 'has facts', 'authored');
  // Counted before the act and compared with itself afterwards, so links from elsewhere don't
  // matter.
  const links = countRowsOf('entity_variants');
  const { stampsLeft, factsOrphaned } = disown({ disown: ghost, reason: 'not a person; an extractor artefact' });
  // The first two numbers are what the disown reported and the last two are read from the tables.
  // All must be 1: the stamp and the fact outlive the row, and the report agrees with what
  // remains.
  const counts = [stampsLeft, factsOrphaned, countStamps('character', ghost), factsOn('character', ghost)];
  ok(
    '48. a disown adds no alias and no link, deletes no fact and folds no stamp',
    !hasRecord(ghost) &&
      rulingOn(ghost) !== undefined &&
      counts.every((rows) => rows === 1) &&
      countRowsOf('entity_variants') === links &&
      count('character_profiles WHERE instr(aliases, ?)', ghost) === 0,
    { counts, links, linksNow: countRowsOf('entity_variants') },
  );
}

const isOffered = (name: string): boolean => listUnrowedRefs('character').some(({ ref }) => ref === name);

function checkWorklists({ ok }: Recorder): void {
  const ghost = 'Round Trip (Ghost)';
  // Gives two answers as one text: whether the name is listed as a suspect row, then whether it is
  // offered as a name without a row. A reading of 'true,false' means the first list alone.
  const listed = () => [listSuspectRows('character').some(({ ref }) => ref === ghost), isOffered(ghost)].join();
  addCharacter(ghost, 'a row that will be ruled false');
  addStamp('p-36-02-rt', 'character', ghost, 'e-36-01');
  const before = listed();
  const { runId } = disown({ disown: ghost, reason: 'an extractor artefact, not a person' });
  // Keeps a copy of the ledger rows before they are deleted, because the rollback further down
  // needs the run to be in the ledger again.
  const [ruled, ruling] = [listed(), rowsOf('identity_merges', { run_id: runId })];
  // Takes away the ruling alone, without restoring the profile. The stamp still cites the name, so
  // it now turns up among the names without a row; until here the ruling had kept it off.
  deleteRows('identity_merges', { run_id: runId });
  const lifted = listed();
  // The rows go back with this payload in place of their own, so the undo is tried on a profile
  // row that has just a name and an empty role.
  const payload_json = JSON.stringify({ profileRow: { name: ghost, role: '' }, filledColumns: [] });
  for (const row of ruling) insertRow('identity_merges', { ...row, payload_json });
  rollbackMerges(runId);
  const readings = [before, ruled, lifted, listed()];
  ok(
    '49. it is the ruling that takes a name off the worklists, and not the delete',
    isDeepStrictEqual(readings, ['true,false', 'false,false', 'false,true', 'true,false']) && hasRecord(ghost),
    readings,
  );
}

function checkOffers({ ok }: Recorder): void {
  const request = { disown: 'Menu Row (Ghost)', keep: 'Menu Parent', reason: 'the extractor ran two people together' };
  addCharacter(request.keep, '', 'the surviving role');
  addCharacter(request.disown, 'a salvageable occupation', 'a discardable role', { build: 'lanky' });
  // Deep equality makes the order count too. Role is offered although the keeper has one of its
  // own, so a filled field on the keeping side doesn't withdraw the offer.
  const offers = [
    { column: 'build', keepValue: '', disownValue: 'lanky' },
    { column: 'occupation', keepValue: '', disownValue: 'a salvageable occupation' },
    { column: 'role', keepValue: 'the surviving role', disownValue: 'a discardable role' },
  ];
  // Three fields can be lost. Taking nothing discards 3, taking occupation leaves 2, and taking
  // build as well leaves 1, while the list of offers must stay the same.
  const previews = [[], ['occupation'], ['occupation', 'build']].map((take) => preview({ ...request, take }));
  ok(
    '50. the offered fields stay whole while the discarded ones fall by what is taken',
    previews.every(({ offerable }) => isDeepStrictEqual(offerable, offers)) &&
      previews.map(({ fieldsDiscarded }) => fieldsDiscarded).join() === '3,2,1',
    previews,
  );

  // An empty list is stored as the text '[]', which isn't an empty string. It must still count as
  // nothing to offer and nothing to lose.
  setProfileColumn('character', request.disown, 'speech_patterns', '[]');
  const { offerable, fieldsDiscarded } = preview({ ...request, take: [] });
  const held = ['name', 'created_at', 'updated_at', 'speech_patterns'].map((column) => colOf(request.disown, column));
  // The first condition makes sure that all four columns do hold text; without it, their absence
  // from the offers would prove nothing.
  ok(
    '51. the name, the time stamps and an empty list are never offered',
    held.every((value) => value !== '') && isDeepStrictEqual(offerable, offers) && fieldsDiscarded === 3,
    { held, offerable },
  );

  const unexplained = refusalsOf({ disown: request.disown, reason: '   ' });
  ok(
    '52. the preview refuses a blank reason as the act does',
    areOneSentence(unexplained) && hasRecord(request.disown),
    unexplained,
  );
}

function checkBareNames({ ok }: Recorder): void {
  const [bare, bareTwo] = ['Bare Name (as narrator)', 'Bare Two (as narrator)'];
  // The stamp below needs an event to cite. No profile is inserted, so the stamp is the one trace
  // of this name.
  insertRow('story_events', { id: 'e-36-04', title: 'the bare name', seq_index: 907 });
  addStamp('p-36-04-a', 'character', bare, 'e-36-04');
  const offered = [isOffered(bare)];
  const { runId, stampsLeft, salvaged } = disown({ disown: bare, reason: 'the extractor’s own aside, not a person' });
  offered.push(isOffered(bare));
  // Removes the ruling, so the name is offered again. There was no profile to bank, so the count
  // of restored profiles must be 0 and no record may appear.
  const { profilesRestored } = rollbackMerges(runId);
  offered.push(isOffered(bare));
  ok(
    '53. a stamped name without a row is ruled on, and the undo invents no record',
    offered.join() === 'true,false,true' &&
      stampsLeft === 1 &&
      salvaged.length === 0 &&
      profilesRestored === 0 &&
      !hasRecord(bare),
    { offered, stampsLeft, salvaged, profilesRestored },
  );

  const unknown = refusalsOf({ disown: 'Never Heard Of', reason: 'not a person' });
  ok(
    '54. a name with neither a row nor a stamp is refused',
    areOneSentence(unknown) && unknown.thrown.includes('neither describes this name nor cites it'),
    unknown,
  );

  // This stamp serves the rest of the function: the salvage below is refused, so the name is still
  // unruled when it is previewed and then disowned.
  addStamp('p-36-04-b', 'character', bareTwo, 'e-36-04');
  const salvage = { disown: bareTwo, keep: 'Disown Parent', take: ['occupation'] };
  const thrown = refusalOf(() => disown({ ...salvage, reason: 'salvage from a row that does not exist' }));
  // The request now has two faults, a blank reason and a salvage from no row. Which sentence comes
  // back shows the order of the tests inside checkDisown.
  const { refusal } = checkDisown('character', { ...salvage, reason: '  ' });
  // The keeper's occupation must be what it was before the refused request. A keeper without a
  // record would read as empty text, so this also fails if 'Disown Parent' isn't there.
  ok(
    '55. nothing is salvaged from a name without a row, and a missing reason is reported first',
    thrown.includes('no profile row, so there are no fields to keep') &&
      refusal?.includes('say why') === true &&
      colOf(salvage.keep, 'occupation') === 'the true person',
    { thrown, refusal, occupation: colOf(salvage.keep, 'occupation') },
  );

  const aside = { disown: bareTwo, reason: 'the extractor’s own aside' };
  const shown = preview(aside);
  ok(
    '56. the preview of such a name offers nothing and counts its stamp',
    isDeepStrictEqual(
      [shown.refusal, shown.offerable, shown.wouldSalvage, shown.fieldsDiscarded, shown.stampsLeft],
      [null, [], [], 0, 1],
    ),
    shown,
  );

  const rowed = 'Rowed Ruling (Ghost)';
  addCharacter(rowed, 'a banked occupation', 'a banked role');
  // Carries out the request that was just previewed. The second disown has a row behind it, so the
  // two payloads can be compared.
  disown(aside);
  disown({ disown: rowed, reason: 'two characters run together' });
  const [withoutRow, withRow] = [rulingOn(bareTwo)?.payload, rulingOn(rowed)?.payload];
  // Tests for the key itself and not for an empty value. The check for undefined has to come
  // first, since the in operator throws on undefined.
  ok(
    '57. a ruling keeps a row only when there was one',
    withoutRow !== undefined && !('profileRow' in withoutRow) && withRow?.profileRow?.role === 'a banked role',
    { withoutRow, withRow },
  );
}

export function checkDisowning(recorder: Recorder): void {
  checkSalvage(recorder);
  checkLeftovers(recorder);
  checkWorklists(recorder);
  checkOffers(recorder);
  checkBareNames(recorder);
}
