/*
 * Runs sweepChunkEvidence over claims seeded on the fixture's prose and compares the rows, the
 * history and the tallies it leaves. The first group takes facts 2 to 5, whose claims are placed
 * whole or not at all; the second takes facts 6 to 9, whose claims leave out a part of the text.
 * Both work in the same open database. The second expects to see four rows only, which holds
 * because the first has left no row with the locator chunk.
 */
import { locateQuote } from '../../../../../shared/facts/quotes/quoteLocator';
import { getRawDatabase } from '../../../../db/database';
import { getFact } from '../../../../db/queries/facts/bibleFacts';
import { sweepChunkEvidence } from '../../../../services/facts/evidenceSweep';
import { slicesBack } from '../../../ingestion/kit/citations';
import type { Expectations } from '../../../kit/expectations';
import { digestAll } from '../../../kit/realSeries';
import * as fixture from './fixture';

const { CLAIM_FORMATTING, CLAIM_TYPOGRAPHY, CLAIM_WORDS_DIFFER, CLAIM_ELIDED_AMBIGUOUS } = fixture;
const { paragraphWindow, quotesOf, rowsForFact, seedClaim, win } = fixture;

/**
 * The book's wording with its underscores. It stops before the full stop, although the claim that
 * leads to it ends in one.
 */
const EMPHASISED = 'which of the three readings had _frightened_ him';

const everyTable = () => digestAll(getRawDatabase());

export function checkWholeClaims({ ok, equal }: Expectations): void {
  const claims = [
    [CLAIM_FORMATTING, paragraphWindow()],
    [CLAIM_TYPOGRAPHY, win('have said which', '_frightened_ him.')],
    [CLAIM_WORDS_DIFFER, fixture.wordsWindow()],
  ] as const;
  // Numbers start at 2 because checkPendingCitations has already used fact 1.
  for (const [at, [claim, span]] of claims.entries()) seedClaim(at + 2, 'chunk', claim, span);
  seedClaim(5, 'context', '', paragraphWindow());
  // If the plain locator could place one of these, the recoveries below would prove nothing about
  // the sweep.
  ok(
    '4a0. CONTROL the plain locator places none of the claims',
    claims.every(
      ([claim, span]) => !locateQuote(fixture.PROSE_DOC_ID, fixture.PROSE_DOC, claim, span, { confine: true }),
    ),
  );

  const before = everyTable();
  const dry = sweepChunkEvidence({ label: 'fixture' });
  equal('4h. AC-3 a dry run writes nothing', everyTable(), before);
  const report = sweepChunkEvidence({ label: 'fixture', apply: true });
  // Apart from the applied flag the whole reports must agree, including the rows they list.
  equal('4i. AC-3 and tells what the sweep then does', dry, { ...report, applied: false });

  equal("4a. AC-3 a recovered quote is the book's, with its line break and dash", quotesOf('f-sweep-2'), [
    ['recovered', 'He read it twice\nstanding up, then a third time sitting down — and afterwards he could not'],
  ]);
  ok('4c. AC-3 and stands at its span', rowsForFact('f-sweep-2').every(slicesBack));
  equal('4d. AC-3 emphasis marks come with it', quotesOf('f-sweep-3'), [['recovered', EMPHASISED]]);
  equal('4e. AC-3 other words wait for a person, unchanged', quotesOf('f-sweep-4'), [
    ['human_review', CLAIM_WORDS_DIFFER],
  ]);
  equal('4g. AC-3 context is left alone', quotesOf('f-sweep-5'), [['context', '']]);
  // raw() answers arrays in the order of the selected columns. Fact 4 is expected too, though its
  // quote stayed the same, because its locator changed; the context fact 5 is not.
  const history = getRawDatabase().prepare(
    "SELECT fact_id, act, who, changed FROM fact_history WHERE method = 'sweep'",
  );
  equal(
    '4j. each changed fact has one entry in its History',
    history.raw().all(),
    [2, 3, 4].map((n) => [`f-sweep-${n}`, 'changed', 'tool', '["citations"]']),
  );

  const swept = everyTable();
  // Nothing is seen because all three chunk rows now carry another locator.
  equal('4k. AC-3 a second sweep finds nothing', [sweepChunkEvidence({ apply: true }).seen, everyTable()], [0, swept]);

  const { rows: _, ...tallies } = report;
  // The 3 rows seen are 2 recovered and 1 for a person. Fact 4 is the stranded one: its only row
  // went to a person, and seedClaim made it revealed.
  equal('8a. F2 the report accounts for every row, and for the fact that lost its citation', tallies, {
    label: 'fixture',
    applied: true,
    seen: 3,
    recovered: 2,
    tier2Claims: 0,
    tier2Rows: 0,
    humanReview: 1,
    reasons: { 'no-match': 1 },
    strandedFacts: 1,
    strandedRevealed: 1,
  });
  equal('8d. F2 that fact is not repaired', getFact('f-sweep-4')?.origin, 'revealed');
}

export function checkElidedClaims({ ok, equal }: Expectations): void {
  const lamp = 'The lamp was still burning';
  seedClaim(6, 'chunk', fixture.CLAIM_ELIDED_CLEAN, paragraphWindow());
  seedClaim(7, 'chunk', fixture.CLAIM_ELIDED_ABSENT, paragraphWindow());
  // This window holds “said the clerk” twice, while the one for fact 9 ends at the first of them.
  seedClaim(8, 'chunk', CLAIM_ELIDED_AMBIGUOUS, win(lamp, 'this time he did.'));
  seedClaim(9, 'chunk', CLAIM_ELIDED_AMBIGUOUS, win(lamp, '” said the clerk.'));
  // Gives fact 8 a citation that survives when its claim goes to a person.
  fixture.seedEvidence('e-second', 'f-sweep-8', 'exact', 'this time he did', win('this time', 'he did'));
  const { seen, tier2Claims, tier2Rows, humanReview, strandedFacts } = sweepChunkEvidence({ apply: true });

  equal('5a. AC-4 an elided claim becomes a citation for each piece', quotesOf('f-sweep-6'), [
    ['recovered', 'Mr. Ferris arrived at the office before seven'],
    ['recovered', EMPHASISED],
  ]);
  ok('5b. AC-4 each stands at its span', rowsForFact('f-sweep-6').every(slicesBack));
  equal('5d. AC-4 one absent piece refuses the whole', quotesOf('f-sweep-7'), [
    ['human_review', fixture.CLAIM_ELIDED_ABSENT],
  ]);
  equal('5e. AC-4 so does a piece that could mean two places', quotesOf('f-sweep-8'), [
    ['human_review', CLAIM_ELIDED_AMBIGUOUS],
    ['exact', 'this time he did'],
  ]);
  // The first piece keeps the id of the old row; the second gets that id with a suffix.
  equal(
    '5f. CONTROL the same claim is placed where its window holds only one',
    rowsForFact('f-sweep-9').map(({ id, locator }) => `${id} ${locator}`),
    ['e-sweep-9 recovered', 'e-sweep-9-t2-2 recovered'],
  );
  // Facts 6 and 9 give two pieces each, so 2 claims make 4 rows. Facts 7 and 8 go to a person, and
  // only 7 is stranded. Fact 4 from the group before is not counted again.
  equal(
    '5g. AC-4 the report counts claims and pieces, and a fact with another citation is not stranded',
    { seen, tier2Claims, tier2Rows, humanReview, strandedFacts },
    { seen: 4, tier2Claims: 2, tier2Rows: 4, humanReview: 2, strandedFacts: 1 },
  );
}
