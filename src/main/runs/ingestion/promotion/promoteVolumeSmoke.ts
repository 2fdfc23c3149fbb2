/*
 * Checks that the counts a promotion announces beforehand, takes and reports afterwards agree with
 * each other. An empty run comes first, then a mixed batch, a candidate sent back to pending, the
 * canon rules for disagreeing claims, and finally a candidate that fails. All steps share one
 * series and one candidate queue, and several of them expect an empty batch, so their order
 * matters. Four of the run summaries are kept and reduced by `summaryShape` to short strings,
 * which are compared with fixed ones at the end.
 */
import { CANDIDATE_TYPES } from '../../../../shared/types/ingestion/extraction';
import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { setFactCanonical, upsertFact } from '../../../db/queries/facts/bibleFacts';
import { getCandidate, updateCandidateStatus } from '../../../db/queries/ingestion/candidates';
import { getCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { acceptProposedFact } from '../../../services/ingestion/inference/factAcceptance';
import {
  hasPromotionAdapter,
  promotePreflight,
  runPromotion,
  UNPROMOTABLE_TYPES,
} from '../../../services/ingestion/promotion';
import { createCharacter } from '../../../services/records/characters/characters';
import { CLOSINGS } from '../../kit/closings';
import { pairs, type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { revealed, withSeriesAndGraph } from '../kit';
import { type Source, seedSource } from './sources';

const PROSE = 'Ambrose Brannock is a barista in this telling.\nTobias Penhallow is a retired army surgeon.\n';

/**
 * Listed in the order the summaries are collected: the empty run, the mixed batch, its re-run, and
 * the failing candidate.
 */
const EXPECTED_SHAPES = [
  'nothing-to-promote',
  'promoted-2+has-permanent-residue',
  'nothing-to-promote',
  'promoted-0+has-retryable-failures',
];

/**
 * Permanent skips and retryable errors are separate parts, joined by a plus sign, so one can't
 * hide the other. With a batch of 5, 2 promoted, 3 skipped and no errors, the result is
 * `promoted-2+has-permanent-residue`. An empty batch returns early; otherwise 0 promoted of 0
 * would read as `all-promoted`.
 */
function summaryShape({ batchSize, promoted, skipped, errors }: PromotionSummary): string {
  if (batchSize === 0) return 'nothing-to-promote';
  const share = promoted === batchSize ? 'all-promoted' : `promoted-${promoted}`;
  return [share, skipped > 0 && 'has-permanent-residue', errors.length > 0 && 'has-retryable-failures']
    .filter(Boolean)
    .join('+');
}

/**
 * The key count matters as much as the two numbers: a third type among the skips would pass
 * unnoticed without it.
 */
const isResidue = (counts: Record<string, number>): boolean =>
  counts.chapter_state === 2 && counts.dialog === 1 && Object.keys(counts).length === 2;

/**
 * Builds a batch of five, two characters that can promote and three candidates that can't, then
 * compares the pre-flight, the run and a second run. Both summaries are returned for the final
 * comparison of shapes.
 */
async function checkCounts({ ok }: Recorder, graph: GraphClient, { propose }: Source) {
  propose(
    'character',
    'Ambrose Brannock',
    { occupation: 'barista' },
    revealed('occupation', 'Ambrose Brannock is a barista'),
  );
  propose(
    'character',
    'Tobias Penhallow',
    { occupation: 'retired army surgeon' },
    revealed('occupation', 'a retired army surgeon'),
  );
  // The ids are kept so that the resting state of these three can be read after the second run.
  const residue = [
    propose('chapter_state', 'Chapter 1 state', { chapterNumber: 1 }),
    propose('chapter_state', 'Chapter 2 state', { chapterNumber: 2 }),
    propose('dialog', 'Brannock line', { text: 'Quite.' }),
  ];
  // Must be taken before the run, which empties the queue. It should show 5 in the batch and 2
  // promotable.
  const preflight = promotePreflight();
  ok(
    "1. ★★ AC-1 — the pre-flight batch equals the run's batch, and counts ONLY unpromoted approved rows",
    preflight.batchSize === 5 && preflight.promotable === 2,
    pairs(preflight),
  );
  const first = await runPromotion(graph);
  ok(
    '1b. ★★ AC-1 — the number the pre-flight showed is the number the run took',
    preflight.batchSize === first.batchSize,
    pairs({ preflight: preflight.batchSize, run: first.batchSize }),
  );
  // The inequality demands that exactly one side holds for each type: either it has an adapter or
  // it is listed as unpromotable. The joined string then pins the list's content and order, and
  // each listed type needs a reason in the pre-flight.
  ok(
    '2. ★ UNPROMOTABLE_TYPES is DERIVED from ADAPTERS — every registered type promotes, every other does not',
    CANDIDATE_TYPES.every((type) => hasPromotionAdapter(type) !== UNPROMOTABLE_TYPES.includes(type)) &&
      UNPROMOTABLE_TYPES.join() === 'chapter_state,dialog' &&
      UNPROMOTABLE_TYPES.every((type) => preflight.reasons[type]),
    pairs({ unpromotable: UNPROMOTABLE_TYPES }),
  );
  const { skipped, skippedByType: byType, skippedReasons: reasons } = first;
  ok(
    '3. ★★ AC-4 — skippedByType SUMS to skipped and names chapter_state(2) + dialog(1), each with a reason',
    skipped === 3 && isResidue(byType) && !!reasons.chapter_state && !!reasons.dialog,
    pairs({ skipped, byType, reasons }),
  );
  ok(
    '3b. AC-2 — the pre-flight named the SAME residue BEFORE anything was written',
    isResidue(preflight.unpromotable),
    preflight.unpromotable,
  );
  // The second run finds 0 candidates, as the characters are promoted and the residue is
  // `blocked`. A null `promotedAt` shows that blocked rows were set aside without being counted as
  // promoted.
  const second = await runPromotion(graph);
  const rows = residue.map(getCandidate);
  ok(
    '3c. ★ "will not change on a re-run" is TRUE — the residue reached a terminal, REVERSIBLE resting state and is no longer offered',
    second.batchSize === 0 &&
      second.promoted === 0 &&
      rows.every((row) => row?.status === 'blocked' && row.promotedAt === null) &&
      promotePreflight().batchSize === 0,
    pairs({ batch: second.batchSize, rows }),
  );
  return { first, second };
}

/**
 * Follows one candidate from promoted to pending to approved again. Its stamp has to stay
 * unchanged throughout, since that is what keeps it out of another batch.
 */
async function checkBackToPending({ ok }: Recorder, graph: GraphClient, { propose }: Source): Promise<void> {
  const id = propose('character', 'Mrs Ormsby', { occupation: 'landlady' });
  await runPromotion(graph);
  // Read before the status changes, so that both later readings can be compared with the same
  // stamp.
  const promotedAt = getCandidate(id)?.promotedAt;
  updateCandidateStatus(id, 'pending');
  const after = getCandidate(id);
  ok(
    '5. ★ AC-5 — a promoted candidate returns to Pending with promoted_at AND its bible row intact',
    !!promotedAt &&
      after?.status === 'pending' &&
      after.promotedAt === promotedAt &&
      getCharacterProfile('Mrs Ormsby')?.occupation === 'landlady',
    after,
  );
  // Approved once more, only its stamp keeps it out.
  updateCandidateStatus(id, 'approved');
  const preflight = promotePreflight();
  ok(
    '5b. ★ and it does NOT become promotable again — the gate still excludes it (no double write)',
    preflight.batchSize === 0 && preflight.promotable === 0 && getCandidate(id)?.promotedAt === promotedAt,
    pairs(preflight),
  );
}

async function checkCanon({ ok }: Recorder, graph: GraphClient, { documentId }: Source): Promise<void> {
  const subjectRef = 'Crispin Brannock';
  await createCharacter(graph, { name: subjectRef, occupation: 'government official' });
  // The prose opens with `Ambrose`, seven characters long, so the quote runs from 0 up to 7.
  const evidence = [{ documentId, quote: 'Ambrose', charStart: 0, charEnd: 7 }];
  const claim = (field: string, assertedValue: string, inCanon: boolean) =>
    upsertFact({
      subjectKind: 'character',
      subjectRef,
      field,
      assertedValue,
      origin: 'revealed',
      confidence: 'high',
      inCanon,
      evidence,
    });
  claim('occupation', 'government official', true);
  // This claim disagrees with the canon one just made on the same field. The result must carry the
  // new value and a lowered mark, not the new value with the old one's canon standing.
  const occupation = claim('occupation', 'a clerk, in this telling', false);
  ok(
    '6. ★★ AC-6/AC-7 CANON_NOT_INHERITED — a disagreeing non-canon claim LOWERS in_canon instead of inheriting it',
    !occupation.inCanon && !occupation.ratified && occupation.assertedValue === 'a clerk, in this telling',
    occupation,
  );
  // The same clash as for occupation, except that a human has set the canon mark in between. That
  // one difference must keep `build` in canon.
  setFactCanonical(claim('build', 'stout', true).id, true, 'human');
  const build = claim('build', 'wiry, in this telling', false);
  ok(
    '6b. ★★ 20-08 KEPT — a fact whose canon a HUMAN set is NOT lowered (the rule is narrow, not blunt)',
    build.inCanon,
    build,
  );

  const { id } = upsertFact({
    subjectKind: 'scene',
    subjectRef: 'a scene the tool cannot write',
    field: 'setting',
    assertedValue: 'Lantern Row',
    origin: 'inferred',
    confidence: 'medium',
    reasoning: 'the passage places them at home',
    inCanon: false,
  });
  const answer = await acceptProposedFact(graph, id);
  // An acceptance gives an empty reason, so the next check also fails if the scene fact is
  // accepted rather than refused.
  const reason = answer.accepted ? '' : (answer.reason ?? '');
  ok(
    '7. ★ AC-6 — the refusal names the KIND and WHERE to go instead, not merely that it refused',
    reason.includes('scene') && /scenes surface/i.test(reason),
    reason || '(no reason)',
  );
}

async function check(recorder: Recorder, graph: GraphClient): Promise<string> {
  const { ok } = recorder;
  // Has to come before anything is seeded, while the queue is still empty.
  const { batchSize } = promotePreflight();
  const empty = await runPromotion(graph);
  ok(
    '4a. an empty batch pre-flights as 0 and runs as "nothing to promote"',
    batchSize === 0 && empty.batchSize === 0 && empty.promoted === 0,
    pairs({ preflight: batchSize, run: empty.batchSize }),
  );
  const source = seedSource('Returning chapter', PROSE, { hand: 'author' });
  const { first, second } = await checkCounts(recorder, graph, source);
  await checkBackToPending(recorder, graph, source);
  await checkCanon(recorder, graph, source);

  // A character without a name is the candidate meant to fail. It comes last because the earlier
  // steps expect batches that it would disturb.
  source.propose('character', '');
  const failing = await runPromotion(graph);
  const { errors, errorsByType, skippedByType } = failing;
  ok(
    '4b. ★ a failing candidate is an ERROR (retryable, named by type), never folded into the skips',
    errors.length === 1 &&
      errors[0]?.candidateType === 'character' &&
      errorsByType.character === 1 &&
      !skippedByType.character,
    pairs({ errors, errorsByType }),
  );
  // The order must match `EXPECTED_SHAPES`, since the two lists are joined and compared as single
  // strings.
  const shapes = [empty, first, second, failing].map(summaryShape);
  ok(
    '4. ★★ AC-4 — nothing / promoted-some+residue / post-resting-state / retryable-failure each produce their OWN summary shape, pinned by value',
    shapes.join() === EXPECTED_SHAPES.join(),
    pairs({ shapes, expected: EXPECTED_SHAPES }),
  );
  return `PROMOTE-VOLUME ${first.promoted} promoted / ${first.skipped} permanent — all assertions PASS`;
}

const OPTIONS: SelfCheckOptions = {
  name: 'PROMOTE-VOLUME',
  banner: 'PROMOTE-VOLUME smoke — the promote round-trip says what it will do, and what it did (27-07)',
  closing: CLOSINGS.ownLine,
};

/** A promotion takes what its count said, and tells what can never promote from what failed this time. */
export const runPromoteVolumeSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) => withSeriesAndGraph((graph) => check(recorder, graph)));
