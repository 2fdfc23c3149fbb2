/*
 * Checks what a person can do with queued claims: read them in context, choose spans, mark them as
 * reviewed, and have older evidence filled in. It starts from the rows that the promotion group
 * left and adds characters with an ambiguous claim, whose rows offer two places. Choosing a span
 * goes from the candidates of a row to the citations of its fact. Marking closes what is still
 * open, and the backfill then adds one new open row.
 */
import { isSettledReviewState } from '../../../../../shared/facts/citationReview';
import { locateQuote } from '../../../../../shared/facts/quotes/quoteLocator';
import { expandToReadingWindow } from '../../../../../shared/facts/quotes/readingWindow';
import type { SpanAcceptance } from '../../../../../shared/types/facts/citation';
import { CITATION_REVIEW_CHANNELS } from '../../../../../shared/types/ipc/citations';
import { getRawDatabase } from '../../../../db/database';
import * as queue from '../../../../db/queries/facts/citationReviewQueue';
import { pairs, type Recorder } from '../../../kit/selfCheck';
import {
  CLAIM_AMBIGUOUS,
  CLAIM_DOUBLED_PLACEABLE,
  CLAIM_WORDS_DIFFER,
  DOC_TEXT,
  type Fixture,
  factOf,
  inferredFrom,
  isBookText,
  listQueue,
  namesCitation,
  occurrences,
  promoteCharacter,
  queuedRow,
  resolveClaim,
  soundsDestructive,
} from './fixture';

/**
 * Serves as a span to be refused and as the fallback for a missing candidate. If a row offers too
 * little, the later acceptance is refused and its check fails, without an exception.
 */
const NEVER_OFFERED = { charStart: 0, charEnd: 12 };

/**
 * An empty text means accepted, so comparing with a reason also proves that there was a refusal.
 */
const refusalOf = (answer: SpanAcceptance): string => (answer.ok ? '' : answer.reason);
const citationsOf = (name: string) => factOf(name, 'psychology')?.evidence;

const promoteAmbiguous = (fixture: Fixture, name: string) =>
  promoteCharacter(fixture, name, [inferredFrom('psychology', CLAIM_AMBIGUOUS)]);

function checkNothingDestroys({ ok }: Recorder): void {
  const channels = CITATION_REVIEW_CHANNELS;
  // The keys of the module namespace are its exported values, so an operation added later is
  // checked without a change here. Types don't appear among them.
  const operations = Object.keys(queue);
  ok('5a. AC-5 ★ no channel of the review deletes', channels.length > 0 && !channels.some(soundsDestructive), channels);
  ok(
    '5b. AC-5 ★★ nor does an operation of the queue',
    operations.length >= 5 && !operations.some(soundsDestructive),
    operations,
  );
}

