import type { DraftFinding } from '../../types/audits/audit';

/** A local map repeats the globe's verdict on a move, under "frame|<map>|" in the place of "spatial|". */
const idOnGlobe = ({ id, check }: DraftFinding): string =>
  `spatial${id.slice(id.indexOf(`|${check.slice('frame:'.length)}|`))}`;

/** What the author has still to look at. A move that the globe flags stands once, and one ruling settles it. */
export function standingFindings(findings: readonly DraftFinding[], dismissedIds: ReadonlySet<string>): DraftFinding[] {
  const onGlobe = new Set(findings.filter(({ auditor }) => auditor === 'spatial').map(({ id }) => id));
  const isRepeated = (finding: DraftFinding) => finding.auditor === 'frame' && onGlobe.has(idOnGlobe(finding));
  return findings.filter((finding) => !dismissedIds.has(finding.id) && !isRepeated(finding));
}
