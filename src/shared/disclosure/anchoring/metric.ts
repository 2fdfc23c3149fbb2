import type {
  AnchorProgress,
  AnchorSeamBuild,
  AnchorVerdict,
  ProseAnchorReport,
} from '../../types/disclosure/anchoring';

/** How a pass is judged, and under which rules. */

/** Takes a new number with every change to what is anchored and what is absent. */
export const ANCHOR_SEAM_REVISION = 2;
export const ANCHOR_RECOVERY_AT_SEAM = true;
export const FABRICATION_CEILING = 0.1;

export function anchorMetricVerdict({
  askedResolver,
  skippedNoQuote,
  skippedQuoteAbsent,
}: Pick<ProseAnchorReport, 'askedResolver' | 'skippedNoQuote' | 'skippedQuoteAbsent'>): AnchorVerdict {
  if (askedResolver <= 0) return { answered: 0, rate: 0, isVoid: false, failed: false };
  const answered = askedResolver - skippedNoQuote;
  const rate = skippedQuoteAbsent / askedResolver;
  // A model that never answers never fabricates, and has not passed for that.
  const isVoid = answered <= 0;
  return { answered, rate, isVoid, failed: !isVoid && rate > FABRICATION_CEILING };
}

export const seamStampLine = (seam: AnchorSeamBuild): string =>
  [
    `rev ${seam.revision}`,
    `recovery ${seam.recovery ? 'ON' : 'off'}`,
    `arm ${seam.arm}`,
    `reader ${seam.reader}`,
    `lookback ${seam.lookback}`,
    `model ${seam.model || '$0 (none)'}`,
    `temp ${seam.temperature ?? 'daemon default (unrecorded)'}`,
  ].join(' · ');

export const progressOf = (report: ProseAnchorReport, secretName: string): AnchorProgress => ({
  asked: report.askedResolver,
  anchored: report.anchored,
  anchoredExposed: report.anchoredExposed,
  anchoredRecognized: report.anchoredRecognized,
  skippedQuoteAbsent: report.skippedQuoteAbsent,
  absentInvented: report.absentInvented,
  absentTypography: report.absentTypography,
  absentOutsideWindow: report.absentOutsideWindow,
  secretName,
});
