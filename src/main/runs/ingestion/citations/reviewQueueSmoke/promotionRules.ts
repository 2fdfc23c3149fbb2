/*
 * Promotes facts for the character Vane and checks what reaches the review queue and what reaches
 * the fact. The first group queues claims that the book words differently, then marks one as
 * reviewed; the second relies on that settled claim and offers it again. The second group
 * therefore fails if it runs alone or first.
 */
import { isCitation } from '../../../../../shared/facts/evidence';
import { getRawDatabase } from '../../../../db/database';
import {
  isClaimSettled,
  makeClaimKey,
  markCitationReviewsReviewed,
} from '../../../../db/queries/facts/citationReviewQueue';
import { pairs, type Recorder } from '../../../kit/selfCheck';
import { revealed } from '../../kit';
import {
  CLAIM_ELIDED_ABSENT,
  CLAIM_PLACEABLE,
  CLAIM_WORDS_DIFFER,
  type Fixture,
  factOf,
  inferredFrom,
  listQueue,
  promoteCharacter,
  queuedRow,
} from './fixture';

const queuedFields = async (): Promise<string[]> => (await listQueue()).map(({ field }) => field);

/**
 * A missing fact counts as not uncited: `undefined === 0` is false, so 3b and 3g also prove that
 * the fact exists.
 */
const isUncited = (fact: ReturnType<typeof factOf>): boolean =>
  fact?.evidence.length === 0 && fact.context.length === 1;

async function checkQueueing({ ok }: Recorder, fixture: Fixture): Promise<void> {
  const { errors, factsSkipped } = await promoteCharacter(fixture, 'Vane', [
    revealed('greatestFear', CLAIM_WORDS_DIFFER),
    inferredFrom('coreMotivation', CLAIM_WORDS_DIFFER),
    revealed('occupation', CLAIM_PLACEABLE),
  ]);
  // The names in the list and in the destructuring must keep the same order.
  const [fear, motivation, occupation] = ['greatestFear', 'coreMotivation', 'occupation'].map((field) =>
    factOf('Vane', field),
  );
  const fields = await queuedFields();
  ok(
    '3a. AC-3 ★ no field is declined as uncitable',
    errors.length === 0 && factsSkipped.length === 0,
    pairs({ errors, factsSkipped }),
  );
  ok(
    '3b. AC-3 ★★ a revealed field keeps its fact, without a citation',
    fear?.origin === 'revealed' && isUncited(fear),
    fear,
  );
  ok('3c. AC-3 ★★ its claim is queued', fields.includes('greatestFear'), fields);

  // `id` and `evidenceId` are kept for 3i, which looks the row up again after its evidence is
  // gone.
  const { id, claim, documentId, charStart, charEnd, factId, evidenceId } = await queuedRow({ field: 'greatestFear' });
  ok(
    '3d. AC-3 and the row holds the claim as typed, with the passage that was read',
    claim === CLAIM_WORDS_DIFFER &&
      documentId === fixture.documentId &&
      charStart === fixture.span.charStart &&
      charEnd === fixture.span.charEnd,
    pairs({ claim, documentId, charStart, charEnd }),
  );
  ok(
    '3e. AC-3 the row names its fact and its evidence',
    factId === fear?.id && !!evidenceId,
    pairs({ factId, evidenceId }),
  );
  ok(
    '3f. CONTROL ★ an inferred field is written and queued as well',
    motivation?.origin === 'inferred' && fields.includes('coreMotivation'),
    pairs({ origin: motivation?.origin, fields }),
  );
  ok('3g. AC-3 ★ it has no citation either', isUncited(motivation), motivation);
  // The test for a filled queue matters here: with an empty one, the absence of `occupation` would
  // prove nothing.
  ok(
    '3h. CONTROL ★★ a true quote is cited and queues nothing',
    occupation?.evidence.length === 1 &&
      occupation.evidence.every(({ locator }) => isCitation(locator)) &&
      fields.length > 0 &&
      !fields.includes('occupation'),
    pairs({ evidence: occupation?.evidence, fields }),
  );

  // The verdict comes first and the evidence is deleted after it, by raw SQL. The row is then read
  // again by its id, so 3i fails if the deletion takes the row along or resets its state.
  markCitationReviewsReviewed([id]);
  getRawDatabase().prepare('DELETE FROM bible_fact_evidence WHERE id = ?').run(evidenceId);
  const state = (await listQueue()).find((row) => row.id === id)?.state;
  ok(
    '3i. AC-3 ★★ a verdict outlives the evidence that it was about',
    !!evidenceId && state === 'reviewed',
    pairs({ evidenceId, state }),
  );
}

async function checkSettledClaims({ ok }: Recorder, fixture: Fixture): Promise<void> {
  const keyOf = (claim: string) => makeClaimKey(fixture.documentId, 'character', 'Vane', 'greatestFear', claim);
  const key = keyOf(CLAIM_WORDS_DIFFER);
  ok('4a. a claim is known by its words, whatever blanks surround them', key === keyOf(`  ${CLAIM_WORDS_DIFFER}  `));
  // 3i has already marked this row as reviewed, so the count of moved rows must be 0 while the key
  // still reads as settled.
  const moved = markCitationReviewsReviewed([(await queuedRow({ field: 'greatestFear' })).id]);
  const settled = isClaimSettled(key);
  ok('4b. a settled claim is not settled a second time', moved === 0 && settled, pairs({ moved, settled }));

  // One promotion carries the settled claim and a new one. The new one proves that this reading
  // does reach the queue, so that the single `greatestFear` row isn't due to a promotion that did
  // nothing. Its `fatalFlaw` row is used again by the reviewing group.
  await promoteCharacter(fixture, 'Vane', [
    revealed('greatestFear', CLAIM_WORDS_DIFFER),
    revealed('fatalFlaw', CLAIM_ELIDED_ABSENT),
  ]);
  const fields = await queuedFields();
  const stillSettled = isClaimSettled(key);
  ok(
    '4c. AC-4 ★★ another reading does not offer it again',
    stillSettled && fields.filter((field) => field === 'greatestFear').length === 1,
    pairs({ stillSettled, fields }),
  );
  ok('4d. CONTROL ★ a different claim about the same character is queued', fields.includes('fatalFlaw'), fields);
}

export async function checkPromotionRules(recorder: Recorder, fixture: Fixture): Promise<void> {
  await checkQueueing(recorder, fixture);
  await checkSettledClaims(recorder, fixture);
}
