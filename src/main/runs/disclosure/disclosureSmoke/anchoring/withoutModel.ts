/*
 * Checks the disclosures that can be made with no model at all: names listed as knowing a secret,
 * and the author's own quotations found in the book. Both are repeated over existing rows, because
 * a re-run must leave the author's rows alone and must not double the derived ones. The table is
 * emptied between the groups so that counts of rows refer to one situation.
 */
import { countDisclosures, listDisclosuresForFact } from '../../../../db/queries/disclosure/factDisclosures';
import { upsertCharacterProfile } from '../../../../db/queries/records/characters/characterProfiles';
import { updateSecretProfile } from '../../../../db/queries/records/secretProfiles';
import { convertMembershipDisclosures } from '../../../../services/disclosure/membership';
import { anchorProseDisclosures } from '../../../../services/disclosure/proseAnchors';
import type { Expectations } from '../../../kit/expectations';
import { at, cite, disclose } from '../plant';
import { citationAt, emptyDisclosures, HINT_RUN, offsetOf, passWith, placesOf, REVEAL_RUN } from './fixture';

export function checkMembership({ equal }: Expectations): void {
  // Runs from Guest 39 down to Guest 10. The expected sample is Guest 10 up to Guest 34, so it is
  // sorted and stops at 25 names.
  const strangers = Array.from({ length: 30 }, (_, index) => `Guest ${39 - index}`);
  upsertCharacterProfile({ name: 'Nelly', aliases: ['Miss Underdown'] });
  // Covers an exact name, an alias with spaces round it, a name in the wrong case and a blank. The
  // blank is dropped, and "nelly" is converted but counts as unresolved, which with the 30 guests
  // makes 31.
  updateSecretProfile('Secret N', { knownBy: ['Nelly', ' Miss Underdown ', 'nelly', ' '] });
  updateSecretProfile('No fact', { knownBy: strangers });
  updateSecretProfile('No document', { knownBy: ['Nelly'] });
  // A citation given as 'context' doesn't supply the document: the secret is still counted as
  // having none.
  cite('uncited', 'doc-2', 0, 'context');
  disclose('human', 'fN', 'exposed', at('ch-A', 3), { knower: { kind: 'character', ref: 'Nelly' } });

  equal('M1. every listed name is converted or counted under its reason', convertMembershipDisclosures('tool'), {
    converted: 2,
    skippedNoFact: 30,
    skippedNoDocument: 1,
    skippedAuthoredStands: 1,
    knowersResolved: 2,
    knowersUnresolved: 31,
    secretsExamined: 5,
    unresolvedSample: strangers.slice(5).reverse(),
    unresolvedTruncated: true,
  });
  convertMembershipDisclosures('tool');
  const somewhere = { rung: 'document', ref: 'doc-2', offset: null };
  equal(
    'M2. after two conversions each knower has one row, in the document at no offset, and the author’s stands',
    listDisclosuresForFact('fN').map(({ knower, source, position }) => [knower.ref, source, position]),
    [
      ['Nelly', 'authored', at('ch-A', 3)],
      ['Miss Underdown', 'derived', somewhere],
      ['nelly', 'derived', somewhere],
    ],
  );
}

export async function checkQuotedRuns({ equal }: Expectations): Promise<void> {
  const free = await passWith();
  const hint = ['derived', 'chapter', 'ch-A', offsetOf(HINT_RUN)];
  equal(
    'A1. the author’s own quotations are placed without a model, on the fact that says the secret',
    [...placesOf('fN', 'exposed'), ...placesOf('fN', 'recognized'), free.rungTally.chapter],
    [hint, ['derived', 'chapter', 'ch-B', offsetOf(REVEAL_RUN)], 2],
  );
  // The reasons and the placed values add up: 2 placed and 4 skipped make 6. "Said twice" counts
  // as ambiguous although its second quotation stands once in the book.
  equal(
    'A2. each other value is counted under its reason',
    [free.valuesExamined, free.skippedNoFact, free.skippedNoDocument, free.skippedAmbiguous, free.skippedNoQuote],
    [6, 1, 1, 1, 1],
  );
  // Called directly and not through passWith, which would have emptied the table and removed the
  // first reading.
  await anchorProseDisclosures('tool', undefined, { reader: 'casual' });
  equal('A3. a second reading stands beside the first', placesOf('fN', 'exposed'), [hint, hint]);

  emptyDisclosures();
  // The author's offset differs from that of the quoted revelation, so an overwrite would be seen
  // in the position.
  disclose('human', 'fN', 'recognized', at('ch-B', citationAt));
  await anchorProseDisclosures('tool');
  const again = await anchorProseDisclosures('tool');
  equal(
    "A10. ★★ the author's row SURVIVES a re-run — source, rung AND offset all three, read back not counted",
    [placesOf('fN', 'recognized'), again.skippedAuthoredStands],
    [[['authored', 'chapter', 'ch-B', citationAt]], 1],
  );
  // The two rows are the author's recognition and the derived exposure, and the latter is the 1
  // that is anchored again.
  equal(
    'A11. a second run adds no row and moves no position',
    [countDisclosures(), placesOf('fN', 'exposed'), again.anchored],
    [2, [hint], 1],
  );
}
