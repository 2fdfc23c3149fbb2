/*
 * Lists dismissed findings in a fold, each row with its reason and a button that restores it. The
 * list comes from the caller and is not changed here: a row leaves when the caller passes a list
 * without it.
 */
import { counted } from '../../../../shared/common/counted';
import type { FindingDismissal } from '../../../../shared/types/audits/findingDismissal';
import { Button } from '../buttons/Button';
import { Fold } from '../layout/Fold';
import { VirtualList } from '../lists/VirtualList';
import { Note } from '../status/Note';

/** The findings that were set aside, each with its way back. */
export function DismissedDrawer({
  findingKind,
  dismissed,
  onRestore,
  noun = 'finding',
  labelFor,
}: {
  findingKind: string;
  /**
   * Rows are keyed by the dismissal's own `id`, while labels and restoring go by its `findingId`.
   */
  dismissed: readonly FindingDismissal[];
  onRestore(findingId: string): unknown;
  /**
   * The singular that `counted` puts beside the number in the title.
   */
  noun?: string;
  /** For ids that don't read by themselves. A finding that no longer occurs has no label. */
  labelFor?(findingId: string): string | null | undefined;
}) {
  // With nothing set aside, the fold and its heading are left out altogether.
  if (dismissed.length === 0) return null;
  // Without a `labelFor`, or when it gives null or undefined, the row shows the bare finding id.
  return (
    <Fold title={`Not relevant — ${counted(dismissed.length, noun)} you have set aside`}>
      <Note>Nothing here was deleted. Each check still runs; these simply stopped asking for attention.</Note>
      <div className="relative">
        <VirtualList
          label="Set aside"
          height="tall"
          rows={dismissed}
          rowKey={({ id }) => id}
          renderRow={({ findingId, reason }) => (
            <p className="text-sm wrap-anywhere">
              {labelFor?.(findingId) ?? findingId}
              {reason && <span className="text-muted">{` — ${reason}`}</span>}
            </p>
          )}
          actions={({ findingId }) => (
            <Button small hint="Bring this finding back to the list." onClick={() => void onRestore(findingId)}>
              Put back
            </Button>
          )}
        />
        <span className="sr-only">{findingKind}</span>
      </div>
    </Fold>
  );
}
