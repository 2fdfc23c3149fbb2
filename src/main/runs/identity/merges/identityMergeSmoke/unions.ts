/*
 * Exercises merges at two boundaries: pairs joined by a persona link, and losing records whose
 * fields may or may not pass to the keeper. The persona part goes through absorbSubject and reads
 * the refusal text, while the canon part builds a group by hand and sends it through applyMerges.
 * The canon cases share one helper that differs only in the name prefix and the loser's columns,
 * so a different outcome comes from those columns. Results are read from the keeper's profile row
 * and, for declined values, from the ledger payload.
 */
import type { MergePayload, TableRow } from '../../../../../shared/types/identity/identityLedger';
import { listLedgerEntries } from '../../../../db/queries/identity/ledger';
import { getProfileRow, insertProfileRow } from '../../../../db/queries/identity/profileRows';
import { countVariantLinks } from '../../../../db/queries/records/variants/entityVariants';
import { absorbSubject } from '../../../../services/identity/absorb';
import { applyMerges } from '../../../../services/identity/identityMerge';
import { planGroup } from '../../../../services/identity/identityPlan';
import { linkPersonaPair } from '../../../../services/records/characters/characterVariants';
import { refusalOf } from '../../../kit/failures';
import type { Recorder } from '../../../kit/selfCheck';

/** What a merge refuses to unite, and what it takes from the losing record. */

export function checkPersonaLinks({ ok }: Recorder): void {
  const [keep, absorb] = ['Nimble Pask', 'Ulrich Rusk'];
  insertProfileRow('character', { name: keep, role: 'the thief by night' });
  insertProfileRow('character', { name: absorb, role: 'the clerk by day' });
  // Counts taken before the link is made. The later checks compare against them, so links that are
  // already in the series do not matter.
  const [personas, variants] = [countVariantLinks('persona'), countVariantLinks('character')];
  const isStillLinked = () => countVariantLinks('persona') === personas + 1;
  linkPersonaPair(keep, absorb, 'human');
  // The refusal text is empty when nothing was thrown, so the includes tests below fail if the
  // absorb goes through.
  const refusal = refusalOf(() => absorbSubject('character', { keep, absorb }));
  ok(
    '58. an absorb across a persona link is refused, and names the way through',
    refusal.includes('PERSONAS of one person') &&
      refusal.includes('Personas tab') &&
      getProfileRow('character', absorb) !== null &&
      isStillLinked(),
    refusal || 'nothing was thrown',
  );
  ok(
    '59. persona links and variant links are counted apart',
    countVariantLinks('character') === variants && isStillLinked(),
    {
      variants: countVariantLinks('character'),
      personas: countVariantLinks('persona'),
    },
  );

  // Uses the very names of the linked characters for two locations. The absorb must go through
  // here, and the persona count must stay one above its starting value.
  for (const name of [keep, absorb]) insertProfileRow('location', { name });
  const ofPlaces = refusalOf(() => absorbSubject('location', { keep, absorb }));
  ok(
    '60. a persona link binds characters only, and outlives a merge of places with their names',
    ofPlaces === '' && isStillLinked(),
    ofPlaces || 'the absorb went through',
  );
}

/** Merges "… Loser" into "… Keeper" as the tool does, and answers the keeper's row. */
function unionRun(pair: string, loser: TableRow): TableRow | null {
  // The prefix keeps the cases apart: "Stamp" gives "Stamp Keeper" and "Stamp Loser". Each call
  // needs a prefix of its own.
  const [canonicalRef, losing] = [`${pair} Keeper`, `${pair} Loser`];
  // The keeper is given a role but no occupation, which leaves an empty field for the loser's
  // occupation to fill.
  insertProfileRow('character', { name: canonicalRef, role: 'the survivor' });
  insertProfileRow('character', { name: losing, ...loser });
  const group = planGroup({
    subjectKind: 'character',
    identityClass: 'parenthetical-suffix',
    canonicalRef,
    losingRefs: [losing],
    rule: 'authored:37-06-union-probe',
  });
  // The run id contains the losing name, so each case is entered under its own run.
  applyMerges({ runId: `smoke-37-06-${losing}`, groups: [group] });
  return getProfileRow('character', canonicalRef);
}

export function checkCanonAwareUnion({ ok }: Recorder): void {
  // The stamp says who ruled on the loser's canon standing and when. It must not pass to the
  // keeper, which would then seem to have been ruled on, so both columns are expected to stay
  // null.
  const stamp = { canon_set_at: '2020-01-01T00:00:00.000Z', canon_set_by: 'someone-else' };
  const stamped = unionRun('Stamp', { occupation: 'a real occupation', ...stamp });
  ok(
    "61. a merge takes the loser's description, and never its canon stamp",
    stamped?.occupation === 'a real occupation' && stamped.canon_set_at === null && stamped.canon_set_by === null,
    stamped,
  );

  const keeper = unionRun('Canon', { occupation: 'a disavowed occupation', in_canon: 0 });
  // Searches by the losing name with no run id, since the loser's profile row is gone after the
  // merge and its values are kept in the ledger entry.
  const [entry] = listLedgerEntries(null, 'Canon Loser');
  // The fallbacks turn a missing entry into an empty payload, so check 62 is recorded as failed
  // instead of the run stopping on a parse error.
  const { declinedColumns = [], profileRow }: Partial<MergePayload> = JSON.parse(entry?.payloadJson ?? '{}');
  ok(
    '62. a loser out of canon is merged, and its values are declined and kept in the ledger',
    keeper?.occupation === '' &&
      declinedColumns.some(({ column, reason }) => column === 'occupation' && reason === 'loser-out-of-canon') &&
      profileRow?.occupation === 'a disavowed occupation' &&
      !getProfileRow('character', 'Canon Loser'),
    { occupation: keeper?.occupation, declinedColumns, banked: profileRow?.occupation },
  );

  // The counterpart of the case before it: without in_canon 0 the occupation is taken. This shows
  // that the decline came from the canon flag and not from a merge that never fills the field.
  const control = unionRun('Control', { occupation: 'a vouched occupation' })?.occupation;
  ok('63. the same loser in canon fills the empty field', control === 'a vouched occupation', control);
}
