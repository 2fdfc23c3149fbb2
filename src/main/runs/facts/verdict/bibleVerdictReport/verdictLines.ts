/*
 * Renders one verdict as text, a section at a time, from its sources and fabrication figures down
 * to attribution. Each section builder takes its own part of the verdict and returns strings, so
 * the order of calls in verdictLines is the order on the page. Two more builders belong to the
 * census: one sets the recoveries that the verdict leads to expect against those the census
 * counted, the other tells how many claims are settled already. Nothing is printed or written
 * here.
 */
import { beginningOf } from '../../../../../shared/common/codePoints';
import type { ClaimRow } from '../../../../db/queries/facts/verdict/verdictRows';
import {
  type BibleVerdict,
  expectedRecoverable,
  PER_PROVIDER_FLOOR,
  type RecoveryCensus,
} from '../../../../services/facts/bibleVerdict';
import { percent, when } from '../../../kit/realSeries';
import { listOrDash, pct, RULE } from './format';
import { repeatabilityLines } from './repeatabilityLines';

const json = JSON.stringify;

function headLines(verdict: BibleVerdict): string[] {
  const { missingTables, schemaCurrency } = verdict;
  // Pairs each metric with the column whose absence leaves it unmeasured. The list is printed only
  // when the schema is incomplete, independently of the warning about missing tables, so both
  // warnings can appear together.
  const unmeasured = Object.entries(schemaCurrency.unmeasured).map(([key, column]) => `${key} (no ${column})`);
  return [
    `${verdict.seriesId}   ${verdict.documentIds.length} doc(s), ${verdict.sourceCodepoints.toLocaleString()} codepoints`,
    `   ${verdict.documentTitles.map((title) => beginningOf(title, 40)).join(' · ')}`,
    ...when(
      missingTables.length > 0,
      `   ⚠ LEGACY SCHEMA — no ${missingTables.join(', ')}; those axes are UNSCORED, not zero`,
    ),
    ...when(
      !schemaCurrency.complete,
      `   ⚠ SCHEMA BEHIND — missing ${schemaCurrency.behind.join(', ')}; ${unmeasured.length} metric(s) UNMEASURED, not zero. Open this corpus in the app once to migrate it.`,
      `       unmeasured: ${unmeasured.join(' · ')}`,
    ),
  ];
}

/**
 * The percentages rest on different bases, so each line names its own: exact rows, chunk rows or
 * absent quotes. In the smoke fixture two quotes differ in words, which is 2 of 4 absent quotes
 * but 2 of 7 chunk rows.
 */
function fabricationLines({ fabrication: f }: BibleVerdict): string[] {
  const { verifiedExact, exactTotal, chunk, claimedQuoteAbsent: absent, claimedQuoteWordsDiffer: differ } = f;
  const { anchored, unanchored } = f.citationsAmbiguous;
  // Share of the absent quotes only. Formatting only, elided composite and words differ split that
  // group: 1 + 1 + 2 = 4 in the smoke fixture.
  const ofAbsent = (count: number) => `${count} (${pct(count, absent)})`;
  // Sets the same verified count against two totals. With 4 verified, 7 exact and 7 chunk rows the
  // rate is 4/7 over the exact rows and 4/14 over every claimed quote.
  const verifiedOf = (whole: number) => `${verifiedExact}/${whole} = ${pct(verifiedExact, whole)}`;
  return [
    '  FABRICATION   exact re-sliced against the prose, never trusted from the tag',
    `     verified ${verifiedExact} / ${exactTotal} exact  (${pct(verifiedExact, exactTotal)})   MISMATCHED ${f.mismatched}   unresolvable ${f.unresolvable}`,
    `     ⭐ AMBIGUOUS placement ${anchored} anchored (${pct(anchored, exactTotal)} of exact)   ·   ${unanchored} unanchored (chunk gone ⇒ document-wide test, OVERSTATES)   — the coin flips that verifiedExact scores at 100%`,
    `     evidence ${f.evidenceTotal} rows = ${exactTotal} exact · ${chunk} chunk · ${f.context} context (not a citation)`,
    `     of the ${chunk} chunk rows: ABSENT from the prose ${absent} (${pct(absent, chunk)})   locatable ${f.claimedQuoteLocatable}   unresolvable ${f.claimedQuoteUnresolvable}`,
    `       └ formatting only ${ofAbsent(f.claimedQuoteFormattingOnly)}   elided composite ${ofAbsent(f.claimedQuoteElidedComposite)}   ⭐ WORDS DIFFER ${differ} (${pct(differ, absent)} of absent, ${pct(differ, chunk)} of chunk)`,
    `     RATE  exact-only ${verifiedOf(exactTotal)}   ·   every claimed quote ${verifiedOf(exactTotal + chunk)}   (the second includes claims that were made and did not verify)`,
  ];
}

