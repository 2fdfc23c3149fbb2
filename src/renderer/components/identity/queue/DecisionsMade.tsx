import { useState } from 'react';
import { formatWhen } from '../../../../shared/history/historyWords';
import { decisionSentence, verdictWord } from '../../../../shared/identity/queueWords';
import type { IdentityDecisionRow } from '../../../../shared/types/identity/identity';
import { useRowAction } from '../../../hooks/useAction';
import { Button } from '../../shared/buttons/Button';
import { Section } from '../../shared/layout/Section';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Badge } from '../../shared/status/Chip';
import { Failure } from '../../shared/status/Failure';
import { Empty } from '../../shared/status/Loaded';

const keyOf = ({ runId, subjectKind, losingRef }: IdentityDecisionRow): string =>
  `${runId} ${subjectKind} ${losingRef}`;

/** The newest decisions, each with its undo. */
export function DecisionsMade({
  rows,
  onUndo,
  onRefresh,
  onShowEarlier,
}: {
  /** Null until they are read. */
  rows: readonly IdentityDecisionRow[] | null;
  onUndo(row: IdentityDecisionRow): Promise<void>;
  onRefresh(): void;
  /** Null when all of them are listed. */
  onShowEarlier: (() => void) | null;
}) {
  const undoOf = useRowAction(onUndo);
  // Said above the list: the row has left it when the graph fails to follow an undo.
  const [lastFailed, setLastFailed] = useState('');

  async function undo(row: IdentityDecisionRow): Promise<void> {
    setLastFailed('');
    if (!(await undoOf(keyOf(row)).run(row))) setLastFailed(keyOf(row));
  }

  function drawUndo(row: IdentityDecisionRow) {
    const { runId, undoneWithRun, undoBlocked } = row;
    // A blocked one keeps the focus, so that its reason can be read by keyboard.
    const busy = undoBlocked ? 'Undo — blocked' : undoOf(keyOf(row)).busy && 'Undo';
    return (
      <Button
        small
        hint={
          undoBlocked ?? `Undo this decision${undoneWithRun ? ' with the other half of its act' : ''} (run ${runId})`
        }
        busy={busy}
        onClick={() => void undo(row)}
      >
        Undo
      </Button>
    );
  }

  return (
    <Section
      title="Decisions made"
      note="Every merge, containment, rejection and variant link is recorded and reversible. Undo restores the names, their facts and every citation exactly as they were — and removes only a variant link this decision created."
      actions={
        <Button small onClick={onRefresh}>
          Refresh
        </Button>
      }
    >
      <Failure sentence={undoOf(lastFailed).failure} />
      {rows?.length === 0 && <Empty>Nothing decided yet in this series.</Empty>}
      {rows && rows.length > 0 && (
        <VirtualList
          label="Decisions made"
          height="tall"
          rows={rows}
          rowKey={keyOf}
          actions={drawUndo}
          renderRow={(row) => (
            <div className="flex items-baseline gap-3">
              <span className="w-16 shrink-0 text-xs font-medium text-muted uppercase">{verdictWord(row)}</span>
              <span className="min-w-0 grow">
                <span className="font-serif wrap-anywhere text-text-strong">{decisionSentence(row)}</span>
                <span className="block text-sm text-muted tabular-nums">{formatWhen(row.createdAt)}</span>
              </span>
              <span title={row.rule}>
                <Badge tone={row.decidedBy === 'human' ? 'info' : 'muted'}>{row.decidedBy}</Badge>
              </span>
            </div>
          )}
        />
      )}
      {onShowEarlier && (
        <Button small onClick={onShowEarlier}>
          Earlier decisions
        </Button>
      )}
    </Section>
  );
}
