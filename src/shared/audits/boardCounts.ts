import type { FrameAuditResult, SpatialAuditResult } from '../types/audits/audit';

/** What is left of an audit once the findings that the author has set aside are taken out. */

export const liveFindings = <Finding extends { id: string }>(
  findings: readonly Finding[] | null | undefined,
  dismissedIds: ReadonlySet<string>,
): Finding[] => (findings ?? []).filter(({ id }) => !dismissedIds.has(id));

const byReality = <Finding extends { crossVariant: unknown }>(findings: readonly Finding[]) => ({
  contradictions: findings.filter(({ crossVariant }) => !crossVariant),
  crossVariant: findings.filter(({ crossVariant }) => crossVariant),
});

/** A vessel that is drawn twice explains a finding: it is listed, and not among the `counted`. */
export function spatialBoardCounts(audit: SpatialAuditResult | null, dismissedIds: ReadonlySet<string>) {
  const live = liveFindings(audit?.findings, dismissedIds);
  const unexplained = live.filter(({ sameVessel }) => !sameVessel);
  return {
    live,
    sameVessel: live.filter(({ sameVessel }) => sameVessel),
    ...byReality(unexplained),
    counted: unexplained.length,
    total: live.length,
  };
}

export function frameBoardCounts(audit: FrameAuditResult | null, dismissedIds: ReadonlySet<string>) {
  const live = liveFindings(audit?.findings, dismissedIds);
  return { live, ...byReality(live), total: live.length };
}
