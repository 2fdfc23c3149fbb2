import type { ReactNode } from 'react';
import {
  EXPOSURE_FINDING_KINDS,
  type ExposureAudit,
  type ExposureFinding,
  type ExposureFindingKind,
} from '../../../../shared/types/disclosure/disclosure';
import { Callout } from '../../shared/status/Callout';
import { Note } from '../../shared/status/Note';
import { FindingGroup, FindingList } from '../frame/FindingGroups';

const KIND_LABEL: Record<ExposureFindingKind, string> = {
  'link-unpositioned': 'Two faces, no record of when the reader learns',
  'face-before-link': 'Both faces met before the link is told',
  'recognized-unexposed': 'Recognized, with no exposure recorded',
  'recognized-before-exposed': 'Recognized before it was exposed',
};

const KIND_DENOMINATOR: Record<ExposureFindingKind, string> = {
  'link-unpositioned': 'persona links',
  'face-before-link': 'persona links',
  'recognized-unexposed': 'disclosure records',
  'recognized-before-exposed': 'records carrying both events',
};

interface Shown {
  findings: readonly ExposureFinding[];
  renderFinding(finding: ExposureFinding): ReactNode;
}

const Group = ({ caption, empty, ...list }: Shown & { caption: string; empty?: string }) => (
  <FindingGroup caption={caption} count={list.findings.length} note={list.findings.length === 0 ? empty : undefined}>
    <FindingList label={caption} {...list} />
  </FindingGroup>
);

/** A check without findings keeps its section and says how much it looked at. */
export function ByType({
  checks,
  selectionOnly,
  findings,
  renderFinding,
}: Shown & { checks: ExposureAudit['checks']; selectionOnly: boolean }) {
  const inOrder = EXPOSURE_FINDING_KINDS.flatMap((kind) => checks.find((check) => check.kind === kind) ?? []);
  return inOrder.map(({ kind, state, reason, examined }) =>
    state === 'blocked' ? (
      <FindingGroup key={kind} tone="warning" caption={KIND_LABEL[kind]} count="could not run">
        <Callout tone="warning">{reason}</Callout>
      </FindingGroup>
    ) : (
      <Group
        key={kind}
        caption={KIND_LABEL[kind]}
        empty={
          selectionOnly ? 'None naming the selection.' : `No findings across ${examined} ${KIND_DENOMINATOR[kind]}.`
        }
        findings={findings.filter((finding) => finding.kind === kind)}
        renderFinding={renderFinding}
      />
    ),
  );
}

export function ByPlace({ findings, renderFinding }: Shown) {
  const placed = findings.filter(({ chapterNumber }) => chapterNumber !== undefined);
  const unplaced = findings.filter(({ chapterNumber }) => chapterNumber === undefined);
  return (
    <>
      <Group
        caption="In the book"
        empty="Nothing here resolves to a chapter — this corpus has no spine to sort against."
        findings={placed.sort(
          (a, b) => (a.bookNumber ?? 0) - (b.bookNumber ?? 0) || Number(a.chapterNumber) - Number(b.chapterNumber),
        )}
        renderFinding={renderFinding}
      />
      {unplaced.length > 0 && (
        <Group caption="No place in the book" findings={unplaced} renderFinding={renderFinding} />
      )}
    </>
  );
}

export function Unordered({ audit }: { audit: ExposureAudit }) {
  if (audit.unorderedReasons.length === 0) return null;
  const lines = audit.unorderedReasons.map((reason) => `· ${reason}`);
  return (
    <FindingGroup
      apart
      caption="Could not be placed in the told order"
      count={audit.pairOutcomes.unordered + audit.tripleOutcomes.unordered}
      note="Checked, and not guessed at. These are the limits the told order ran into, in its own words."
    >
      <Note>{lines.join('\n')}</Note>
      {audit.unorderedTruncated && <Note>…and more.</Note>}
    </FindingGroup>
  );
}
