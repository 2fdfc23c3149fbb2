/*
 * Takes three refused claims through measureRefused: one that can be placed, one that a person has
 * settled, and one that the book doesn't contain. A dry run comes first, then a run that writes,
 * then a second one that finds nothing more to place. Digests of the database and the folder of
 * backups show what was written and when. The expected totals include the pending rows left by the
 * earlier groups.
 */
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { CodePointSpan } from '../../../../../shared/types/facts/citation';
import { getRawDatabase, readSeriesFile } from '../../../../db/database';
import { upsertFact } from '../../../../db/queries/facts/bibleFacts';
import {
  enqueueCitationReview,
  getCitationReview,
  markCitationReviewsReviewed,
} from '../../../../db/queries/facts/citationReviewQueue';
import { slicesBack } from '../../../ingestion/kit/citations';
import type { Expectations } from '../../../kit/expectations';
import { digestAll } from '../../../kit/realSeries';
import { measureRefused } from '../evidenceSweepReport/sweepSeries';
import { quotesOf, rowsForFact, seedDocument } from './fixture';

const DOC84 = 'doc-84-01';
/**
 * Each speech is broken by words outside the quotation marks, so a claim that joins its halves
 * matches no unbroken stretch.
 */
const DIALOGUE =
  '“Make way there, friends,” he shouted, “for Mr. Alder of Penrith.” The crowd drew back. “Good evening, Martha,” said he, “I have come a long way to see you.” The clock struck nine.';

/** The first two leave out a speech tag; the third is not what the book says. */
const CLAIM_A = 'Make way there, friends, for Mr. Alder of Penrith.';
const CLAIM_B = 'Good evening, Martha, I have come a long way to see you.';
const CLAIM_C = 'The clock struck ten.';

/**
 * Stores a refused claim in both places where the re-sweep meets it, as a human_review row of a
 * fact and as an entry in the review queue that points to that row.
 */
function seedRefused(field: string, claim: string, span: CodePointSpan) {
  const subject = { subjectKind: 'character', subjectRef: 'Alder', field } as const;
  const passage = { documentId: DOC84, ...span };
  const evidence = [{ ...passage, quote: claim, locator: 'human_review' }];
  const factId = upsertFact({ ...subject, assertedValue: 'v', confidence: 'high', origin: 'revealed', evidence }).id;
  // The fact was written with one passage, so its first row is the one the review must name.
  const evidenceId = rowsForFact(factId)[0]?.id;
  const reviewId = enqueueCitationReview({
    ...subject,
    ...passage,
    claimKey: `key-${field}`,
    claim,
    factId,
    evidenceId,
  });
  return { factId, reviewId: reviewId ?? '' };
}

/**
 * A flat list: the state of the review, then a pair of locator and quote for each row.
 */
const standingOf = ({ factId, reviewId }: ReturnType<typeof seedRefused>) => [
  getCitationReview(reviewId)?.state,
  ...quotesOf(factId),
];

export async function checkResweep({ ok, equal }: Expectations, dbPath: string): Promise<void> {
  const whole = seedDocument(DOC84, DIALOGUE, 'hash-sweep-84');
  const a = seedRefused('a84', CLAIM_A, whole);
  const b = seedRefused('b84', CLAIM_B, whole);
  const c = seedRefused('c84', CLAIM_C, whole);
  // This claim is of the same make as the first, so what keeps it from being placed is the
  // person's decision.
  markCitationReviewsReviewed([b.reviewId]);
  const backups = join(dirname(dbPath), 'backups');
  // Taken after all seeding, so it can be compared both with the database after the dry run and
  // with the backup.
  const before = digestAll(getRawDatabase());

  // The 8 are facts 1, 4, 7 and 8 of the sweep, bare_hr and the three seeded here. One is skipped
  // and one placed, which leaves 6. rowsWritten counts the two citations that a real run would
  // write.
  equal(
    '9a. 84-01 a dry run skips what a person settled and places the rest',
    await measureRefused(dbPath, false, backups),
    {
      seen: 8,
      skippedSettled: 1,
      recoveredClaims: 1,
      rowsWritten: 2,
      byRung: { 'speech-tag': 1 },
      stillRefused: 6,
      queueMoved: 0,
      backup: null,
    },
  );
  equal('9b. 84-01 and writes nothing', [digestAll(getRawDatabase()), existsSync(backups)], [before, false]);

  const { backup, queueMoved } = await measureRefused(dbPath, true, backups);
  equal('9c. 84-01 the placed claim is two citations, and its review is closed', standingOf(a), [
    'recovered',
    ['recovered', 'Make way there, friends'],
    ['recovered', 'for Mr. Alder of Penrith'],
  ]);
  const [pieces, review] = [rowsForFact(a.factId), getCitationReview(a.reviewId)];
  // Pieces come sorted by their start, so pieces[0] is the earlier half of the speech.
  ok(
    '9d. 84-01 both stand at their spans, and the review names the first',
    pieces.every(slicesBack) && queueMoved === 1 && review?.resolvedCharEnd === pieces[0]?.charEnd,
    { pieces, review },
  );
  equal('9e. 84-01 the settled claim stays as it was', standingOf(b), ['reviewed', ['human_review', CLAIM_B]]);
  equal('9f. 84-01 so does the one that nothing places', standingOf(c), ['open', ['human_review', CLAIM_C]]);
  // Without a backup this stays null and the comparison fails.
  const backedUp = backup && readSeriesFile(backup, () => digestAll(getRawDatabase()));
  equal('9g. 84-01 the backup holds the series as it was before', backedUp, before);

  // Claims are still refused, but the dry run on a copy recovers none, so measureRefused returns
  // before it makes a backup.
  const again = await measureRefused(dbPath, true, backups);
  equal(
    '9h. 84-01 a second pass places nothing, and needs no backup',
    [again.recoveredClaims, again.backup],
    [0, null],
  );
}
