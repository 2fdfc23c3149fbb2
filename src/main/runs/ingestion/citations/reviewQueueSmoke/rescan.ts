/*
 * Drives the citation re-scan with a scripted model and checks what is asked, stored and offered.
 * `markRows` prepares one row for each outcome, and the groups then follow these rows through a
 * state before any answer, a first pass, later passes and refusals. Their order matters: each pass
 * adds attempts to the same rows, and the later groups count them. The refusals come last, as they
 * leave an unusable provider chosen.
 */
import { DEFAULT_INGEST_PROVIDER, isAiProvider, modelTiersMetaKey } from '../../../../../shared/ai/constants';
import { deleteSetting } from '../../../../db/queries/app/settings';
import {
  acceptCitationReviewSpans,
  collectRescanRequests,
  recordCitationRescan,
} from '../../../../db/queries/facts/citationReviewQueue';
import {
  ingestChoiceRefusal,
  resolveIngestProviderDetailed,
  setIngestProvider,
  setModelTiers,
} from '../../../../services/ai/apiKey';
import { thrownBy } from '../../../kit/failures';
import { tiersOf } from '../../../kit/providerState';
import { pairs, type Recorder } from '../../../kit/selfCheck';
import { CLAIM_WORDS_DIFFER, DOC_TEXT, type Fixture, factOf, isBookText, occurrences } from './fixture';
import { scriptedRescan, withOfflineProviders } from './rescanRig';
import { ABSENT, AMBIGUOUS, judged, markRows, PADDED, PLACEABLE, type Rows, rowWith } from './rescanRows';

const KEYED = DEFAULT_INGEST_PROVIDER;
const LOCAL = 'ollama';
const TIERS = tiersOf('gate-triage', 'gate-extract', 'gate-escalate');
/**
 * The two names differ just in their trailing version, which 8t1 relies on: without `-4-4` and
 * `-5`, both read `gate-scanner`.
 */
const MODEL_V1 = 'gate-scanner-4-4';
const MODEL_V2 = 'gate-scanner-5';
/**
 * Fixed times are handed to the run as its clock, so that 8t can compare the stored attempts
 * literally.
 */
const FIRST_DAY = '2026-08-12T00:00:00.000Z';
const SECOND_DAY = '2026-08-13T00:00:00.000Z';

/**
 * Records the state that the later groups measure against. Neither of the two runs here may reach
 * the model, or the first pass would no longer be the first.
 */
async function checkBeforeAnyAnswer({ ok }: Recorder, rows: Rows): Promise<void> {
  const { verdict, rescanClaim, factId, evidenceId, candidates } = await rowWith(rows.placed);
  ok(
    '8a. CONTROL ★★ a promoted claim is marked for a re-scan and offers no span yet',
    verdict === 'rescan_requested' &&
      rescanClaim === null &&
      !!factId &&
      !!evidenceId &&
      candidates.length === 0 &&
      [...rows.readable, rows.unreadable].every(Boolean),
    pairs({ verdict, rescanClaim, factId, evidenceId, candidates }),
  );
  // The expected counts 1, 2 and 0 are what later decides between a placed, an ambiguous and an
  // unplaceable answer. If the book text changes, this fails before the outcomes become puzzling.
  const counts = [PLACEABLE, AMBIGUOUS, ABSENT].map(occurrences);
  ok('8a1. CONTROL ★ the answers stand in the book once, twice and never', counts.join() === '1,2,0', counts);

  // Rows are marked by now, so it is the limit of 0 that empties the batch. The run must then end
  // before it settles on a provider, which is why `provider` is null.
  const empty = scriptedRescan({ model: MODEL_V1, limit: 0 });
  const idle = await empty.run();
  ok(
    '8b. ★★ an empty batch asks neither the author nor a model',
    !idle.ran &&
      idle.reason === 'nothing-requested' &&
      idle.provider === null &&
      empty.calls.length + empty.spendQuestions.length + empty.otherAsks.length === 0,
    pairs({ idle, empty }),
  );

  // Here the batch is not empty: `requested` is above 0, yet no call is made and the row keeps a
  // null `rescanClaim`.
  const waiting = scriptedRescan({ model: MODEL_V1, answer: rows.answer, declines: 'coTenancy' });
  const stopped = await waiting.run();
  ok(
    '8d. ★★ an author who would rather wait stops the run before any model is asked',
    !stopped.ran &&
      stopped.reason === 'cancelled' &&
      stopped.requested > 0 &&
      waiting.calls.length === 0 &&
      (await rowWith(rows.placed)).rescanClaim === null,
    stopped,
  );
}

