import { measureElement, useVirtualizer, type VirtualItem } from '@tanstack/react-virtual';
import { type RefObject, useCallback, useLayoutEffect, useReducer, useRef, useState } from 'react';
import { pxPerRem } from '../../../appearance';

/** Up to here a list is drawn whole: that costs nothing, and a screen reader can read it from end to end. */
const MOST_ROWS_DRAWN_WHOLE = 100;
const ROWS_BEYOND_THE_EDGE = 8;
/** Stands for a row until it has been drawn and measured. */
const GUESSED_ROW_REM = 2.5;

export interface RowsInView {
  /** The rows to draw, in order, each with the room that the undrawn rows before it take. */
  drawn: { index: number; marginTop: number }[];
  /** For the list's element. */
  style: { height: number; overflowAnchor: 'none' } | undefined;
  /** The ref of every row's element, which has to carry `data-index` too. */
  measure: ((row: HTMLElement | null) => void) | undefined;
  /** Scrolls no further than it takes to show a row that is drawn. */
  reveal(index: number): void;
  /** How many rows one press of Page Down passes. */
  rowsPerPage(): number;
}

export const rowElement = (list: HTMLElement | null, index: number): HTMLElement | null =>
  list?.querySelector<HTMLElement>(`:scope > [data-index="${index}"]`) ?? null;

function scrollerOf(element: HTMLElement): HTMLElement | null {
  const parent = element.parentElement;
  if (!parent) return null;
  const scrolls = /auto|scroll/.test(getComputedStyle(parent).overflowY) && parent.scrollHeight > parent.clientHeight;
  return scrolls ? parent : scrollerOf(parent);
}

/** What scrolls the list, be it a box of its own or the whole page, and how far down in that the list begins. */
function useScroller(list: RefObject<HTMLElement | null>, enabled: boolean) {
  // No state: it is found before the virtualizer asks for it, and the list needn't be drawn a second time for that.
  const scroller = useRef<HTMLElement | null>(null);
  const [listTop, setListTop] = useState(0);
  const [, drawAgain] = useReducer((times: number) => times + 1, 0);

  /** Answers whether something else scrolls the list now. */
  const locate = useCallback((): boolean => {
    // One that was hidden, by a tab or a fold, comes back as it was left.
    if (!list.current?.checkVisibility()) return false;
    const element = enabled && scrollerOf(list.current);
    if (!element) return false;
    const isOther = element !== scroller.current;
    scroller.current = element;
    const below = list.current.getBoundingClientRect().top - element.getBoundingClientRect().top + element.scrollTop;
    // Millions of pixels down, the browser's figures waver by less than this.
    setListTop((known) => (Math.abs(known - below) < 2 ? known : below));
    return isOther;
  }, [list, enabled]);

  useLayoutEffect(() => void locate());
  const currentScroller = scroller.current;
  // A list in a closed tab has no place yet, and one below a fold moves without being drawn again.
  // biome-ignore lint/correctness/useExhaustiveDependencies: what scrolls it has other children
  useLayoutEffect(() => {
    if (!enabled || !list.current) return;
    const sizes = new ResizeObserver(() => locate() && drawAgain());
    for (const element of [list.current, ...(scroller.current?.children ?? [])]) sizes.observe(element);
    return () => sizes.disconnect();
  }, [list, enabled, currentScroller, locate]);

  return { scroller, listTop };
}

/**
 * Picks the rows of a long list that are in view, whatever their heights. The row at `current` is always among them,
 * so that scrolling doesn't take the focus away.
 */
export function useRowsInView(
  list: RefObject<HTMLElement | null>,
  keys: readonly string[],
  current: number,
  rowRem = GUESSED_ROW_REM,
  /** The height of the list's own box, so that its first drawing has the right rows. 0 when it has none. */
  boxRem = 0,
): RowsInView {
  // A tall row costs as much to draw as several usual ones.
  const usualRows = rowRem / GUESSED_ROW_REM;
  const isTooLong = keys.length * usualRows > MOST_ROWS_DRAWN_WHOLE;
  // Once long it stays so: a list that is being worked off would jump on passing the limit.
  const [isLong, setLong] = useState(isTooLong);
  if (!isLong && isTooLong) setLong(true);

  const { scroller, listTop } = useScroller(list, isLong);
  const [guessedHeight] = useState(() => rowRem * pxPerRem());
  // Spare rows serve scrolling only. Before that they would double the work of showing the list.
  const [hasScrolled, setScrolled] = useState(false);
  const virtualizer = useVirtualizer<HTMLElement, HTMLElement>({
    enabled: isLong,
    count: keys.length,
    getScrollElement: () => scroller.current,
    getItemKey: useCallback((index: number) => keys[index] ?? index, [keys]),
    estimateSize: () => guessedHeight,
    initialRect: { width: 0, height: boxRem * pxPerRem() },
    // A hidden row has no height. Believed, that would leave room for one more row, without end.
    measureElement: (row, entry, instance) =>
      row.checkVisibility()
        ? measureElement(row, entry, instance)
        : (instance.measurementsCache[instance.indexFromElement(row)]?.size ?? guessedHeight),
    overscan: hasScrolled ? Math.ceil(ROWS_BEYOND_THE_EDGE / usualRows) : 0,
    scrollMargin: listTop,
  });
  const inView = virtualizer.getVirtualItems();
  const { scrollOffset } = virtualizer;
  if (!hasScrolled && scrollOffset) setScrolled(true);

  // Rows that come or go above the view must not move what the author is reading.
  const lastDrawing = useRef({ keys, inView });
  useLayoutEffect(() => {
    const { keys: keysBefore, inView: rows } = lastDrawing.current;
    lastDrawing.current = { keys, inView };
    if (keysBefore === keys || !scrollOffset || scrollOffset <= listTop) return;
    // The current row may be the very one that the author is moving.
    const anchor = rows.find(({ key, end }) => end > scrollOffset && key !== keys[current] && keys.includes(`${key}`));
    const place = anchor && virtualizer.measurementsCache[keys.indexOf(`${anchor.key}`)];
    if (place && place.start !== anchor.start) virtualizer.scrollToOffset(scrollOffset + place.start - anchor.start);
  });

  function reveal(index: number): void {
    rowElement(list.current, index)?.scrollIntoView({ block: 'nearest' });
    // After a jump the rows around it are yet to be measured; this follows the row until they are.
    if (isLong && !inView.some((item) => item.index === index)) virtualizer.scrollToIndex(index);
  }

  function rowsPerPage(): number {
    if (!list.current) return 1;
    const rows = [...list.current.children];
    const rowHeight = rows.reduce((sum, row) => sum + row.clientHeight, 0) / rows.length;
    return Math.max(1, Math.floor((scrollerOf(list.current) ?? list.current).clientHeight / rowHeight) - 1);
  }

  if (!isLong) {
    const drawn = keys.map((_, index) => ({ index, marginTop: 0 }));
    return { drawn, style: undefined, measure: undefined, reveal, rowsPerPage };
  }
  const items = including(inView, virtualizer.measurementsCache[current]);
  return {
    drawn: items.map(({ index, start }, at) => ({ index, marginTop: start - (items[at - 1]?.end ?? listTop) })),
    style: { height: virtualizer.getTotalSize(), overflowAnchor: 'none' },
    measure: virtualizer.measureElement,
    reveal,
    rowsPerPage,
  };
}

function including(items: VirtualItem[], item: VirtualItem | undefined): VirtualItem[] {
  if (!item || items.some(({ index }) => index === item.index)) return items;
  return [...items, item].sort((one, other) => one.index - other.index);
}