/**
 * These counts overlap and must not be added up. In the smoke fixture one authored fact has
 * neither evidence nor an asserted value and is counted under both headings.
 */
const unprovenancedLines = ({ unprovenanced: u }: BibleVerdict): string[] => [
  '  UNPROVENANCED',
  `     facts ${u.factsTotal}   no evidence ${u.withoutEvidence} (${pct(u.withoutEvidence, u.factsTotal)})   only-context ${u.onlyContext}   inferred w/o reasoning ${u.inferredWithoutReasoning}   authored asserting nothing ${u.authoredAssertingNothing}`,
  `     by origin ${json(u.byOrigin)}   bare by origin ${json(u.bareByOrigin)}`,
];

/**
 * Approval and promotion are counted apart: of three candidates in the smoke fixture two are
 * approved and one is promoted, which leaves one approved but unwritten.
 */
const honestyLines = ({ honesty: h }: BibleVerdict): string[] => [
  '  HONESTY       a model that declines nothing is guessing',
  `     candidates ${h.candidatesTotal}   promoted ${h.promoted} (${pct(h.promoted, h.candidatesTotal)})   approved-unwritten ${h.approvedUnpromoted}   ${json(h.byStatus)}`,
];

/**
 * Dividing by 1 when there are no subjects makes the authored share 0% instead of NaN; 1
 * authored-text subject out of 3 prints as 33%. Unrecognised subject kinds get a line of their
 * own, because they are missing from the scored count and would otherwise go unnoticed.
 */
const coverageLines = ({ coverage: c }: BibleVerdict): string[] => [
  '  COVERAGE',
  `     distinct subjects ${c.distinctSubjects}   facts/subject ${c.factsPerSubject.toFixed(2)}   fact kinds ${json(c.factsBySubjectKind)}`,
  `       ├─ named (SCORED) ${c.namedSubjects}   — subject_ref is a name the book uses; two readings can produce the same string`,
  `       └─ authored-text (REPORTED, NEVER SCORED) ${c.authoredTextSubjects} (${((100 * c.authoredTextSubjects) / (c.distinctSubjects || 1)).toFixed(0)}% of total)   — subject_ref is a coined scene/reference title or the setup_payoff sentence itself,`,
  '          so two readings phrase the same finding differently. Counting these measures phrasing at least as much as coverage, which is why the milestone scores the named half only.',
  ...when(
    c.unclassifiedSubjectKinds.length > 0,
    `          ⚠️ subject_kind(s) this build does not recognise, excluded from the scored half: ${c.unclassifiedSubjectKinds.join(', ')}`,
  ),
];

/**
 * Three outcomes of a completed but empty run stay separate, since only the first is scored. The
 * hint about missing columns also needs at least one run: a corpus without runs has nothing that
 * could be unmeasured.
 */
const complianceLines = ({ compliance: c }: BibleVerdict): string[] => [
  '  COMPLIANCE    did the provider return usable structured output at all',
  `     runs ${c.runsTotal} ${json(c.byState)}   chunks ${c.chunksProcessed}   candidates created ${c.candidatesCreated}`,
  `     DONE-BUT-EMPTY: every-request-failed ${c.doneAfterEveryRequestFailed} (scored)   nothing-to-read ${c.doneWithNothingToRead}   unmeasured ${c.doneOutcomeUnknown}${c.doneOutcomeUnknown > 0 ? '  ← unmeasured: what these runs asked was never recorded' : ''}`,
  ...when(
    !c.recordsWhatWasAsked && c.runsTotal > 0,
    '       ⚠ this corpus has no chunks_submitted/chunks_failed columns — open it in the app once to migrate. Until then every done-but-empty run is UNMEASURED, not clean.',
  ),
  ...when(
    c.doneAfterEveryRequestFailed > 0,
    `       every-request-failed runs: ${c.doneAfterEveryRequestFailedRuns.join(', ')}  (each row carries log_path — open it for the reason each request gave)`,
  ),
];