/**
 * Takes the marked rows through the model once, then hands over to two groups that look at the
 * stored results. 8i there relies on 8a, which saw the same row without candidates.
 */
async function checkFirstPass(recorder: Recorder, rows: Rows): Promise<void> {
  const { ok } = recorder;
  const { run, calls } = scriptedRescan({
    model: MODEL_V1,
    // One answer too many, about an id that isn't in the queue. It must show up as `unmatched` and
    // must not raise `answered`, or the sums in 8o would break.
    answer: (questions) => [...rows.answer(questions), { rowId: 'never-asked-about', quote: PLACEABLE }],
    at: FIRST_DAY,
  });
  const outcome = await run();
  const { ran, provider, requested, skipped, asked, answered, placed, ambiguous, unplaceable, declined } = outcome;
  const questions = calls.flat();
  const ids = questions.map(({ rowId }) => rowId);
  // At least four questions are expected: the placed, ambiguous, absent and declined rows. All of
  // them must arrive in a single call.
  ok(
    '8c. ★★ the marked rows go to the model in one pass',
    calls.length === 1 && ran && asked === ids.length && asked >= 4,
    pairs({ calls: calls.length, outcome }),
  );
  // The unreadable row is marked but has no passage to show, and the other one has a passage but
  // the wrong verdict. Each is left out for its own reason.
  ok(
    '8c1. ★ neither a row that was set aside nor one without a passage is among them',
    rows.readable.every((id) => ids.includes(id)) && !ids.includes(rows.setAside) && !ids.includes(rows.unreadable),
    ids,
  );
  ok(
    '8c2. ★ the model is shown the book, not the claim',
    questions.every(({ passage, claim }) => passage !== '' && DOC_TEXT.includes(passage) && passage !== claim),
    questions,
  );

  const { claim, rescanClaim, rescanProvider, rescanAt } = await rowWith(rows.placed);
  ok(
    '8f. ★★ the answer is kept beside the claim, which stays as typed',
    claim === CLAIM_WORDS_DIFFER && rescanClaim === PLACEABLE,
    pairs({ claim, rescanClaim }),
  );
  // The script answers with `PADDED`, which has three blanks on either side, so equality with the
  // trimmed text shows that the blanks were dropped on the way to the row.
  ok(
    '8f1. ★ it is stored without the blanks around it',
    rescanClaim === PADDED.trim() && rescanClaim !== claim,
    rescanClaim,
  );
  ok(
    '8g. ★★ with who answered, and when',
    rescanProvider === KEYED && provider === KEYED && !!rescanAt,
    pairs({ rescanProvider, provider, rescanAt }),
  );
  await checkPlacedAnswer(recorder, rows);
  await checkOtherAnswers(recorder, rows);

  ok(
    '8n. ★★ an answer about a row that nobody asked about is only counted',
    outcome.unmatched === 1 && answered === asked,
    outcome,
  );
  // Two sums must hold: asked and skipped rows make up the requested ones, and the four outcomes
  // make up the answered ones. The minimum of at least 1 keeps the sums from holding with a kind
  // of outcome that didn't occur; the row without a passage provides the skipped one.
  ok(
    '8o. ★★ the counts add up, and each kind of outcome came about',
    asked + skipped === requested &&
      placed + ambiguous + unplaceable + declined === answered &&
      Math.min(skipped, placed, ambiguous, unplaceable, declined) >= 1,
    outcome,
  );
}

async function checkPlacedAnswer({ ok }: Recorder, rows: Rows): Promise<void> {
  const { candidates } = await rowWith(rows.placed);
  // Looks for a candidate that is a long piece of the answer. `PLACEABLE` has 69 characters, so a
  // span of more than 40 covers over half of it, and a short shared phrase doesn't pass for the
  // sentence.
  const sentence = candidates.find(({ quote }) => quote.length > 40 && PLACEABLE.includes(quote));
  ok('8i. ★★ a row that offered no span now offers one', candidates.length >= 1, candidates);
  ok(
    '8h. ★★ what it offers is the text of the book, not the answer',
    !!sentence && candidates.every((span) => isBookText(span) && span.quote !== PADDED),
    candidates,
  );
  // With no such sentence the choice is empty. 8h has failed by then, and 8j fails too, because no
  // citation can match an undefined quote.
  const accepted = acceptCitationReviewSpans(rows.placed, sentence ? [sentence] : []);
  const cited = factOf('Packet', 'psychology')?.evidence;
  ok(
    '8j. ★★ a person can make it the citation of the fact',
    accepted.ok &&
      cited?.length === 1 &&
      cited.every(
        ({ locator, quote, charStart }) =>
          locator === 'recovered' && quote === sentence?.quote && charStart === sentence.charStart,
      ),
    pairs({ accepted, cited }),
  );
}

