/*
 * Creates the zeroed report of an anchoring run and books the two outcomes that touch several
 * fields at once, a placed value and a refused quote. Both counting functions change the report
 * they are given, so the caller has to call them once for each outcome.
 */
import type {
  AbsentClass,
  AbsentCounter,
  AnchorRefusal,
  AnchorSeamBuild,
  LocatedVia,
  ProseAnchorReport,
  RungTally,
} from '../../../../shared/types/disclosure/anchoring';
import type { DisclosureEvent } from '../../../../shared/types/disclosure/disclosure';

const REFUSED_SAMPLE_CAP = 25;
/**
 * Copied for each new report, because countAnchored adds to the tally in place and would otherwise
 * carry counts from one run into the next.
 */
const EMPTY_TALLY: RungTally = { chapter: 0, document: 0, authored: 0 };

const ABSENT_COUNTERS: Record<AbsentClass, AbsentCounter> = {
  invented: 'absentInvented',
  typography: 'absentTypography',
  'outside-window': 'absentOutsideWindow',
};

export const emptyReport = (seam: AnchorSeamBuild, secretsExamined: number): ProseAnchorReport => ({
  seam,
  valuesExamined: 0,
  anchored: 0,
  anchoredExposed: 0,
  anchoredRecognized: 0,
  anchoredViaRecovery: 0,
  anchoredViaElision: 0,
  rungTally: { ...EMPTY_TALLY },
  skippedNoFact: 0,
  skippedNoDocument: 0,
  skippedNoQuote: 0,
  skippedQuoteAbsent: 0,
  absentInvented: 0,
  absentTypography: 0,
  absentOutsideWindow: 0,
  refusals: [],
  skippedAmbiguous: 0,
  skippedAuthoredStands: 0,
  askedResolver: 0,
  refusedSample: [],
  refusedTruncated: false,
  secretsExamined,
});

export function countAnchored(
  report: ProseAnchorReport,
  { eventKind, position }: DisclosureEvent,
  via: LocatedVia,
): void {
  report.anchored += 1;
  report[eventKind === 'exposed' ? 'anchoredExposed' : 'anchoredRecognized'] += 1;
  report.rungTally[position.rung] += 1;
  // An elided match raises both counters, so anchoredViaElision is a part of anchoredViaRecovery.
  // A strict match raises neither.
  if (via !== 'strict') report.anchoredViaRecovery += 1;
  if (via === 'elided') report.anchoredViaElision += 1;
}

export function countRefusal(report: ProseAnchorReport, refusal: AnchorRefusal): void {
  report.skippedQuoteAbsent += 1;
  report[ABSENT_COUNTERS[refusal.klass]] += 1;
  report.refusals.push(refusal);
  // The list of refusals has no cap; only this sample of returned words does. The 26th refusal
  // leaves the sample as it is and sets refusedTruncated.
  if (report.refusedSample.length < REFUSED_SAMPLE_CAP) report.refusedSample.push(refusal.returned);
  else report.refusedTruncated = true;
}
