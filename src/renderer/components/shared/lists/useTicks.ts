import { useMemo, useRef, useState } from 'react';

export interface Ticks<Row> {
  /** The ticked rows that are shown, in their order. Act on these, and nothing is done to a row unseen. */
  rows: Row[];
  shownCount: number;
  /** Ticked, but hidden by a search or filter; they count again when they are back. */
  hiddenCount: number;
  has(key: string): boolean;
  toggle(key: string): void;
  /** Ticks every shown row from the one toggled last up to this one. Without such a row it is `toggle`. */
  extendTo(key: string): void;
  add(keys: readonly string[]): void;
  /** Ticks all that are shown, or unticks them when all of them are ticked. */
  toggleShown(): void;
  /** The hidden ones too. */
  clear(): void;
}

type TickedKeys = ReadonlySet<string>;

/** The rows of a list that the author has ticked. They are kept by key, so they outlast a new reading of the list. */
export function useTicks<Row>({
  rows,
  allRows = rows,
  rowKey,
  heldBy,
}: {
  /** The rows that are shown. */
  rows: readonly Row[];
  /** The rows before any search or filter. */
  allRows?: readonly Row[];
  rowKey(row: Row): string;
  /** For ticks that outlive the list, in a store. */
  heldBy?: [ticked: TickedKeys, setTicked: (ticked: TickedKeys) => void];
}): Ticks<Row> {
  const ownState = useState<TickedKeys>(new Set());
  const [ticked, setTicked] = heldBy ?? ownState;
  const anchor = useRef<string | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a row's key never changes
  const { tickedRows, hiddenCount } = useMemo(() => {
    const tickedOf = (some: readonly Row[]) => (ticked.size === 0 ? [] : some.filter((row) => ticked.has(rowKey(row))));
    const tickedRows = tickedOf(rows);
    return { tickedRows, hiddenCount: allRows === rows ? 0 : tickedOf(allRows).length - tickedRows.length };
  }, [rows, allRows, ticked]);

  const add = (keys: readonly string[]): void => setTicked(new Set([...ticked, ...keys]));
  function remove(keys: readonly string[]): void {
    const newTicked = new Set(ticked);
    for (const key of keys) newTicked.delete(key);
    setTicked(newTicked);
  }

  function toggle(key: string): void {
    anchor.current = key;
    (ticked.has(key) ? remove : add)([key]);
  }

  function extendTo(key: string): void {
    const keys = rows.map(rowKey);
    const [from, to] = [anchor.current === null ? -1 : keys.indexOf(anchor.current), keys.indexOf(key)];
    if (from < 0 || to < 0) toggle(key);
    else add(keys.slice(Math.min(from, to), Math.max(from, to) + 1));
  }

  return {
    rows: tickedRows,
    shownCount: rows.length,
    hiddenCount,
    has: (key) => ticked.has(key),
    toggle,
    extendTo,
    add,
    toggleShown() {
      anchor.current = null;
      (tickedRows.length === rows.length ? remove : add)(rows.map(rowKey));
    },
    clear() {
      anchor.current = null;
      setTicked(new Set());
    },
  };
}