/**
 * Each entry gives the label, the row, the answer that should be stored and the number of places
 * offered. The absent answer shows that storing and offering are separate: the words are kept
 * although no place was found for them.
 */
async function checkOtherAnswers({ ok }: Recorder, rows: Rows): Promise<void> {
  for (const [label, id, answer, offered] of [
    ['8k. ★★ an answer that stands twice offers both places', rows.ambiguous, AMBIGUOUS, 2],
    ['8l. ★★ one that is not in the book is kept and offers none', rows.absent, ABSENT, 0],
    ['8m. ★ a model that finds nothing offers none', rows.declined, null, 0],
  ] as const) {
    const { rescanClaim, candidates } = await rowWith(id);
    ok(
      label,
      rescanClaim === answer && candidates.length === offered && candidates.every(isBookText),
      pairs({ rescanClaim, candidates }),
    );
  }
  // A null `rescanClaim` also describes a row that was not asked about. The list of attempts tells
  // the two apart: one entry with a null claim means that this model was asked and found nothing.
  const attempts = (await rowWith(rows.declined)).rescanAttempts;
  ok(
    '8m1. ★★ that it found nothing is recorded',
    attempts.length === 1 &&
      attempts.every(({ model, claim, provider }) => model === MODEL_V1 && claim === null && provider === KEYED),
    attempts,
  );
  const { verdict, rescanClaim } = await rowWith(rows.setAside);
  ok(
    '8p. ★★ a row that was set aside is left alone',
    verdict === 'set_aside' && rescanClaim === null,
    pairs({ verdict, rescanClaim }),
  );
}

/**
 * Repeats the pass with the same model, then with a newer one. The repeat must find nothing to
 * ask, while the newer model gets the rows again.
 */
async function checkLaterPasses({ ok }: Recorder, rows: Rows): Promise<void> {
  const again = scriptedRescan({ model: MODEL_V1, answer: rows.answer });
  const repeat = await again.run();
  // Collected after the repeat: the rows that this model has answered are gone from the list, and
  // the one without a passage is still in it.
  const left = collectRescanRequests({ notScannedBy: MODEL_V1 }).map(({ id }) => id);
  ok(
    '8r. ★★★ a model is not asked again about a row that it has answered',
    again.calls.length === 0 &&
      repeat.asked === 0 &&
      repeat.answered === 0 &&
      !rows.readable.some((id) => left.includes(id)),
    repeat,
  );
  // As nothing was asked, the skipped rows must be the whole batch.
  ok(
    '8r1. ★★ a row that could not be asked about stays marked',
    repeat.skipped >= 1 && repeat.skipped === repeat.requested && left.includes(rows.unreadable),
    repeat,
  );

  // The placed row is asked about again although its span was accepted in the first pass; 8t
  // expects a second attempt on it.
  const newer = scriptedRescan({ model: MODEL_V2, answer: rows.answer, at: SECOND_DAY });
  const second = await newer.run();
  ok(
    '8s. ★★★ another model is asked about the same rows',
    second.ran && newer.calls.length === 1 && newer.calls.flat().length >= 4 && second.answered >= 4,
    second,
  );
  // Each attempt becomes its model and time, so one comparison covers the models, the times and
  // the order.
  const attempts = (await rowWith(rows.placed)).rescanAttempts;
  ok(
    '8t. ★★★ both answers are kept, in the order in which they came',
    attempts.map(({ model, at }) => `${model} ${at}`).join() === `${MODEL_V1} ${FIRST_DAY},${MODEL_V2} ${SECOND_DAY}` &&
      attempts[0]?.claim === PLACEABLE,
    attempts,
  );
  // Stripping trailing digits, dots and hyphens leaves one family name for both models. Two
  // different full names beside one family show that the version was kept.
  const models = attempts.map(({ model }) => model);
  ok(
    '8t1. ★★ a model is known by its version, not by its provider or its family',
    !models.some(isAiProvider) &&
      new Set(models).size === 2 &&
      new Set(models.map((model) => model.replace(/[\d.-]+$/, ''))).size === 1,
    models,
  );

  // The same row and model as in the first pass, with other words and a later time. The call must
  // report false, and the first claim must stay in place.
  const recorded = recordCitationRescan({
    rowId: rows.placed,
    model: MODEL_V1,
    claim: 'a second bite at the same question',
    provider: KEYED,
    at: '2026-08-14T00:00:00.000Z',
  });
  const kept = (await rowWith(rows.placed)).rescanAttempts;
  ok(
    '8u. ★★ a second answer of one model is refused',
    !recorded && kept.length === 2 && kept[0]?.claim === PLACEABLE,
    pairs({ recorded, kept }),
  );
  // Both models gave the same doubled sentence for the ambiguous row. That makes four finds, two
  // places from each model, which must be offered as two spans.
  const declines = (await rowWith(rows.declined)).rescanAttempts.map(({ claim }) => claim);
  const offered = (await rowWith(rows.ambiguous)).candidates.length;
  ok(
    '8v. ★★★ every decline is kept, and a place that two models found is offered once',
    declines.length === 2 && declines.every((claim) => claim === null) && offered === 2,
    pairs({ declines, offered }),
  );
  // The repeat asked no model and so must add no question; the single one has to come from the
  // newer run and name its model.
  const spends = [...again.spendQuestions, ...newer.spendQuestions];
  ok(
    '8w. ★★★ the author is told which model will be billed, and only when one is asked',
    spends.length === 1 && spends.every((question) => /billed/i.test(question) && question.includes(MODEL_V2)),
    spends,
  );
}

