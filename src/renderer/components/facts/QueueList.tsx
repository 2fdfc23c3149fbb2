import { type FocusEvent, type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { useTicks } from '../shared/lists/useTicks';
import { VirtualList } from '../shared/lists/VirtualList';
import { Empty } from '../shared/status/Loaded';
import { Note } from '../shared/status/Note';
import type { Selection } from './useSelection';

const rowKey = ({ id }: { id: string }): string => id;

// Left to itself the browser puts a button that Tab reaches in the middle, and the claim above it under the bar.
function showWholeRow({ target, currentTarget: row }: FocusEvent): void {
  if (!target.matches(':focus-visible')) return;
  for (const element of [row, target]) element.scrollIntoView({ block: 'nearest' });
}

/** The rows of a queue, each with its tick. */
export function QueueList<Row extends { id: string }>({
  label,
  rows,
  selection,
  labelOf,
  isLocked = () => false,
  renderRow,
  onUsualRuling,
  empty: [headline, advice],
}: {
  label: string;
  rows: readonly Row[];
  selection: Selection;
  /** Names a row's tick for a screen reader. */
  labelOf(row: Row): string;
  /** Such a row can't be ticked. */
  isLocked?(row: Row): boolean;
  renderRow(row: Row): ReactNode;
  /** What Ctrl+Enter does with the ticked rows. */
  onUsualRuling?(): void;
  empty: [headline: string, advice: string];
}) {
  const tickable = rows.filter((row) => !isLocked(row));
  function setTicked(ids: ReadonlySet<string>): void {
    const locked = new Set(rows.filter(isLocked).map(rowKey));
    selection.replace([...ids].filter((id) => !locked.has(id)));
  }
  const ticks = useTicks({ rows: tickable, rowKey, heldBy: [selection.ids, setTicked] });

  // A row that has left takes its tick along, or the next ruling would reach it unseen.
  const tickableBefore = useRef(tickable);
  useEffect(() => {
    const staying = new Set(tickable.map(rowKey));
    const goneIds = tickableBefore.current.map(rowKey).filter((id) => !staying.has(id) && selection.ids.has(id));
    tickableBefore.current = tickable;
    if (goneIds.length > 0) selection.untick(goneIds);
  });

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key !== 'Enter') return;
    // The focus goes on to the same button of the next row: a key that is held would rule on rows that nobody has read.
    if (event.repeat) event.preventDefault();
    else if (onUsualRuling && (event.ctrlKey || event.metaKey)) {
      event.preventDefault();
      if (selection.ids.size > 0) onUsualRuling();
    }
  }

  if (rows.length === 0) {
    return (
      <div className="pt-4">
        <Empty>
          <p className="pb-1 text-text">{headline}</p>
          <Note>{advice}</Note>
        </Empty>
      </div>
    );
  }
  return (
    <VirtualList
      {...{ label, rows, rowKey, renderRow }}
      look="tall"
      ticks={{ of: ticks, labelOf, isLocked }}
      rowEvents={() => ({ onKeyDown, onFocus: showWholeRow })}
    />
  );
}