async function checkReadingWindow({ ok }: Recorder, { documentId }: Fixture): Promise<void> {
  const row = await queuedRow({ field: 'fatalFlaw' });
  ok(
    '5c. AC-5 a row shows the text of the book at its span',
    isBookText({ ...row, quote: row.spanText }),
    row.spanText,
  );

  // Both ends are moved into a word on purpose: six characters into `harbourmaster` is between `u`
  // and `r`, and nine from `Nobody` is between the `p` and `o` of `spoke`.
  const cutStart = DOC_TEXT.indexOf('harbourmaster came out') + 6;
  const cutEnd = DOC_TEXT.indexOf('Nobody spoke to her') + 9;
  const { contextStart: start, contextEnd: end } = expandToReadingWindow(documentId, DOC_TEXT, cutStart, cutEnd);
  const window = pairs({ cutStart, cutEnd, start, end });
  // True when the characters on both sides of the position are word characters. At position 0 or
  // at the end of the text the slice can't give two of them, so the answer is false.
  const isInWord = (at: number): boolean => /^\w\w$/.test(DOC_TEXT.slice(at - 1, at + 1));
  ok('5c1. CONTROL ★ the cut begins and ends inside a word', isInWord(cutStart) && isInWord(cutEnd), window);
  // The start of the document needs no blank before it; 5c3 makes the same exception for the end.
  ok('5c2. ★★ its window opens between two words', start === 0 || /\s/.test(DOC_TEXT.charAt(start - 1)), window);
  ok('5c3. ★ and closes between two', end === DOC_TEXT.length || /\s/.test(DOC_TEXT.charAt(end)), window);
  ok('5c4. ★ it holds the whole cut', start <= cutStart && end >= cutEnd, window);
  // Both margins are counted from the cut, not from the word around it.
  ok('5c5. ★ with enough to read on either side', cutStart - start >= 200 && end - cutEnd >= 200, window);
  const { contextText, spanText, spanStartInContext, spanEndInContext } = row;
  // The offsets are relative to `contextText`, not to the document: slicing the window with them
  // must give back the span exactly.
  ok(
    '5c6. AC-6 a row says where its span lies in its window',
    contextText.length >= spanText.length && contextText.slice(spanStartInContext, spanEndInContext) === spanText,
    pairs({ spanStartInContext, spanEndInContext }),
  );
  ok('5c7. ★ the window stays inside the document', start >= 0 && end <= DOC_TEXT.length, window);
}

async function checkChoosingOneSpan({ ok }: Recorder, fixture: Fixture): Promise<void> {
  const { promoted, factsSkipped } = await promoteAmbiguous(fixture, 'Harbourmaster');
  const rows = (await listQueue()).map(({ subjectRef, field, state }) => `${subjectRef}.${field}=${state}`);
  console.log(
    `     (queue: ${rows.join(' | ') || 'empty'} · chooser promote: promoted=${promoted} skipped=${JSON.stringify(factsSkipped)})`,
  );

  // Resolved directly, without a promotion, so this part adds no row to the queue.
  const doubled = resolveClaim(fixture, CLAIM_DOUBLED_PLACEABLE);
  ok(
    '5d0. AC-1 ★★ words that stand twice are not cited to their first place',
    doubled.length === 1 && doubled[0]?.locator !== 'exact',
    doubled,
  );
  ok(
    '5d0a. AC-1 ★ they wait for a person, as typed',
    doubled[0]?.locator === 'human_review' && doubled[0].quote === CLAIM_DOUBLED_PLACEABLE,
    doubled,
  );
  // A quote missing from the book would wait for a person as well. The count of 2 shows that 5d0
  // is about the doubling.
  ok(
    '5d0b. CONTROL ★★ the book holds them word for word, twice',
    occurrences(CLAIM_DOUBLED_PLACEABLE) === 2,
    '5d0 would hold of any absent quote',
  );
  // Searches for the exact words, confined to the passage. The null result means that the two
  // places offered below don't come from a literal match.
  const found = locateQuote(fixture.documentId, DOC_TEXT, CLAIM_AMBIGUOUS, fixture.span, { confine: true });
  ok('5d1. CONTROL ★ the ambiguous claim is not found word for word', found === null, found);

  const { id, candidates } = await queuedRow({ subjectRef: 'Harbourmaster' });
  ok('5d. AC-5 ★ its row offers both places', candidates.length === 2, candidates);
  ok('5e. AC-5 and each is the text of the book', candidates.length > 0 && candidates.every(isBookText));
  // The refusal is tried before the acceptance, on the same row. 5g therefore also shows that a
  // refused choice leaves the row open to a valid one.
  const refused = queue.acceptCitationReviewSpan(id, NEVER_OFFERED.charStart, NEVER_OFFERED.charEnd);
  ok('5f. AC-5 ★ a span that is not offered is refused', refusalOf(refused) === 'not-a-candidate-span', refused);
  // The second candidate is chosen so that 5h can tell the chosen place from a default to the
  // first.
  const { charStart, charEnd } = candidates[1] ?? NEVER_OFFERED;
  const accepted = queue.acceptCitationReviewSpan(id, charStart, charEnd);
  ok('5g. CONTROL ★★ an offered one is accepted', accepted.ok, accepted);
  const cited = citationsOf('Harbourmaster');
  ok(
    '5h. AC-5 ★★ the fact now cites the book at the chosen place',
    cited?.length === 1 &&
      cited.every((row) => row.locator === 'recovered' && isBookText(row) && row.charStart === charStart),
    cited,
  );
}