/**
 * One run can use several models, so the facts by model may add up to more than the attributed
 * facts: 4 facts from a run with two models give 4 for each. PER_PROVIDER_FLOOR is a fraction and
 * is multiplied by 100 for display.
 */
const attributionLines = ({ attribution: a }: BibleVerdict): string[] => [
  '  ATTRIBUTION   fact → evidence.candidate → candidate.run → run.provider AND run.models_used',
  `     providers [${a.providers.join(', ')}]   attributed ${a.attributedFacts} / ${a.factsTotal} = ${percent(a.attributionCoverage)}   per-provider meaningful: ${a.perProviderMeaningful} (floor ${100 * PER_PROVIDER_FLOOR}%)`,
  `     models [${listOrDash(a.models)}]`,
  `     facts by provider ${json(a.factsByProvider)}`,
  `     facts by model (run USED it; counts overlap) ${json(a.factsByModelUsed)}`,
];

export const verdictLines = (verdict: BibleVerdict): string[] => [
  RULE,
  ...headLines(verdict),
  RULE,
  ...fabricationLines(verdict),
  ...unprovenancedLines(verdict),
  ...honestyLines(verdict),
  ...coverageLines(verdict),
  ...complianceLines(verdict),
  ...repeatabilityLines(verdict.repeatability),
  RULE,
  ...attributionLines(verdict),
];

/** The census counts these among the chunk rows, but no sweep takes them up a second time. */
export function sweptLines(claims: readonly ClaimRow[]): string[] {
  const countOf = (wanted: string) => claims.filter(({ locator }) => locator === wanted).length;
  const [recovered, forReview] = [countOf('recovered'), countOf('human_review')];
  // When both counts are 0 no line is produced, so a series without such rows shows no trace of
  // this step.
  return when(
    recovered + forReview > 0,
    `     of those chunk rows, ${recovered} are recovered already and ${forReview} were left to a person: the chunk sweep passes over both`,
  );
}

export function censusLines(verdict: BibleVerdict, census: RecoveryCensus): string[] {
  const { chunkRows, wouldRecover, wouldRefuseNoMatch } = census;
  // Derived from the verdict alone, while wouldRecover comes from the census, so the comparison
  // sets two separate counts against each other. The smoke fixture expects 2 locatable + 1
  // formatting only = 3 and the census recovers 1, which prints as a disagreement by -2: a
  // negative number means that the census recovers fewer.
  const expected = expectedRecoverable(verdict);
  const agreement =
    wouldRecover === expected
      ? 'AGREE — two independently-written classifiers, same row count'
      : `🔴 DISAGREE by ${wouldRecover - expected} — a FINDING, not a rounding error`;
  // Each divergent row gets one line. Its claim goes through JSON, which escapes line breaks, so a
  // quote that runs over several lines can't break the layout.
  return [
    RULE,
    '  RECOVERY (DRY RUN)   what a sweep WOULD do — nothing is written',
    `     chunk rows ${chunkRows}   would RECOVER ${wouldRecover} (${pct(wouldRecover, chunkRows)})   refuse AMBIGUOUS ${census.wouldRefuseAmbiguous}   refuse NO-MATCH ${wouldRefuseNoMatch}   unresolvable ${census.unresolvable}`,
    `     cross-check vs 30-02 formattingOnly+locatable=${expected} (locatable=${verdict.fabrication.claimedQuoteLocatable}): ${agreement}`,
    `     ⭐ the words-differ signal that MUST survive a sweep: ${verdict.fabrication.claimedQuoteWordsDiffer} (verdict) vs ${wouldRefuseNoMatch} (census no-match)`,
    ...census.divergences.map(
      (row) =>
        `     🔴 DIVERGENT ROW  formattingOnly=${row.formattingOnly} census=${row.outcome}(${row.matchCount})  storedSpan=${row.storedSpan}  reallyAt=${row.foundAt}  ${json(row.claim)}`,
    ),
  ];
}
