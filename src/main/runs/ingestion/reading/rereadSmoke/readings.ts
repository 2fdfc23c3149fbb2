/*
 * Checks that a stored reading is reused only for the models that made it, and that one model's
 * pending proposals survive the readings of another. Most checks follow one pattern: make a sheet,
 * read under its prior key, then compare the chunks asked with the sheet or with the worthy
 * chunks. The prior key must stay the same throughout, since a moved key would be a reason of its
 * own to read again. checkRereadings hands its last two readings on to checkClearingByModel.
 */
import { groupBy } from '../../../../../shared/common/groupBy';
import {
  deletePendingCandidatesForModels,
  getCandidate,
  listCandidatesByDocument,
  updateCandidateStatus,
} from '../../../../db/queries/ingestion/candidates';
import { readBankedExtractions } from '../../../../db/queries/ingestion/ingestionChunks';
import { sha256 } from '../../../../files/sha256';
import { bankKeyFor, canReuseExtraction } from '../../../../services/ingestion/reuse';
import type { Recorder } from '../../../kit/selfCheck';
import { A, B, C, type Ledger, pendingOf, readWith, setUp, sheetFor, storedKeys } from './fixture';

/** A reading belongs to the models that made it. */

type Reading = Awaited<ReturnType<typeof readWith>>;

/**
 * Supplies the detail for a failed check, as pairs such as run-model-a-1f3c9e and 12.
 */
function pendingByRun({ documentId }: Ledger): [string, number][] {
  const pending = listCandidatesByDocument(documentId).filter(({ status }) => status === 'pending');
  return [...groupBy(pending, ({ runId }) => runId ?? '(none)')].map(([runId, rows]) => [runId, rows.length]);
}

/**
 * Models A, B and C read the same ledger in turn under one prior, so only the change of model can
 * explain why each is asked for everything.
 */
async function checkThreeModels({ ok }: Recorder, one: Ledger) {
  const worthy = one.worthy.length;
  const sheetA = await sheetFor(one.file, A);
  const a = await readWith(one, A, sheetA);
  ok('1  model A reads every worthy chunk on a first pass', a.asked === worthy, `asked ${a.asked}`);
  const approved = listCandidatesByDocument(one.documentId).find(({ runId }) => runId === a.runId)?.id ?? '';
  updateCandidateStatus(approved, 'approved');
  // Counted after the approval, because an approved proposal is no longer pending: from 12
  // proposals, 11 would remain to be compared later.
  const before = pendingOf(a);

  const sheetB = await sheetFor(one.file, B);
  // If A's reading had moved the prior, B would read everything for that reason, and 2b would say
  // nothing about the model.
  ok('2a  A’s names and the approval of one have not moved the prior', sheetB.priorKey === sheetA.priorKey);
  const b = await readWith(one, B, sheetB);
  ok('2b  model B reads every worthy chunk', b.asked === worthy, `asked ${b.asked} of ${worthy}`);

  // Made after B's reading and before C's, so its request count is a forecast that 2e can hold
  // against what C is really asked.
  const sheetC = await sheetFor(one.file, C);
  const { priorKey, extractRequests, extractAnotherModel, priorChanged, readerModels } = sheetC;
  ok(
    '2c  the prior has not moved since B’s read (the precondition the defect needs)',
    storedKeys(one) === priorKey,
    `stored ${storedKeys(one)} · now ${priorKey}`,
  );
  const c = await readWith(one, C, sheetC);
  ok('2d  ★ model C reads every worthy chunk itself', c.asked === worthy, `asked ${c.asked} of ${worthy}`);
  ok(
    '2e  the sheet priced C exactly as the pipeline ran it (one predicate)',
    extractRequests === c.asked,
    `sheet ${extractRequests} · pipeline ${c.asked}`,
  );
  ok(
    '2f  and says why: the stored reading was made by another model',
    extractAnotherModel === worthy,
    `extractAnotherModel=${extractAnotherModel}`,
  );
  // The three tiers hold the same model, and the sheet lists it once, so the joined names equal C
  // alone.
  ok(
    '2g  and never tells her the bible moved (it did not)',
    !priorChanged && readerModels.join() === C,
    `priorChanged=${priorChanged} readers=${readerModels}`,
  );
  // Each reading may replace pending rows, but only those of its own model. Otherwise A's count
  // would have dropped when B or C read.
  ok(
    '3a  ★ Q-6: model A’s pending proposals survive B’s and C’s reads',
    pendingOf(a) === before,
    `A pending ${before} → ${pendingOf(a)}`,
  );
  ok('3b  B’s and C’s proposals are there beside them', pendingOf(b) > 0 && pendingOf(c) > 0, pendingByRun(one));
  ok('3c  the approved proposal is untouched', getCandidate(approved)?.status === 'approved');
  return { a, b, sheetC };
}

