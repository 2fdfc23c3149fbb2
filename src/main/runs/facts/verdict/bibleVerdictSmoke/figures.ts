/*
 * Seeds a sandbox database with rows picked to fall into different classes, then checks the
 * assembled verdict and the recovery census against exact counts. The seed and the expectations
 * belong together: one more row shifts several totals at once, so both have to be changed in step.
 * Verdict and census read through the same handle, and the verdict is handed back to the caller.
 */
import {
  assembleBibleVerdict,
  type BibleVerdict,
  censusRecovery,
  expectedRecoverable,
  readerFromSqlite,
} from '../../../../services/facts/bibleVerdict';
import type { Expectations } from '../../../kit/expectations';
import * as fixture from './fixture';

const { ABSENT_QUOTE, DOUBLED_QUOTE, FABRICATED_QUOTE, GHOST_DOC_ID, GOOD_QUOTE, WHOLE_TEXT } = fixture;
const { addCandidate, addFact, addReading, spanOf } = fixture;

/** One reading that produced subjects, four that produced nothing, and evidence of every kind that a verdict tells apart. */
export function seedEveryKindOfRow(): void {
  const document_id = fixture.addDocument();
  const chunk_id = fixture.insert('ingestion_chunks', {
    document_id,
    ordinal: 0,
    text: '',
    chunk_hash: 'c',
    ...WHOLE_TEXT,
  });
  // The 7 is no string and drops out: the attribution check expects only haiku and opus.
  const reading = addReading('read', { models_used: '["opus", "haiku", 7]' });
  // The evidence below carries this candidate's id, and that is the path by which a fact leads
  // back to the reading and its provider.
  const candidate_id = addCandidate(reading);
  // Neither this candidate nor the next has a promotion time. This one counts as approved but
  // unwritten, the next as rejected, and its scene type shows up in the count by type.
  addCandidate(reading, { promoted_at: null });
  addCandidate(reading, { promoted_at: null, status: 'rejected', candidate_type: 'scene' });

  // Later spreads win, so more can replace the span found for the quote. That is how one quote
  // gets the span of another and no longer matches the text cut from there.
  const exact = (quote: string, more = {}) => ({ candidate_id, quote, ...spanOf(quote), ...more });
  // A claimed quote spans the whole text by default: it says that the words occur, not where.
  const claimed = (quote: string, more = {}) => ({ candidate_id, quote, locator: 'chunk', ...WHOLE_TEXT, ...more });
  // Of these six exact rows three verify, one is a mismatch because its span belongs to another
  // quote, and two can't be resolved, for want of the document or of an end. The doubled quote
  // verifies both times but is ambiguous: anchored while its chunk exists, unanchored when the
  // chunk is gone.
  addFact(
    { subject_ref: 'Émile' },
    exact(GOOD_QUOTE, { chunk_id }),
    exact(FABRICATED_QUOTE, spanOf(GOOD_QUOTE)),
    exact(GOOD_QUOTE, { document_id: GHOST_DOC_ID }),
    exact(GOOD_QUOTE, { char_end: null }),
    exact(DOUBLED_QUOTE, { chunk_id }),
    exact(DOUBLED_QUOTE, { chunk_id: 'gone' }),
  );
  // The same subject as above once case and blanks are evened out. All seven rows count as chunk
  // rows, the one left to a person included; the one that points to the ghost document is
  // unresolvable.
  addFact(
    { subject_ref: ' émile' },
    claimed('anybody thought to call her'),
    claimed(DOUBLED_QUOTE, { locator: 'human_review' }),
    claimed('A Courier of the Hollow Reach', spanOf(FABRICATED_QUOTE)),
    claimed(`${GOOD_QUOTE} … so then ... ${FABRICATED_QUOTE}`),
    claimed('a courier ... walking north'),
    claimed(ABSENT_QUOTE),
    claimed(ABSENT_QUOTE, { document_id: GHOST_DOC_ID }),
  );
  // Context is evidence but no citation, so this fact counts as resting on context only, and also
  // as inferred without reasoning.
  addFact({ origin: 'inferred' }, claimed('', { locator: 'context' }));
  addFact({ subject_kind: 'scene', origin: 'inferred', reasoning: 'because' }, exact(GOOD_QUOTE));
  // Has no evidence and therefore no way back to a provider, which makes the attribution 4 / 5 =
  // 0.8.
  addFact({ origin: 'authored', asserted_value: '' });

  const empty = { candidates_created: 0, provider: '', models_used: 'no list' };
  // Three of three requests failed, so this reading counts as failed throughout. In the next one a
  // single request got through, which puts it with the reading that asked nothing under nothing to
  // read.
  addReading('all-failed', { ...empty, chunks_submitted: 3, chunks_failed: 3 });
  addReading('some-failed', { ...empty, chunks_submitted: 3, chunks_failed: 2 });
  addReading('nothing-asked', { ...empty, chunks_submitted: 0, chunks_failed: 0 });
  // Without request counts the outcome stays unknown. The reading after it ended in an error, so
  // it falls into none of the three classes for completed ones, although its only request failed.
  addReading('unrecorded', empty);
  addReading('broke-off', { ...empty, state: 'error', chunks_submitted: 1, chunks_failed: 1 });
}

