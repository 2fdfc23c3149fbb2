import { narrowPanelWidth } from '../../../shared/app/panelWidths';
import { liveFindings } from '../../../shared/audits/boardCounts';
import { counted } from '../../../shared/common/counted';
import type { StructuralAudit, StructuralFindingKind } from '../../../shared/types/audits/audit';
import { panelWidthStyle, readPanelWidth } from '../../appearance';
import { useFindingDismissals } from '../../hooks/useFindingDismissals';
import { PanelResizer } from '../layout/PanelResizer';
import { IconButton } from '../shared/buttons/Button';
import { FindingActions } from '../shared/findings/FindingActions';
import { Note } from '../shared/status/Note';
import { AuditFrame } from './frame/AuditFrame';
import { FindingCard } from './frame/FindingCard';
import { FindingsByReality } from './frame/FindingGroups';
import { WholeStoryNote } from './WholeStoryNote';

const KIND = 'graph';
const PANEL = 'graphAudit';

const KIND_LABEL: Record<StructuralFindingKind, string> = {
  orphan: 'Orphans',
  'dangling-edge': 'Dangling references',
  'unpaid-setup': 'Unpaid setups',
};

/** The column beside the graph that lists its structural gaps. The audit is null while the page reads it. */
export function GraphAuditPanel({
  audit,
  isBesideChapter = false,
  onFocus,
  narrow = false,
  onToggleNarrow,
  availablePx,
  onCommitWidth,
}: {
  audit: StructuralAudit | null;
  /** The drawing shows the story as of a chapter. */
  isBesideChapter?: boolean;
  onFocus(nodeId: string): void;
  narrow?: boolean;
  onToggleNarrow?: (() => void) | undefined;
  /** The width of the canvas. */
  availablePx?(): number;
  onCommitWidth?: ((rem: number) => void) | undefined;
}) {
  const board = useFindingDismissals(KIND);
  const live = liveFindings(audit?.findings, board.dismissedIds);
  const aside = (
    <>
      {audit && <span>{narrow ? live.length : counted(live.length, 'finding')}</span>}
      {onToggleNarrow && (
        <IconButton
          small
          icon={narrow ? '»' : '«'}
          label={narrow ? 'Widen the Audit panel' : 'Narrow the Audit panel — the graph takes the space'}
          onClick={onToggleNarrow}
        />
      )}
    </>
  );
  return (
    <aside
      style={narrow ? { width: `${narrowPanelWidth(readPanelWidth(PANEL))}rem` } : panelWidthStyle(PANEL)}
      // A dragged edge keeps up with the pointer.
      className="relative flex min-h-0 shrink-0 flex-col border-l border-border bg-surface transition-[width] duration-150 has-[[role=separator]:active]:transition-none"
    >
      {!narrow && onCommitWidth && (
        <PanelResizer panel={PANEL} edge="left" availablePx={availablePx} onCommit={onCommitWidth} />
      )}
      <div className={`min-h-0 grow overflow-y-auto py-3 ${narrow ? 'px-1.5' : 'px-3'}`}>
        <AuditFrame title="Audit" aside={aside} board={board} findingKind={KIND}>
          {!audit && <Note>Running structural checks…</Note>}
          {audit && live.length === 0 && <Note tone="success">No structural gaps found ✓</Note>}
          {isBesideChapter && live.length > 0 && <WholeStoryNote />}
          <FindingsByReality
            findings={live}
            labels={KIND_LABEL}
            acrossNote="Still checked, still counted — these span two realities rather than being gaps in one."
            renderFinding={({ id, title, detail, crossVariant, nodeId }) => (
              <FindingCard title={title} detail={detail} crossVariant={crossVariant}>
                <FindingActions
                  finding={{ id, onInvestigate: nodeId ? () => onFocus(nodeId) : undefined }}
                  findingKind={KIND}
                  busy={board.busy}
                  onDismiss={board.dismiss}
                />
              </FindingCard>
            )}
          />
          {audit && live.length > 0 && audit.counts['unpaid-setup'] > 0 && (
            <Note>
              Unpaid setups are never classified across variants: a setup carries no variant axis and no link to the
              beat that would pay it off, so there is nothing here to compare.
            </Note>
          )}
        </AuditFrame>
      </div>
    </aside>
  );
}
