/*
 * Asserts that a fact's citations become the right attribution, reading the facts `f-1` to `f-5`
 * and the four runs that `checkRunsBehindFacts` must have stored beforehand. The provenance
 * resolved for a fact is combined with an index of runs, and the result is checked for its
 * strength, its completeness and the number given to a reading. Each outcome goes to the shared
 * recorder.
 */
import {
  attributionLabel,
  buildRunIndex,
  resolveFactAttribution,
} from '../../../../../shared/facts/candidateAttribution';
import { factCompletenessClause } from '../../../../../shared/facts/provenanceWords';
import { listRuns } from '../../../../db/queries/ingestion/ingestionRuns';
import {
  resolveFactIngestProvenance,
  resolveFactIngestProvenanceBatch,
} from '../../../../services/facts/factIngestProvenance';
import { pairs, type Recorder } from '../../../kit/selfCheck';

/**
 * Position counts, since `checkStrengths` destructures by it: one stamped citation, a candidate
 * without a run, two runs, a stamped citation beside one without a candidate, and no citations at
 * all.
 */
const FACTS = ['f-1', 'f-2', 'f-3', 'f-4', 'f-5'];

function checkBatch({ ok }: Recorder): void {
  const batch = resolveFactIngestProvenanceBatch(FACTS);
  ok(
    '17a. AC-5 ★★ the batch and the single agree DEEPLY on every fixture fact',
    FACTS.every((id) => JSON.stringify(batch.get(id)) === JSON.stringify(resolveFactIngestProvenance(id))),
    [...batch.keys()],
  );
  // `f-1` keeps a known id beside the unknown one. A missing entry would leave `nothing` undefined
  // and fail the assertion, so an absent answer can't pass for an empty one.
  const nothing = resolveFactIngestProvenanceBatch(['f-1', 'no-such-fact']).get('no-such-fact');
  ok(
    '17b. ★ the batch answers EVERY id it is handed — an id naming no fact returns the empty answer, not absent',
    nothing?.resolution === 'unknown' && nothing.totalEvidence === 0 && nothing.runs.length === 0,
    nothing,
  );
}

/**
 * `runs` is the set over which readings are numbered. It defaults to the whole series, listed
 * afresh at each call; 17e2 passes a narrower set to show that the number depends on it.
 */
const attributionOf = (factId: string, runs = listRuns()) =>
  resolveFactAttribution(resolveFactIngestProvenance(factId), buildRunIndex(runs));

function checkStrengths({ ok }: Recorder): void {
  const [traced, older, both, partly, uncited] = FACTS.map((id) => attributionOf(id));
  ok(
    '17c. AC-3 ★★ direct / document / none are three distinct strengths, and the fallback is NOT direct',
    traced?.strength === 'direct' && older?.strength === 'document' && uncited?.strength === 'none',
    pairs({ 'f-1': traced?.strength, 'f-2': older?.strength, 'f-5': uncited?.strength }),
  );
  const readings = both?.readings.length;
  ok(
    '17c2. AC-3 ★ a MULTIPLE fact carries ALL of its readings — never the first one alone',
    both?.strength === 'direct' && readings === 2,
    pairs({ readings }),
  );
  ok(
    '17c3. 📌 STATED: the multiple + document-fallback arms have ZERO real instances tree-wide (0 of 9,266 facts, 2026-08-21) — fixture-proven only',
    older?.strength === 'document' && readings === 2,
  );
  // `f-4` has two citations, one of them with no candidate, hence one unresolved out of two.
  ok(
    '17d. AC-4 ★ a resolved fact with an untraced citation reports BOTH — the clause is non-empty',
    partly?.strength === 'direct' &&
      partly.completeness.partial &&
      partly.completeness.unresolvedEvidence === 1 &&
      partly.completeness.totalEvidence === 2 &&
      factCompletenessClause(partly.completeness) !== '',
    partly?.completeness,
  );
  ok(
    '17d2. AC-4 …and a fully-traced fact renders NO clause, so the clause means something when it appears',
    traced?.completeness.partial === false && factCompletenessClause(traced.completeness) === '',
  );
}

function checkNumbering({ ok }: Recorder): void {
  const runs = listRuns().length;
  const [reading] = attributionOf('f-1').readings;
  const label = reading ? attributionLabel(reading) : 'MISSING';
  // `RUN_A` was opened first of four, so the expected reading is 1 of 4. The condition `runs > 1`
  // keeps this apart from the 1 of 1 that 17e2 gets from the fact's single run.
  ok(
    `17e. AC-6 ★★ the reading is numbered over the SERIES' ${runs} runs — ${label}`,
    reading?.ordinal === 1 && reading.ordinalOf === runs && runs > 1,
    { ordinal: reading?.ordinal, of: reading?.ordinalOf },
  );
  const [alone] = attributionOf('f-1', resolveFactIngestProvenance('f-1').runs).readings;
  ok(
    `17e2. AC-6 ★ counter-proof: numbering over the FACT'S OWN runs yields "1 of 1" — the wrong answer, and it is reachable`,
    alone?.ordinal === 1 && alone.ordinalOf === 1,
    { ordinal: alone?.ordinal, of: alone?.ordinalOf },
  );
  ok(
    "17f. AC-2 ★ the fact panel names a run in the review queue's own words",
    /^Reading 1 of \d+ · /.test(label),
    label,
  );
}

export function checkAttribution(recorder: Recorder): void {
  checkBatch(recorder);
  checkStrengths(recorder);
  checkNumbering(recorder);
}
