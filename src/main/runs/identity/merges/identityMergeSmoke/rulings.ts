/*
 * Checks what absorbs, deletes, rejections and undos leave behind, by writing rows, calling the
 * identity services and reading the tables back. Each part works against one shared database, with
 * state seen through small closures that query again on every call, so the same closure can be
 * compared before and after a step. Steps that ought to be refused go through refusalOf, whose
 * text is then searched for the offending verdict and name. Conditions and details go to the
 * Recorder, and nothing is returned.
 */
import { queueKey } from '../../../../../shared/identity/nameGroups';
import { listLedgerEntries } from '../../../../db/queries/identity/ledger';
import { deleteRows, updateRows } from '../../../../db/queries/identity/tableRows';
import { absorbSubject } from '../../../../services/identity/absorb';
import { rollbackMerges } from '../../../../services/identity/identityMerge';
import { assembleIdentityQueue, recordRejection } from '../../../../services/identity/identityQueue';
import { listUnrowedRefs } from '../../../../services/identity/nameTriage';
import { refusalOf } from '../../../kit/failures';
import type { Recorder } from '../../../kit/selfCheck';
import { addLedgerRow, profileCount } from '../../seriesRows';
import { addCharacter, addEvent, addStamp, aliasesOf, colOf } from './fixture';

const [PARENT, FALSE_ROW, VANISHED] = ['Disown Parent', 'False Row (Parent)', 'Vanish Row'];

/**
 * Gives undefined when VANISHED is not in the list of names without a record, and its stamp count
 * when it is. The two answers tell "has a profile" from "only stamps remain".
 */
const listedStamps = () => listUnrowedRefs('character').find(({ ref }) => ref === VANISHED)?.stamps;

function checkAbsorbedName({ ok }: Recorder): void {
  addCharacter(PARENT, 'the true person', 'protagonist');
  addCharacter(FALSE_ROW, '', 'conflation');
  updateRows('character_profiles', { name: FALSE_ROW }, { build: 'slight' });
  // Folds aliases, one column and a row count into one string, so a single comparison covers all
  // three. After the absorb it reads "[False Row (Parent)] build slight, 0 row", and after the
  // undo "[] build , 1 row".
  const standing = () => `[${aliasesOf(PARENT)}] build ${colOf(PARENT, 'build')}, ${profileCount(FALSE_ROW)} row`;
  // The request gives both the final name and a preferred field, and the absorbed name must still
  // end up as an alias.
  const request = { keep: PARENT, absorb: FALSE_ROW, name: PARENT, prefer: ['build'] };
  const { runId, aliases, preferred } = absorbSubject('character', request);
  ok(
    '38. no option of an absorb keeps the absorbed name from becoming an alias',
    standing() === `[${FALSE_ROW}] build slight, 0 row` && aliases.includes(FALSE_ROW) && preferred.includes('build'),
    [standing(), aliases, preferred],
  );
  const { mergesUndone } = rollbackMerges(runId);
  ok(
    '39. the alias leaves with the whole absorb, and the field that was taken too',
    mergesUndone > 0 && standing() === '[] build , 1 row',
    [mergesUndone, standing()],
  );
}

function checkDeleteAndRejection({ ok }: Recorder): void {
  addCharacter(VANISHED, 'a whole description', 'bystander');
  addEvent('e-36-01', 'the false row', 904);
  addStamp('p-36-01', 'e-36-01', VANISHED);
  const standing = () => `${listedStamps()} ${colOf(VANISHED, 'occupation')}`;
  // Has to be read before the delete. It starts with "undefined" because a name with a profile is
  // not listed, and once the row is gone the one stamp turns that into "1 " with an empty
  // occupation.
  const before = standing();
  deleteRows('character_profiles', { name: VANISHED });
  ok(
    '40. a plain delete loses the fields, keeps the name and rules on nothing',
    before === 'undefined a whole description' && standing() === '1 ' && !listLedgerEntries(null, VANISHED).length,
    [before, standing()],
  );

  addCharacter('Quill Marsh', 'a scribe');
  addCharacter('quill marsh', '', 'the same name, cased differently');
  const pair = ['Quill Marsh', 'quill marsh'];
  // Looks the pair up by its queue key, so other pending pairs cannot affect the answer.
  const isQueued = () => assembleIdentityQueue().pending.some(({ key }) => key === queueKey('character', pair));
  const wasQueued = isQueued();
  recordRejection('run-36-01-r4', 'character', 'case-variant', pair, 'r4');
  // Rejects the vanished name as well, so that check 41 can show its single stamp is still listed
  // afterwards.
  recordRejection('run-36-01-r4b', 'character', 'case-variant', [VANISHED], 'r4b');
  ok(
    '41. a rejection silences the queue, but not the list of names without a record',
    wasQueued && !isQueued() && listedStamps() === 1,
    [wasQueued, isQueued(), listedStamps()],
  );
}

function checkUnknownVerdicts({ ok }: Recorder): void {
  const profileRow = { name: 'Never Existed', occupation: 'conjured by an undo' };
  // The payload carries a full profile row, which an undo that took this entry for a merge could
  // insert. A profile count of 0 shows that it did not.
  addLedgerRow('run-36-01-r5', profileRow.name, PARENT, 'not-a-verdict', { profileRow });
  const refusal = refusalOf(() => rollbackMerges('run-36-01-r5'));
  ok(
    '42. an unknown verdict is refused, not replayed as a merge',
    refusal.includes('not-a-verdict') && refusal.includes(profileRow.name) && profileCount(profileRow.name) === 0,
    [refusal, profileCount(profileRow.name)],
  );

  // Puts one valid entry and one unknown verdict in the same run. Both must still be in the ledger
  // after the refusal, hence the expected 2.
  recordRejection('run-36-02-t1', 'character', 'case-variant', ['Quill Marsh'], 't1-good');
  addLedgerRow('run-36-02-t1', 'Aaa Bad Verdict', 'Aaa Bad Verdict', 'also-not-a-verdict');
  const hasThrown = refusalOf(() => rollbackMerges('run-36-02-t1')) !== '';
  const left = listLedgerEntries('run-36-02-t1').length;
  ok('43. a refused undo undoes nothing of its run', hasThrown && left === 2, [hasThrown, left]);
}

/**
 * Opens no series itself, so the caller must have one open. The parts run in the order of their
 * check numbers, 38 to 43.
 */
export function checkRulings(recorder: Recorder): void {
  checkAbsorbedName(recorder);
  checkDeleteAndRejection(recorder);
  checkUnknownVerdicts(recorder);
}
