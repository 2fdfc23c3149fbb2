/*
 * Words the outcome of an anchoring pass, from the single line after each ask to the closing
 * verdict. The functions are pure: they take a finished pass, return lines and leave printing and
 * exit codes to the caller. Counts come first, then the optional counterfactual tallies, then the
 * metric, and last the text for a void or a failed run. The counts describe where each value ended
 * up, while the metric compares some of them with the number of asks.
 */
import { FABRICATION_CEILING, seamStampLine } from '../../../../shared/disclosure/anchoring/metric';
import type {
  AnchorProgress,
  AnchorVerdict,
  CounterfactualRecord,
  ProseAnchorReport,
} from '../../../../shared/types/disclosure/anchoring';
import { when } from '../../kit/realSeries';
import { rowCountLine, sampleText, secretsExaminedLines } from '../passFrame';
import type { Settings } from './settings';

/**
 * Everything the report needs once the pass is over. It is put together in one place after the
 * last ask, so the lines below agree with each other.
 */
export interface FinishedPass {
  settings: Settings;
  report: ProseAnchorReport;
  /**
   * Filled as the pass goes along; stays empty when no counterfactual was recorded.
   */
  counterfactuals: CounterfactualRecord[];
  /**
   * Counts requests that gave no answer. They were passed on as "not here" and are therefore also
   * part of the values without searchable words.
   */
  failedRequests: number;
  /**
   * Read from the database after the pass, not worked out from the report.
   */
  rows: number;
  elapsedMs: number;
}

/**
 * The brackets split the number before them: exposed and recognized belong to the anchored values,
 * and the three kinds of absence belong to the fabricated ones.
 */
export const askLine = (now: AnchorProgress): string =>
  `  ask ${now.asked} · anchored ${now.anchored} (exposed ${now.anchoredExposed} · recognized ${now.anchoredRecognized}) · fabricated ${now.skippedQuoteAbsent} (inv ${now.absentInvented} · typo ${now.absentTypography} · outside ${now.absentOutsideWindow}) · ${now.secretName}`;

export function countLines({ settings: { model, files }, report, failedRequests }: FinishedPass): string[] {
  const { chapter, document, authored } = report.rungTally;
  // The same count means two things. With a model it holds the values for which no words came
  // back; without one nobody was asked, and it is the number of questions that a real run would
  // cost.
  const unsearchable = model
    ? '   ← the model answered "not here" in every window'
    : '   ← THE PRICE: this many values would be ASKED';
  // Lines for lost requests, refused samples and banked refusals appear only when there is
  // something to tell. The three kinds of absent words are set apart because they call for
  // different remedies: wording that was made up, marks that the matcher declines, and real prose
  // from outside the passage shown.
  return [
    ...secretsExaminedLines(report.secretsExamined),
    `  prose values examined       : ${report.valuesExamined}`,
    `  ANCHORED                    : ${report.anchored}  (exposed ${report.anchoredExposed} · recognized ${report.anchoredRecognized})`,
    `     on rungs                 : chapter ${chapter} · document ${document} · authored ${authored}`,
    `     ↳ via recovery ladder    : ${report.anchoredViaRecovery}   (${report.anchoredViaElision} of them an elided composite)   39-05`,
    `  skipped — secret has no fact: ${report.skippedNoFact}   🔴 39-01b's FK ceiling, not a bug`,
    `  skipped — fact has no doc   : ${report.skippedNoDocument}`,
    `  skipped — nothing searchable: ${report.skippedNoQuote}${unsearchable}`,
    `  skipped — words NOT in text : ${report.skippedQuoteAbsent}   🔴 the fabrication count — the metric judges THIS`,
    ...when(
      report.skippedQuoteAbsent > 0,
      `     · made up (the wording)  : ${report.absentInvented}   no projection finds these words in the document`,
      `     · punctuation only       : ${report.absentTypography}   WORD-IDENTICAL to the book; the matcher declines the marks`,
      `     · outside the window     : ${report.absentOutsideWindow}   real prose, just not in the passage it was shown`,
    ),
    `  skipped — words there TWICE : ${report.skippedAmbiguous}`,
    `  skipped — authored stands   : ${report.skippedAuthoredStands}`,
    `  values asked of a model     : ${report.askedResolver}`,
    ...when(
      failedRequests > 0,
      `  requests that FAILED        : ${failedRequests}   🔴 each counts above as "not here", though its window was never read`,
    ),
    ...when(
      report.refusedSample.length > 0,
      `  refused sample              : ${sampleText(report.refusedSample, report.refusedTruncated)}`,
    ),
    ...when(
      files.refusals && report.refusals.length > 0,
      `  refusals banked             : ${report.refusals.length} → ${files.refusals}   (appended as they happened — 39-07)`,
    ),
  ];
}

