import type { Auditor, DraftFinding } from '../../types/audits/audit';
import { type AuditFindingKind, MOVEMENT_FINDING_KIND_BY_MAP } from '../../types/audits/findingDismissal';

type Dismissed = Partial<Record<AuditFindingKind, ReadonlySet<string>>>;

/** Where else the author may have set a finding aside: on the board of the audit that made it. */
const BOARD_OF: Record<Auditor, AuditFindingKind> = {
  structural: 'graph',
  temporal: 'temporal',
  spatial: MOVEMENT_FINDING_KIND_BY_MAP.globe,
  frame: MOVEMENT_FINDING_KIND_BY_MAP['local-map'],
};

/** The finding's id in its own audit, which begins with its kind. */
const ownIdOf = ({ id, check }: DraftFinding): string => id.slice(id.indexOf(`|${check.split(':')[1]}|`) + 1);

/** What the author has still to look at. A move that the globe flags stands once, and one ruling settles it. */
export function standingFindings(
  findings: readonly DraftFinding[],
  dismissedIds: ReadonlySet<string>,
  dismissedOnBoards: Dismissed = {},
): DraftFinding[] {
  const onGlobe = new Set(findings.filter(({ auditor }) => auditor === 'spatial').map(ownIdOf));
  return findings.filter((finding) => {
    const ownId = ownIdOf(finding);
    const isRepeated = finding.auditor === 'frame' && onGlobe.has(ownId);
    return !isRepeated && !dismissedIds.has(finding.id) && !dismissedOnBoards[BOARD_OF[finding.auditor]]?.has(ownId);
  });
}