async function checkChoosingSeveral({ ok }: Recorder, fixture: Fixture): Promise<void> {
  await promoteAmbiguous(fixture, 'Refrain');
  const { id, candidates } = await queuedRow({ subjectRef: 'Refrain' });
  ok('5m0. CONTROL ★ a second row offers both places', candidates.length === 2, candidates);
  // A valid span stands first and a bad one second. That the fact still has no citation shows that
  // the valid one wasn't written before the refusal.
  const mixed = queue.acceptCitationReviewSpans(id, [...candidates.slice(0, 1), NEVER_OFFERED]);
  ok(
    '5m1. AC-5 ★★ one span that is not offered refuses the whole choice',
    refusalOf(mixed) === 'not-a-candidate-span' && citationsOf('Refrain')?.length === 0,
    mixed,
  );
  const both = queue.acceptCitationReviewSpans(id, candidates);
  const cited = citationsOf('Refrain') ?? [];
  ok('5m2. AC-5 ★★ choosing both gives two citations', both.ok && cited.length === 2, pairs({ both, cited }));
  // The fallbacks make a missing citation fail: with neither present, the comparison would be
  // Infinity <= 0. Otherwise the first must end no later than the second begins.
  ok(
    '5m3. AC-5 ★ they are the text of the book, in reading order',
    cited.every((row) => row.locator === 'recovered' && isBookText(row)) &&
      (cited[0]?.charEnd ?? Infinity) <= (cited[1]?.charStart ?? 0),
    cited,
  );
  ok('5m4. AC-5 ★ the row is resolved', queue.getCitationReview(id)?.state === 'resolved');

  await promoteAmbiguous(fixture, 'Echo');
  const echo = await queuedRow({ subjectRef: 'Echo' });
  // The same candidate is passed twice. The choice must be accepted, not refused, and leave a
  // single citation.
  const [first = NEVER_OFFERED] = echo.candidates;
  const twice = queue.acceptCitationReviewSpans(echo.id, [first, first]);
  ok(
    '5m5. CONTROL ★★ a span named twice is cited once',
    twice.ok && citationsOf('Echo')?.length === 1,
    pairs({ twice, cited: citationsOf('Echo') }),
  );
}

async function checkMarkingReviewed({ ok }: Recorder, { span }: Fixture): Promise<void> {
  const flaw = await queuedRow({ field: 'fatalFlaw' });
  // Tries to accept the whole passage as the span. Either of two reasons will do, since what
  // matters is that the choice is refused.
  const whole = queue.acceptCitationReviewSpan(flaw.id, span.charStart, span.charEnd);
  ok(
    '5i. AC-5 the whole chunk cannot be chosen',
    ['no-fact', 'not-a-candidate-span'].includes(refusalOf(whole)),
    whole,
  );

  const before = await listQueue();
  const openBefore = queue.countOpenCitationReviews();
  // Just the open rows are passed on. The check afterwards covers the whole list, including those
  // that were resolved by a choice, and the equal length shows that none was removed.
  queue.markCitationReviewsReviewed(before.filter(({ state }) => state === 'open').map(({ id }) => id));
  const states = (await listQueue()).map(({ state }) => state);
  const openAfter = queue.countOpenCitationReviews();
  ok(
    '5j. AC-5 ★ marking all as reviewed settles every row and deletes none',
    before.length > 0 && states.length === before.length && states.every(isSettledReviewState),
    pairs({ before: before.length, states }),
  );
  // The count before must be above 0, or a queue with nothing to close would pass.
  ok('5k. AC-5 ★ nothing is open any more', openBefore > 0 && openAfter === 0, pairs({ openBefore, openAfter }));
}

