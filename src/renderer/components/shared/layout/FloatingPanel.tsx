/*
 * Draws a panel over its container and lets it be dragged by its header. The corner classes give
 * its resting place, and a pixel offset kept in state is laid over that as a `translate`. A press
 * on the header measures panel and container once, then each pointer move works out a new offset
 * from those measurements and has it clamped before it is stored.
 */
import { type PointerEvent, type ReactNode, useId, useRef, useState } from 'react';
import { clampPanelOffset, type PanelOffset } from '../../../../shared/app/panelOffset';
import { IconButton } from '../buttons/Button';

const CORNERS = {
  'top-left': 'top-3 left-3',
  'top-right': 'top-3 right-3',
  'bottom-left': 'bottom-3 left-3',
  'bottom-right': 'right-3 bottom-3',
};

/**
 * Lies over a drawing, in a corner of the nearest `relative` element, and is dragged aside by its head without ever
 * leaving that element. Its body scrolls.
 */
export function FloatingPanel({
  title,
  note,
  corner = 'top-left',
  footer,
  onClose,
  children,
}: {
  title: string;
  /** Stands under the title. */
  note?: ReactNode;
  corner?: keyof typeof CORNERS;
  footer?: ReactNode;
  onClose?: (() => void) | undefined;
  children: ReactNode;
}) {
  const id = useId();
  const panel = useRef<HTMLElement>(null);
  // Counted from the corner, not from the container's edge. It lasts as long as the panel is
  // mounted.
  const [offset, setOffset] = useState<PanelOffset>({ dx: 0, dy: 0 });

  function drag(press: PointerEvent<HTMLElement>): void {
    const container = panel.current?.offsetParent?.getBoundingClientRect();
    // Only the main button drags. A press on a button in the header is left alone, since capturing
    // the pointer would take the click away from it.
    if (!panel.current || !container || press.button !== 0 || (press.target as Element).closest('button')) return;
    // Kept in a variable because React clears `currentTarget` once the handler has returned, and
    // the moves come later.
    const handle = press.currentTarget;
    const { x, y, width, height } = panel.current.getBoundingClientRect();
    // Where the panel would lie without any offset. With the container at 100, the panel at 152
    // and a `dx` of 40, its resting left is 12.
    const restBox = { left: x - container.left - offset.dx, top: y - container.top - offset.dy, width, height };
    const follow = ({ clientX, clientY }: globalThis.PointerEvent): void => {
      // Both offsets count from the press, not from the last move: a `dx` of 40 and a pointer gone
      // from 300 to 330 give 70. So what the clamp cuts off doesn't add up over a drag.
      const newOffset = { dx: offset.dx + clientX - press.clientX, dy: offset.dy + clientY - press.clientY };
      setOffset(clampPanelOffset(newOffset, restBox, container, handle.offsetHeight));
    };
    // Passed whole as the listener options, of which the browser reads its `signal`. One abort
    // thus removes both listeners when the capture ends, by release or by cancelling.
    const listening = new AbortController();
    handle.setPointerCapture(press.pointerId);
    handle.addEventListener('pointermove', follow, listening);
    handle.addEventListener('lostpointercapture', () => listening.abort(), listening);
  }

  return (
    <section
      ref={panel}
      aria-labelledby={id}
      style={{ translate: `${offset.dx}px ${offset.dy}px` }}
      className={`absolute z-raised flex max-h-[min(32rem,calc(100%-1.5rem))] w-80 max-w-[calc(100%-1.5rem)] flex-col rounded-md border border-border bg-surface-raised shadow-raised ${CORNERS[corner]}`}
    >
      <header onPointerDown={drag} className="cursor-move touch-none border-b border-border px-4 py-2 select-none">
        <div className="flex min-h-7 items-center justify-between gap-2">
          <h2 id={id} className="font-semibold wrap-anywhere text-text-strong">
            {title}
          </h2>
          {onClose && <IconButton small icon="✕" label="Close" onClick={onClose} className="-mr-2" />}
        </div>
        {note}
      </header>
      <div className="min-h-0 space-y-4 overflow-y-auto px-4 py-3">{children}</div>
      {footer && <footer className="border-t border-border px-4 py-2">{footer}</footer>}
    </section>
  );
}
