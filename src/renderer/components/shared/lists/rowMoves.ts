/** The row that a key leads to from the row at `from`; undefined for a key that moves nothing. */
export function rowAfterKey(key: string, from: number, count: number, rowsPerPage: () => number): number | undefined {
  const steps: Record<string, () => number> = {
    ArrowUp: () => -1,
    ArrowDown: () => 1,
    PageUp: () => -rowsPerPage(),
    PageDown: rowsPerPage,
    Home: () => -count,
    End: () => count,
  };
  const step = steps[key]?.();
  return step === undefined ? undefined : Math.max(0, Math.min(count - 1, from + step));
}

/** Where a row stands after the list has changed. For one that has left, the row that has come into its place. */
export function placeAfterChange(before: readonly string[], index: number, now: readonly string[]): number {
  const key = before[index];
  if (key === undefined || now[index] === key) return Math.max(0, Math.min(index, now.length - 1));
  const moved = now.indexOf(key);
  if (moved >= 0) return moved;
  const above = new Set(before.slice(0, index));
  return Math.max(0, Math.min(now.findLastIndex((other) => above.has(other)) + 1, now.length - 1));
}
