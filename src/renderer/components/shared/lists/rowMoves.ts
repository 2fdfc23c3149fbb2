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
export function placeAfterChange(keysBefore: readonly string[], index: number, keysNow: readonly string[]): number {
  const key = keysBefore[index];
  if (key === undefined || keysNow[index] === key) return Math.max(0, Math.min(index, keysNow.length - 1));
  const newIndex = keysNow.indexOf(key);
  if (newIndex >= 0) return newIndex;
  const above = new Set(keysBefore.slice(0, index));
  return Math.max(0, Math.min(keysNow.findLastIndex((other) => above.has(other)) + 1, keysNow.length - 1));
}