export function counterfactualLines({ settings: { files }, report, counterfactuals }: FinishedPass): string[] {
  // Counts the records held in memory, so these tallies are right even when no file was named for
  // them.
  const tally = (outcome: CounterfactualRecord['outcome']): number =>
    counterfactuals.filter((record) => record.outcome === outcome).length;
  // Added to the line for errors only when there was one: an error in the continued search leaves
  // the refusal in force as it was already recorded.
  const stands = tally('error') > 0 ? '   🔴 the committed refusal still stands (39-06b survived, not fixed)' : '';
  // The first line compares the probed refusals with the whole number of refusals. With 3 probed
  // of 10, the other 7 had no further windows to try and are missing from the tallies below.
  return [
    '  ── 39-08 COUNTERFACTUAL · NOT PART OF THE METRIC ABOVE ──',
    `     refusals probed          : ${counterfactuals.length}   of ${report.skippedQuoteAbsent}  (only those holding unwalked windows)`,
    `     WOULD have located       : ${tally('located')}   ← the walk lever, as a count and never as a rate`,
    `     would be ambiguous       : ${tally('ambiguous')}   words there twice; 30-06 forbids choosing`,
    `     fabricated to exhaustion : ${tally('fabricated')}`,
    `     silent the whole way     : ${tally('silent')}`,
    `     continuation errored     : ${tally('error')}${stands}`,
    '     ⚠️ the seam did NOT move — ANCHOR_SEAM_REVISION is unchanged and this run is still',
    '        comparable to every other run on this build. Taking the lever means bumping it.',
    ...when(
      files.counterfactuals,
      `     banked                   : ${counterfactuals.length} → ${files.counterfactuals}`,
    ),
  ];
}

/**
 * Takes a share and not a percentage: 0.25 gives "25.0%", and with no decimals "25%".
 */
const percent = (share: number, decimals = 1): string => `${(share * 100).toFixed(decimals)}%`;

export function metricLines({ settings, report, rows, elapsedMs }: FinishedPass, verdict: AnchorVerdict): string[] {
  // Settled without regard to a void verdict; the line below shows it only when something was
  // measured.
  const measured = verdict.failed ? '🔴 OVER' : '✅ under';
  // Both rates are left out when no model was asked. Their text is built all the same, and
  // dividing by zero asks throws nothing in JavaScript; it gives a meaningless number that is then
  // dropped together with the lines. The build, the time and the row count are printed in either
  // case.
  return [
    ...when(
      report.askedResolver > 0,
      '  ── 39-02-ANCHOR-METRIC.md ──',
      `     FABRICATION rate         : ${percent(verdict.rate)}   ceiling ${percent(FABRICATION_CEILING, 0)}  ${verdict.isVoid ? '⚫ VOID — nothing was measured' : measured}`,
      `     anchor rate              : ${percent(report.anchored / report.askedResolver)}`,
      `     asks that returned words : ${verdict.answered} of ${report.askedResolver}   ← both rates above mean nothing if this is 0`,
    ),
    `  🔴 SEAM BUILD               : ${seamStampLine(report.seam)}`,
    '     39-05b — a number is comparable ONLY within one build. Runs 1–3 were revision 1.',
    `  wall-clock                  : ${(elapsedMs / 1000).toFixed(1)}s`,
    rowCountLine(settings, rows),
  ];
}

/**
 * Shared by the void and the failed text, so both say the same about what is in the database. It
 * goes by the write setting: in a dry run the rows were counted but not kept.
 */
const whatStands = ({ settings, rows }: FinishedPass): string =>
  settings.write ? `The ${rows} row(s) ARE committed and are SOUND` : 'Nothing was committed (dry run)';

/**
 * Printed in place of the failed text and not in addition to it. Lost requests were handed on as
 * answers without words, so the first number includes them; the failure count among the lines
 * above tells how many there were.
 */
export const voidLines = (pass: FinishedPass): string[] => [
  '⚫ ANCHOR_PASS_METRIC_VOID — the model returned nothing to search for, on every ask.',
  `   ${pass.report.skippedNoQuote} of ${pass.report.askedResolver} asks came back with no words to look up,`,
  '   so the fabrication rate above has an empty numerator AND an empty yield. It is not a pass.',
  `   ${whatStands(pass)} — but no anchor here came from the model:`,
  '   every one of them was already reachable without it. Compare on sub-counts, never the rate (`39-06a-4`).',
  '   🔑 THIS RECORD CANNOT SAY WHICH CAUSE IT WAS. An unparseable reply and an honest "not here"',
  '   land in the same bucket, so capture one raw reply before reading anything into the model.',
];

/**
 * Shows the two numbers behind the rate, so 6 of 40 asks can be read directly instead of 15.0%. A
 * failed verdict undoes nothing: rows already committed stay, since a refused quote did not become
 * an anchor.
 */
export const failedLines = (pass: FinishedPass): string[] => [
  '🔴 ANCHOR_PASS_METRIC_FAILED — the prompt did not hold.',
  `   ${pass.report.skippedQuoteAbsent} of ${pass.report.askedResolver} asks returned words the document does not contain.`,
  `   ${whatStands(pass)} — every anchored row was located verbatim,`,
  '   so no fabrication reached a position. The wording is the suspect, not the corpus:',
  '   `37-07b` — deletion fixes what instruction cannot. Record the run in the metric file.',
];