function checkAxes({ equal }: Expectations, v: BibleVerdict): void {
  // The parts have to add up: 4 verified + 1 mismatched + 2 unresolvable = 7 exact, 2 locatable +
  // 4 absent + 1 unresolvable = 7 chunk, and with one context row 15 in all. Ambiguous citations
  // are not a further part; they are among the verified ones.
  equal('1a. ★★★ citations are cut from the prose again, and context is no citation', v.fabrication, {
    exactTotal: 7,
    verifiedExact: 4,
    mismatched: 1,
    unresolvable: 2,
    citationsAmbiguous: { anchored: 1, unanchored: 1 },
    chunk: 7,
    claimedQuoteLocatable: 2,
    claimedQuoteAbsent: 4,
    claimedQuoteUnresolvable: 1,
    claimedQuoteFormattingOnly: 1,
    claimedQuoteElidedComposite: 1,
    claimedQuoteWordsDiffer: 2,
    context: 1,
    evidenceTotal: 15,
  });
  equal('2a. ★ facts that rest on nothing are counted by what they lack', v.unprovenanced, {
    factsTotal: 5,
    withoutEvidence: 1,
    onlyContext: 1,
    inferredWithoutReasoning: 1,
    authoredAssertingNothing: 1,
    byOrigin: { revealed: 2, inferred: 2, authored: 1 },
    bareByOrigin: { authored: 1 },
  });
  equal('3a. a candidate that was approved is not one that was written', v.honesty, {
    candidatesTotal: 3,
    byStatus: { approved: 2, rejected: 1 },
    promoted: 1,
    approvedUnpromoted: 1,
  });
  // Five facts on three subjects: two distinct character names and one scene. Only the two names
  // belong to the scored half.
  equal('3b. ★ case and blanks make no second subject; another kind does', v.coverage, {
    candidatesByType: { character: 2, scene: 1 },
    factsBySubjectKind: { character: 4, scene: 1 },
    distinctSubjects: 3,
    namedSubjects: 2,
    authoredTextSubjects: 1,
    unclassifiedSubjectKinds: [],
    factsPerSubject: 5 / 3,
  });
  // candidatesCreated is 4 although three candidates were seeded, because it adds up what the
  // readings state about themselves instead of counting rows.
  equal('3c. ★★ each completed reading that created nothing falls into one of three classes', v.compliance, {
    runsTotal: 6,
    byState: { done: 5, error: 1 },
    candidatesCreated: 4,
    chunksProcessed: 24,
    doneAfterEveryRequestFailed: 1,
    doneWithNothingToRead: 2,
    doneOutcomeUnknown: 1,
    recordsWhatWasAsked: true,
    doneAfterEveryRequestFailedRuns: ['all-failed'],
  });
  equal('4a. ★ four facts in five lead back to a provider, which is just enough', v.attribution, {
    providers: ['anthropic'],
    models: ['haiku', 'opus'],
    factsTotal: 5,
    attributedFacts: 4,
    attributionCoverage: 0.8,
    perProviderMeaningful: true,
    factsByProvider: { anthropic: 4 },
    factsByModelUsed: { opus: 4, haiku: 4 },
  });
}

/** Answers the verdict of that series. */
export const checkFigures = (expectations: Expectations): Promise<BibleVerdict> =>
  fixture.withSandbox(seedEveryKindOfRow, (handle) => {
    const { equal, refuses } = expectations;
    const reader = readerFromSqlite(handle);
    const verdict = assembleBibleVerdict(reader, 'fixture');
    checkAxes(expectations, verdict);
    refuses(
      '6c. the handle that was scored takes no write',
      () => handle.exec("UPDATE documents SET title = 'mutated'"),
      'readonly',
    );

    equal(
      '7a. ★★ locatable claims and those that differ in form only should be recovered',
      expectedRecoverable(verdict),
      3,
    );
    // The four outcomes cover all chunk rows, 1 + 1 + 4 + 1 = 7. Divergences are split off first,
    // since they are a list of rows and are checked by themselves below.
    const { divergences, ...counts } = censusRecovery(reader, 'fixture');
    equal('7c. the census tells what a recovery would do with each coarse row', counts, {
      chunkRows: 7,
      wouldRecover: 1,
      wouldRefuseAmbiguous: 1,
      wouldRefuseNoMatch: 4,
      unresolvable: 1,
    });
    // These two rows explain why 3 recoveries were expected and 1 is made: the doubled quote is
    // found in two places, and the quote that differs in form only gets no match although its
    // words stand within the span of GOOD_QUOTE.
    equal(
      '7d. ★ and where the words of the rows that it refuses really are',
      divergences.map(({ outcome, foundAt }) => `${outcome} ${foundAt}`),
      ['ambiguous document-wide ambiguous(2)', `no-match ${Object.values(spanOf(GOOD_QUOTE)).join('..')}`],
    );
    return verdict;
  });
