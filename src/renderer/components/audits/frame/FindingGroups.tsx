import type { ReactNode } from 'react';
import type { AuditFinding } from '../../../../shared/types/audits/audit';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Note } from '../../shared/status/Note';
import { TONE_TEXT, type Tone } from '../../shared/tones';

const CARD_REM = 9;

interface Findings<Finding> {
  findings: readonly Finding[];
  renderFinding(finding: Finding): ReactNode;
}

/** A long series has thousands of findings, so only the cards in view are drawn. */
export function FindingList<Finding extends { id: string }>({
  label,
  findings,
  renderFinding,
}: Findings<Finding> & { label: string }) {
  if (findings.length === 0) return null;
  return (
    <VirtualList
      look="cards"
      rowRem={CARD_REM}
      label={label}
      rows={findings}
      rowKey={({ id }) => id}
      renderRow={renderFinding}
    />
  );
}

/** What stands under "<caption> · <count>". */
export function FindingGroup({
  caption,
  count,
  tone = 'muted',
  note,
  apart = false,
  children,
}: {
  caption: string;
  count?: number | string;
  tone?: Tone;
  note?: string;
  /** Sets it off by a rule. */
  apart?: boolean;
  children: ReactNode;
}) {
  return (
    <section className={apart ? 'space-y-2 border-t border-border pt-3' : 'space-y-1'}>
      <h3 className={`text-xs font-semibold tracking-wide uppercase tabular-nums ${TONE_TEXT[tone]}`}>
        {count === undefined ? caption : `${caption} · ${count}`}
      </h3>
      {note && <Note>{note}</Note>}
      {children}
    </section>
  );
}

interface ByKind<Finding extends AuditFinding> extends Findings<Finding> {
  /** The caption of each kind, in the order in which the kinds are shown. */
  labels: Record<Finding['kind'], string>;
}

export function KindGroups<Finding extends AuditFinding>({ findings, labels, renderFinding }: ByKind<Finding>) {
  return Object.entries<string>(labels).map(([kind, caption]) => {
    const ofKind = findings.filter((finding) => finding.kind === kind);
    return (
      ofKind.length > 0 && (
        <FindingGroup key={kind} caption={caption} count={ofKind.length}>
          <FindingList label={caption} findings={ofKind} renderFinding={renderFinding} />
        </FindingGroup>
      )
    );
  });
}

/** The findings by kind: first those inside one reality, then, apart, those that only span two. */
export function FindingsByReality<Finding extends AuditFinding>({
  findings,
  acrossNote = 'Still checked, still counted — these span two realities rather than contradicting one.',
  ...groups
}: ByKind<Finding> & { acrossNote?: string }) {
  const across = findings.filter(({ crossVariant }) => crossVariant);
  return (
    <>
      <KindGroups {...groups} findings={findings.filter(({ crossVariant }) => !crossVariant)} />
      {across.length > 0 && (
        <FindingGroup apart tone="accent" caption="Across variants" count={across.length} note={acrossNote}>
          <KindGroups {...groups} findings={across} />
        </FindingGroup>
      )}
    </>
  );
}