/** A fact from before there was a queue. */
function storeUnqueuedClaim({ documentId, chunkId, span }: Fixture): void {
  // Both rows are written by raw SQL, past the promotion that would have queued the claim. The
  // fact goes in first because the evidence refers to its id.
  getRawDatabase().exec(
    `INSERT INTO bible_facts (id, subject_kind, subject_ref, field, asserted_value, origin, reasoning)
     VALUES ('f-banked-30-05', 'character', 'Banked', 'psychology', 'v', 'inferred', 'because')`,
  );
  // The locator `human_review` marks the evidence as waiting for a person, which is what the
  // backfill looks for.
  getRawDatabase()
    .prepare(
      `INSERT INTO bible_fact_evidence (id, fact_id, document_id, chunk_id, quote, char_start, char_end, locator)
       VALUES ('e-banked-30-05', 'f-banked-30-05', ?, ?, ?, ?, ?, 'human_review')`,
    )
    .run(documentId, chunkId, CLAIM_WORDS_DIFFER, span.charStart, span.charEnd);
}

async function checkBackfill({ ok }: Recorder, fixture: Fixture): Promise<void> {
  storeUnqueuedClaim(fixture);
  // The queue is read after each of the two backfills, so that 6c can compare both the reported
  // counts and the actual number of rows.
  const first = queue.backfillCitationReviewQueue();
  const filled = await listQueue();
  const banked = filled.find(({ subjectRef }) => subjectRef === 'Banked');
  const second = queue.backfillCitationReviewQueue();
  const rows = await listQueue();
  ok('6a. AC-7 ★ waiting evidence without a row gets one', first.inserted >= 1 && !!banked, first);
  ok(
    '6b. AC-7 and the row is open, with the claim, passage and id of that evidence',
    banked?.claim === CLAIM_WORDS_DIFFER &&
      banked.charStart === fixture.span.charStart &&
      banked.charEnd === fixture.span.charEnd &&
      banked.documentId === fixture.documentId &&
      banked.evidenceId === 'e-banked-30-05' &&
      banked.state === 'open',
    banked,
  );
  // Equal `seen` counts show that the second run looked at as much as the first. It inserted
  // nothing because the rows were there, not because it found no evidence.
  ok(
    '6c. AC-7 ★★ a second backfill adds nothing',
    first.inserted >= 1 && second.inserted === 0 && rows.length === filled.length && first.seen === second.seen,
    pairs({ first, second }),
  );
  // These rows were settled by the promotion group, and the backfill must not return them to open.
  const fears = rows.filter(({ field }) => field === 'greatestFear').map(({ state }) => state);
  ok('6d. AC-7 a settled claim is not reopened', fears.length > 0 && fears.every(isSettledReviewState), fears);
  // Rows that name a citation must be resolved. The first half of the check makes sure that some
  // row names its evidence at all.
  const cited = rows.filter(namesCitation).map(({ state }) => state);
  ok(
    '6e. only a resolved row stands for a citation',
    rows.some(({ evidenceId }) => evidenceId) && cited.every((state) => state === 'resolved'),
    cited,
  );
}

/**
 * The order carries meaning. Marking closes the open rows, so it follows the choices, and it needs
 * the `fatalFlaw` row still open for its count. The backfill comes after it because 6b expects the
 * new row to be open.
 */
export async function checkReviewing(recorder: Recorder, fixture: Fixture): Promise<void> {
  checkNothingDestroys(recorder);
  await checkReadingWindow(recorder, fixture);
  await checkChoosingOneSpan(recorder, fixture);
  await checkChoosingSeveral(recorder, fixture);
  await checkMarkingReviewed(recorder, fixture);
  await checkBackfill(recorder, fixture);
}
