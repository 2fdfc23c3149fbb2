import { type CSSProperties, type MouseEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { controlsOf } from './useRowFocus';

/** For a button of the bar: once it is pressed, the author goes on in the row where she was. */
export const BACK_TO_LIST = { 'data-back-to-list': true };

/** Keeps the buttons that act on a long list in view above it, however far it is scrolled. */
export function PinnedBar({ bar, children }: { bar: ReactNode; children: ReactNode }) {
  const [pinned, list] = [useRef<HTMLDivElement>(null), useRef<HTMLDivElement>(null)];
  const [height, setHeight] = useState(0);
  useLayoutEffect(() => {
    const { current } = pinned;
    if (!current) return;
    const sizes = new ResizeObserver(() => setHeight(current.offsetHeight));
    sizes.observe(current);
    return () => sizes.disconnect();
  }, [pinned]);

  function backToList({ target }: MouseEvent): void {
    if (!(target as Element).closest('[data-back-to-list]')) return;
    // Only the current row of a list is in the Tab order.
    const rows = [...(list.current?.querySelectorAll('li[data-index]') ?? [])];
    const lead = rows.map((row) => controlsOf(row)[0]).find((control) => control?.tabIndex === 0);
    lead?.focus({ preventScroll: true });
  }

  return (
    <div>
      <div
        ref={pinned}
        onClickCapture={backToList}
        className="sticky top-0 z-raised space-y-2 border-b border-edge/60 bg-bg py-2"
      >
        {bar}
      </div>
      <div ref={list} style={{ '--bar': `${height}px` } as CSSProperties} className="[&_li,&_li_*]:scroll-mt-(--bar)">
        {children}
      </div>
    </div>
  );
}