/** Answers the two readings that are pending in the end, but for model C's. */
export async function checkRereadings(recorder: Recorder, one: Ledger): Promise<{ a: Reading; b: Reading }> {
  const { ok } = recorder;
  const { a, b, sheetC } = await checkThreeModels(recorder, one);
  // C has read last by now, so A can only be spared if its own earlier reading is still found
  // behind the later ones.
  const sheet = await sheetFor(one.file, A);
  const againA = await readWith(one, A, sheet);
  ok(
    '4a  model A reading again under the same prior is asked for nothing',
    againA.asked === 0,
    `asked ${againA.asked}`,
  );
  ok(
    '4b  and its sheet says so',
    sheet.extractRequests === 0 && sheet.extractAnotherModel === 0,
    `requests ${sheet.extractRequests} · another ${sheet.extractAnotherModel}`,
  );
  const againC = await readWith(one, C, sheetC);
  ok(
    '4c  model C reading again is asked for nothing (its own reading is found beside the others)',
    againC.asked === 0,
    `asked ${againC.asked}`,
  );

  const before = pendingOf(b);
  // Forcing skips the reuse that 4a has just shown, so A proposes everything again under a new
  // run. Its old pending rows must go, or each title would stand there twice.
  const forced = await readWith(one, A, sheet, { force: true });
  ok(
    '5a  a forced re-read by A replaces A’s own pending proposals (never doubled)',
    pendingOf(a) === 0 && pendingOf(forced) > 0,
    pendingByRun(one),
  );
  ok('5b  and keeps B’s', pendingOf(b) === before, `B pending ${before} → ${pendingOf(b)}`);
  // The forced reading takes the place of A's first one, whose run has no pending rows left to
  // clear.
  return { a: forced, b };
}

export async function checkUnrecordedReading({ ok }: Recorder, folder: string): Promise<void> {
  const legacy = await setUp(folder, 'legacy');
  // Without a run, neither a run id nor reader models reach the extraction, so nothing says which
  // model made the reading.
  await readWith(legacy, A, await sheetFor(legacy.file, A), { withRun: false });
  const sheet = await sheetFor(legacy.file, B);
  ok('6·  precondition: the prior has not moved since the unrecorded read', storedKeys(legacy) === sheet.priorKey);
  const { asked } = await readWith(legacy, B, sheet);
  ok('6a  a reading with no recorded model is reused as before', asked === 0, `asked ${asked}`);
  // The two counts belong together: the chunks are listed as made by an unknown model, yet cost no
  // request because they are reused.
  ok(
    '6b  and the sheet counts it as unknown, never as this model’s',
    sheet.extractUnknownModel === legacy.worthy.length && sheet.extractRequests === 0,
    `unknown ${sheet.extractUnknownModel} · requests ${sheet.extractRequests}`,
  );
}

export async function checkBankedAnswers({ ok }: Recorder, folder: string): Promise<void> {
  const bank = await setUp(folder, 'bank');
  const sheet = await sheetFor(bank.file, A);
  // Turns the outcome into a flag: true if the reading threw, false if it ran to the end. The
  // limit of 2 is also the number of answers that must be banked.
  const died = await readWith(bank, A, sheet, { throwAfter: 2 }).then(
    () => false,
    () => true,
  );
  // The bank key is built from the prior key and the models. The prior is the same in both
  // lookups, so only the model can separate A's answers from B's.
  const bankedFor = (model: string): number =>
    readBankedExtractions(bank.worthy, bankKeyFor(sheet.priorKey, [model])).size;
  ok(
    '7a  A’s interrupted read banked its answers under A',
    died && bankedFor(A) === 2,
    `died=${died} banked=${bankedFor(A)}`,
  );
  ok('7b  none of them is visible to B', bankedFor(B) === 0);
  // The sheet was made for A, but readWith takes only the prior key from it, so B reads under the
  // very prior that A's banked answers carry.
  const { asked } = await readWith(bank, B, sheet);
  ok(
    '7c  ★ B asks its model for every worthy chunk (nothing of A’s replayed)',
    asked === bank.worthy.length,
    `asked ${asked} of ${bank.worthy.length}`,
  );
}

export function checkClearingByModel({ ok }: Recorder, one: Ledger, { a, b }: { a: Reading; b: Reading }): void {
  // Both counts are taken before the deletion, which changes what pendingOf answers afterwards.
  const [ofA, ofB] = [pendingOf(a), pendingOf(b)];
  // The model was recorded in lower case, so the capitals test that case is ignored. The chunk ids
  // keep the deletion to this ledger.
  const cleared = deletePendingCandidatesForModels(one.worthy, ['MODEL-A']);
  ok(
    '8a  the model-scoped clear removes only that model’s pending rows (case-insensitive)',
    cleared === ofA && ofB > 0 && pendingOf(a) === 0 && pendingOf(b) === ofB,
    `cleared ${cleared} · A ${ofA}→${pendingOf(a)} · B ${ofB}→${pendingOf(b)}`,
  );
}

export function checkReuseDecision({ ok }: Recorder): void {
  // Hash and prior key both match what is asked for below, so the decision can turn on the models
  // alone.
  const chunk = { text: 'x', chunkHash: sha256('x'), extractedPriorKey: 'k' };
  const decide = (producer: string[], readerModels: string[]): string =>
    canReuseExtraction(chunk, { priorKey: 'k', hasCandidates: true, readerModels, producers: [producer] }).reason;
  // Both sides have haiku, but the producer also used sonnet, which this run does not have. One
  // common model is therefore not enough.
  const shared = decide(['haiku', 'sonnet'], ['haiku', 'opus']);
  ok('9a  a shared triage model is not the same reading', shared === 'another-model', shared);
  // Here haiku and sonnet both appear among the three readers. That opus was not called, as when
  // nothing needed escalation, does not make it another model's reading.
  ok(
    '9b  a run that called fewer of this run’s tiers is this model’s reading',
    decide(['haiku', 'sonnet'], ['haiku', 'sonnet', 'opus']) === 'reused',
  );
  // With no readers to compare, the models play no part, and the matching hash and prior key
  // settle it.
  ok('9c  no reader named ⇒ the pre-86 answer', decide(['haiku'], []) === 'reused');
}
