import { type DragEvent, type KeyboardEvent, useState } from 'react';
import { SECTION_NOUN_PLURAL } from '../../../shared/types/section';
import { useReordering } from '../../hooks/useReordering';
import { GlyphButton } from '../shared/GlyphButton';
import type { Slot } from './arrangedBook';

const nouns = SECTION_NOUN_PLURAL.toLowerCase();

/** The chapters in order: dragged, or moved with the keys. */
export function OrderTab({
  slots,
  onStore,
  onReplace,
  onLeaveOut,
}: {
  slots: Slot[];
  onStore(order: string[]): Promise<boolean>;
  onReplace(chapterId: string, by: string): void;
  /** Absent where every chapter of the book belongs. */
  onLeaveOut?: ((chapterId: string) => void) | undefined;
}) {
  const byId = new Map(slots.map((slot) => [slot.entry.chapterId, slot]));
  const { order, move, settle } = useReordering([...byId.keys()], onStore);
  const [dragged, setDragged] = useState<string | null>(null);
  /** The gap above this place would take what is dragged. */
  const [gap, setGap] = useState<number | null>(null);
  const [told, setTold] = useState('');

  function press(event: KeyboardEvent<HTMLElement>, { entry: { chapterId, title } }: Slot, place: number): void {
    const to = { ArrowUp: place - 1, ArrowDown: place + 1, Home: 0, End: order.length - 1 }[event.key];
    if (to === undefined) return;
    event.preventDefault();
    if (to < 0 || to >= order.length) return;
    move(chapterId, to);
    setTold(`“${title}” is now ${to + 1} of ${order.length}`);
    const handle = event.currentTarget;
    requestAnimationFrame(() => handle.scrollIntoView({ block: 'nearest' }));
  }

  function hover(event: DragEvent<HTMLElement>, place: number): void {
    if (!dragged) return;
    event.preventDefault();
    const { top, height } = event.currentTarget.getBoundingClientRect();
    setGap(event.clientY > top + height / 2 ? place + 1 : place);
  }

  function drop(): void {
    if (dragged && gap !== null) move(dragged, gap > order.indexOf(dragged) ? gap - 1 : gap);
    settle();
  }

  function endDrag(): void {
    setDragged(null);
    setGap(null);
  }

  if (order.length === 0) return <p className="text-muted">{`There are no ${nouns} here yet.`}</p>;
  return (
    <>
      <p role="status" className="sr-only">
        {told}
      </p>
      <ol>
        {order.map((id, place) => {
          const slot = byId.get(id);
          if (!slot) return null;
          const { entry, family, isOutOfBook } = slot;
          return (
            <li
              key={id}
              draggable
              onDragStart={(event) => {
                event.dataTransfer.effectAllowed = 'move';
                setDragged(id);
              }}
              onDragOver={(event) => hover(event, place)}
              onDrop={drop}
              onDragEnd={endDrag}
              className={`relative flex items-center gap-3 border-b border-border py-1.5 pr-1 hover:bg-border/40 ${dragged === id ? 'opacity-45' : ''}`}
            >
              {gap === place && <DropMark edge="-top-px" />}
              {gap === order.length && place === order.length - 1 && <DropMark edge="-bottom-px" />}
              <GlyphButton
                glyph="⠿"
                title={`Drag “${entry.title}”, or move it with ↑ ↓ Home End`}
                onKeyDown={(event) => press(event, slot, place)}
                onKeyUp={settle}
                onBlur={settle}
                className="cursor-grab"
              />
              <span className="w-6 shrink-0 text-right text-sm text-muted tabular-nums">{place + 1}</span>
              <span className="min-w-0 grow">
                <span className="block truncate font-serif text-text-strong" title={entry.title}>
                  {entry.title}
                </span>
                {family.length > 1 && (
                  <VariantChooser slot={slot} taken={order} onChoose={(chosen) => onReplace(id, chosen)} />
                )}
                {isOutOfBook && <span className="text-xs text-muted">not in the book itself</span>}
              </span>
              {onLeaveOut && (
                <GlyphButton glyph="×" title={`Leave out “${entry.title}”`} onClick={() => onLeaveOut(id)} />
              )}
            </li>
          );
        })}
      </ol>
    </>
  );
}

const DropMark = ({ edge }: { edge: string }) => (
  <span className={`pointer-events-none absolute inset-x-0 h-[0.125rem] bg-accent ${edge}`} />
);

function VariantChooser({
  slot: { entry, family },
  taken,
  onChoose,
}: {
  slot: Slot;
  taken: string[];
  onChoose(id: string): void;
}) {
  return (
    <select
      aria-label={`The variant that stands for “${entry.title}”`}
      value={entry.chapterId}
      onChange={(event) => onChoose(event.target.value)}
      className="-ml-1 field-sizing-content max-w-full truncate rounded-sm bg-bg py-0.5 pr-2 text-xs text-muted hover:text-text-strong"
    >
      {family.map(({ chapterId, branchReason }) => (
        <option key={chapterId} value={chapterId} disabled={chapterId !== entry.chapterId && taken.includes(chapterId)}>
          {branchReason === '' ? 'The original' : `Variant — ${branchReason}`}
        </option>
      ))}
    </select>
  );
}
