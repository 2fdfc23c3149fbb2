import { GripVertical } from 'lucide-react';
import { type DragEvent, type KeyboardEvent, useState } from 'react';
import { Button } from '../buttons/Button';
import { useReordering } from './useReordering';
import { VirtualList, type VirtualListProps } from './VirtualList';

/** A list whose rows the author puts in order: dragged, or moved with the keys from their handle. */
export function SortableList<Row>({
  rows,
  rowKey,
  renderRow,
  nameOf,
  onStore,
  ...listProps
}: Pick<VirtualListProps<Row>, 'label' | 'rows' | 'rowKey' | 'renderRow' | 'actions'> & {
  nameOf(row: Row): string;
  /** Gets the keys in their new order, and answers whether that was stored. */
  onStore(order: string[]): Promise<boolean>;
}) {
  const byKey = new Map(rows.map((row) => [rowKey(row), row]));
  const { order, move, settle } = useReordering([...byKey.keys()], onStore);
  const [dragged, setDragged] = useState<string | null>(null);
  /** The gap above this place would take what is dragged. */
  const [gap, setGap] = useState<number | null>(null);
  const [news, setNews] = useState('');

  function press(event: KeyboardEvent<HTMLElement>, row: Row, place: number): void {
    const to = { ArrowUp: place - 1, ArrowDown: place + 1, Home: 0, End: order.length - 1 }[event.key];
    if (to === undefined) return;
    event.preventDefault();
    if (to < 0 || to >= order.length) return;
    move(rowKey(row), to);
    setNews(`“${nameOf(row)}” is now ${to + 1} of ${order.length}`);
    const handle = event.currentTarget;
    requestAnimationFrame(() => handle.closest('li')?.scrollIntoView({ block: 'nearest' }));
  }

  const dragEvents = (row: Row, place: number) => ({
    draggable: true,
    onDragStart(event: DragEvent) {
      event.dataTransfer.effectAllowed = 'move';
      setDragged(rowKey(row));
    },
    onDragOver(event: DragEvent) {
      if (!dragged) return;
      event.preventDefault();
      const { top, height } = event.currentTarget.getBoundingClientRect();
      setGap(event.clientY > top + height / 2 ? place + 1 : place);
    },
    onDrop() {
      if (dragged && gap !== null) move(dragged, gap > order.indexOf(dragged) ? gap - 1 : gap);
      settle();
    },
    onDragEnd() {
      setDragged(null);
      setGap(null);
    },
  });

  return (
    <div className="relative">
      <p role="status" className="sr-only">
        {news}
      </p>
      <VirtualList
        {...listProps}
        rows={order.flatMap((key) => byKey.get(key) ?? [])}
        rowKey={rowKey}
        rowEvents={dragEvents}
        renderRow={(row, place) => {
          const hint = `Drag “${nameOf(row)}”, or move it with ↑ ↓ Home End`;
          return (
            <div className={`flex items-start gap-1 ${dragged === rowKey(row) ? 'opacity-45' : ''}`}>
              {gap === place && <DropMark edge="-top-px" />}
              {gap === order.length && place === order.length - 1 && <DropMark edge="-bottom-px" />}
              <Button
                small
                tone="quiet"
                icon={GripVertical}
                aria-label={hint}
                title={hint}
                onKeyDown={(event) => press(event, row, place)}
                onKeyUp={settle}
                onBlur={settle}
                className="-my-0.5 -ml-2 cursor-grab"
              />
              {renderRow(row, place)}
            </div>
          );
        }}
      />
    </div>
  );
}

const DropMark = ({ edge }: { edge: string }) => (
  <span className={`pointer-events-none absolute inset-x-0 h-[0.125rem] bg-accent ${edge}`} />
);
