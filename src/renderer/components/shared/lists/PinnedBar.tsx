import { type CSSProperties, type MouseEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { controlsOf } from './focusables';

/** For a button of the bar: once it is pressed, the author goes on in the row where she was. */
export const BACK_TO_LIST = { 'data-back-to-list': true };

/** Only the current row of a list is in the Tab order. */
const leadOfCurrentRow = (list: HTMLElement | null): HTMLElement | undefined =>
  [...(list?.querySelectorAll('li[data-index]') ?? [])]
    .map((row) => controlsOf(row)[0])
    .find((control) => control?.tabIndex === 0);

/** Keeps the buttons that act on a long list in view above it, however far it is scrolled. */
export function PinnedBar({
  bar,
  hidesList = false,
  children,
}: {
  bar: ReactNode;
  /** Once the list is back, the author is in the row where she was. */
  hidesList?: boolean;
  children: ReactNode;
}) {
  const [pinned, list] = [useRef<HTMLDivElement>(null), useRef<HTMLDivElement>(null)];
  const [height, setHeight] = useState(0);
  useLayoutEffect(() => {
    const { current } = pinned;
    if (!current) return;
    const sizes = new ResizeObserver(() => setHeight(current.offsetHeight));
    sizes.observe(current);
    return () => sizes.disconnect();
  }, [pinned]);

  const wasHidden = useRef(hidesList);
  useLayoutEffect(() => {
    if (wasHidden.current && !hidesList) leadOfCurrentRow(list.current)?.focus();
    wasHidden.current = hidesList;
  });

  function backToList({ target }: MouseEvent): void {
    if ((target as Element).closest('[data-back-to-list]'))
      leadOfCurrentRow(list.current)?.focus({ preventScroll: true });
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
      <div
        ref={list}
        hidden={hidesList}
        style={{ '--bar': `${height}px` } as CSSProperties}
        className="[&_li,&_li_*]:scroll-mt-(--bar)"
      >
        {children}
      </div>
    </div>
  );
}