/**
 * Covers two ways in which a run stops although rows are waiting: the author declines the cost, or
 * the chosen provider can't run.
 */
async function checkRefusals({ ok }: Recorder, rows: Rows, fixture: Fixture): Promise<void> {
  const model = 'gate-scanner-6';
  const unpaid = scriptedRescan({ model, answer: rows.answer, declines: 'spend' });
  const stopped = await unpaid.run();
  // If the refused run had used up a row for this model, the filtered list would be shorter than
  // the full list of requests.
  ok(
    '8x. ★★★ a no to the spending asks no model and uses up no row',
    unpaid.spendQuestions.length === 1 &&
      unpaid.calls.length === 0 &&
      !stopped.ran &&
      stopped.reason === 'cancelled' &&
      collectRescanRequests({ notScannedBy: model }).length === collectRescanRequests().length,
    stopped,
  );

  // A newly marked row without any answer, so that a null `rescanClaim` after the refusal shows
  // that the run didn't touch it.
  const fresh = judged('fresh', 'occupation', fixture);
  // The tiers are stored, the provider is chosen and then the tiers are deleted. This leaves a
  // stored choice without its models, and 8e0 confirms that the resolution was overridden and that
  // there is a refusal to show.
  setModelTiers(LOCAL, TIERS);
  setIngestProvider(LOCAL);
  deleteSetting(modelTiersMetaKey(LOCAL));
  const resolution = resolveIngestProviderDetailed();
  const refusal = ingestChoiceRefusal(resolution);
  ok(
    '8e0. CONTROL ★ the provider that the author chose cannot run',
    resolution.overridden && resolution.storedChoice === LOCAL && !!refusal,
    resolution,
  );
  const overridden = scriptedRescan({ model: MODEL_V1, answer: rows.answer });
  // The message thrown must equal the refusal computed above, and the scripted model must have
  // received no call.
  const thrown = await thrownBy(overridden.run);
  ok(
    '8e. ★★ the run is refused in the words of Settings, and no other provider reads the book',
    thrown === refusal && overridden.calls.length === 0 && (await rowWith(fresh)).rescanClaim === null,
    pairs({ thrown, calls: overridden.calls.length }),
  );
}

/**
 * The provider is set before the first group because the runs resolve it from the settings. The
 * network check stands at the end, where `requests` covers all four groups.
 */
export function runRescanAssertions(recorder: Recorder, fixture: Fixture): Promise<void> {
  console.log('  ── §8 the re-scan lane (30-08 Task 3) ──');
  return withOfflineProviders(async (requests) => {
    const rows = await markRows(fixture);
    setModelTiers(KEYED, TIERS);
    setIngestProvider(KEYED);
    await checkBeforeAnyAnswer(recorder, rows);
    await checkFirstPass(recorder, rows);
    await checkLaterPasses(recorder, rows);
    await checkRefusals(recorder, rows, fixture);
    recorder.ok('8q. ★ nothing reached the network', requests.length === 0, requests);
  });
}
