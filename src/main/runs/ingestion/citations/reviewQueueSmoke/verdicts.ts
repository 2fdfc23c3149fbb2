import {
  CITATION_VERDICTS,
  type CitationVerdict,
  isHumanConfirmedDivergence,
  isSettledReviewState,
  isSupportWithdrawn,
  withdrawsFactSupport,
} from '../../../../../shared/facts/citationReview';
import { focusWithinSpan } from '../../../../../shared/facts/quotes/claimFocus';
import { getRawDatabase } from '../../../../db/database';
import {
  collectRescanRequests,
  dispositionCitationReviews,
  enqueueCitationReview,
  factSupportWithdrawals,
  getCitationReview,
  markCitationReviewsReviewed,
} from '../../../../db/queries/facts/citationReviewQueue';
import { thrownBy } from '../../../kit/failures';
import { pairs, type Recorder } from '../../../kit/selfCheck';
import { listQueue, namesCitation } from './fixture';

const enqueue = (claimKey: string, field: string, claim: string, factId?: string): string =>
  enqueueCitationReview({
    claimKey,
    subjectKind: 'character',
    subjectRef: 'Verdict Fixture',
    field,
    claim,
    factId,
    charStart: 0,
    charEnd: 10,
  }) ?? '';

async function checkEachVerdict({ ok }: Recorder): Promise<void> {
  const judged = CITATION_VERDICTS.map((verdict, index) => ({
    verdict,
    id: enqueue(
      `30-08-verdict-fixture-${verdict}-${index}`,
      'greatestFear',
      `a claim the book does not contain, number ${index}`,
    ),
  }));
  const idOf = (verdict: CitationVerdict): string => judged.find((row) => row.verdict === verdict)?.id ?? '';
  const legacyId = enqueue('30-08-verdict-fixture-legacy', 'greatestFear', 'a claim for the legacy wrapper');
  const fresh = judged.map(({ id }) => getCitationReview(id));
  ok(
    '7a. CONTROL ★ new rows are open and have no verdict',
    legacyId !== '' && fresh.every((row) => row?.state === 'open' && row.verdict === null),
    fresh,
  );
  for (const { id, verdict } of judged) {
    const before = getCitationReview(id)?.state;
    const { moved } = dispositionCitationReviews([id], verdict);
    const after = getCitationReview(id);
    ok(
      `7b. \`${verdict}\` is recorded and settles its row`,
      before === 'open' && moved === 1 && after?.verdict === verdict && isSettledReviewState(after.state),
      pairs({ before, moved, state: after?.state, verdict: after?.verdict }),
    );
  }

  const rows = await listQueue();
  const accepted = rows.filter(({ verdict }) => verdict === 'accepted');
  const inaccurate = rows.filter(({ verdict }) => verdict === 'accepted_inaccurate');
  ok(
    '7f. ★★ an accepted claim does not become a citation',
    accepted.some(({ evidenceId }) => evidenceId) && !accepted.some(namesCitation),
    accepted.filter(namesCitation).map(({ claim }) => claim),
  );
  const diverging = [inaccurate, accepted].map(
    (some) => some.filter(({ verdict }) => isHumanConfirmedDivergence(verdict)).length,
  );
  ok(
    '7g. ★ only the inaccurate one says that a person saw the words differ',
    accepted.length > 0 && inaccurate.length > 0 && diverging[0] === inaccurate.length && diverging[1] === 0,
    diverging,
  );
  const requested = collectRescanRequests().map(({ verdict }) => verdict);
  ok(
    '7h. a re-scan collects the rows marked for it, and no other',
    requested.length > 0 && requested.every((verdict) => verdict === 'rescan_requested'),
    requested,
  );

  for (const [label, id] of [
    ['7i. ★★ a resolved row takes no later verdict', rows.find(({ state }) => state === 'resolved')?.id ?? ''],
    ['7l. ★★ a judged row keeps its first', idOf('accepted_inaccurate')],
  ] as const) {
    const before = getCitationReview(id);
    const { moved, skippedSettled } = dispositionCitationReviews([id], 'set_aside');
    const after = getCitationReview(id);
    ok(
      label,
      moved === 0 && skippedSettled === 1 && after?.state === before?.state && after?.verdict === before?.verdict,
      pairs({ moved, skippedSettled, state: after?.state, verdict: after?.verdict }),
    );
  }
  const moved = markCitationReviewsReviewed([legacyId]);
  const verdict = getCitationReview(legacyId)?.verdict;
  ok('7j. to mark a row reviewed is to accept it', moved === 1 && verdict === 'accepted', pairs({ moved, verdict }));
  const refusal = await thrownBy(() =>
    getRawDatabase()
      .prepare("UPDATE citation_review_queue SET verdict = 'not_a_verdict' WHERE id = ?")
      .run(idOf('accepted')),
  );
  ok('7k. ★ the table refuses any other verdict', refusal.includes('CHECK'), refusal || 'it was stored');
}

const PASSAGE = 'He was a good man. I lent him my horse that morning. Nobody saw him again.';

function focusedText(claim: string, passage = PASSAGE): string | null {
  const focus = focusWithinSpan(claim, passage);
  return focus && passage.slice(focus.start, focus.end);
}

async function checkFocus({ ok }: Recorder): Promise<void> {
  const quoted = focusedText('I lent him my horse');
  ok('7m. ★ a true quote is focused on exactly its words', quoted === 'I lent him my horse', quoted);
  const changed = focusedText('I lent him my mare');
  ok('7n. ★★ a changed word still points at its sentence', !!changed?.includes('lent'), changed);
  const tied = focusedText('the red door', 'the red door and later the red door again');
  ok('7o. ★★ of two equally good places neither is chosen', tied === null, tied);
  const unrelated = focusedText('a completely unrelated sentence');
  ok('7p. ★ a weak likeness points at nothing', unrelated === null, unrelated);
  const inside = (await listQueue()).flatMap(({ focusStartInContext: start, focusEndInContext: end, ...row }) =>
    start === null || end === null ? [] : start >= row.spanStartInContext && end <= row.spanEndInContext,
  );
  ok('7q. ★ the focus of a row lies inside its span', inside.length > 0 && !inside.includes(false), inside);
}

function checkWithdrawals({ ok }: Recorder): void {
  const withdrawing = CITATION_VERDICTS.filter(isSupportWithdrawn);
  const rejecting = CITATION_VERDICTS.filter(withdrawsFactSupport);
  ok(
    '7r. ★★ setting aside withdraws the claim, and calling it wrong the support of its fact',
    withdrawing.includes('set_aside') &&
      withdrawing.includes('set_aside_wrong') &&
      rejecting.join() === 'set_aside_wrong',
    pairs({ withdrawing, rejecting }),
  );
  ok(
    '7s. CONTROL ★ the other verdicts withdraw nothing',
    withdrawing.every((verdict) => verdict.startsWith('set_aside')),
    withdrawing,
  );

  const factId = 'fact-with-two-rejections';
  dispositionCitationReviews([enqueue('30-08-withdraw-soft', 'occupation', 'a soft-rejected claim')], 'set_aside');
  for (const [key, verdict] of [
    ['30-08-both-soft', 'set_aside'],
    ['30-08-both-hard', 'set_aside_wrong'],
  ] as const) {
    dispositionCitationReviews([enqueue(key, key, `claim ${key}`, factId)], verdict);
  }
  const withdrawals = factSupportWithdrawals();
  ok('7t. ★ withdrawals go by fact, and a claim without one is none', [...withdrawals.keys()].join() === factId, [
    ...withdrawals,
  ]);
  ok('7u. ★★ of two verdicts on one fact the harsher counts', withdrawals.get(factId) === 'set_aside_wrong', [
    ...withdrawals,
  ]);
}

export async function checkVerdicts(recorder: Recorder): Promise<void> {
  await checkEachVerdict(recorder);
  await checkFocus(recorder);
  checkWithdrawals(recorder);
}
