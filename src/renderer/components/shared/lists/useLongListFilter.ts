import { useMemo, useState } from 'react';

/**
 * A plain filter that a list has only while it is longer than `over` rows; `box` is what `ListSearch` needs, or null
 * until then. The typed text is looked for as one piece.
 */
export function useLongListFilter<Row>(rows: readonly Row[], over: number, textOf: (row: Row) => string) {
  const [query, setQuery] = useState('');
  // A list that has shrunk has no box any more in which to take the filter back.
  const isOffered = rows.length > over;
  const needle = isOffered ? query.trim().toLowerCase() : '';
  const isFiltering = needle !== '';
  // biome-ignore lint/correctness/useExhaustiveDependencies: what a row says follows from the row
  const texts = useMemo(() => (isFiltering ? rows.map((row) => textOf(row).toLowerCase()) : null), [rows, isFiltering]);
  const matches = useMemo(
    () => (texts ? rows.filter((_, at) => texts[at]?.includes(needle)) : rows),
    [rows, texts, needle],
  );
  return { rows: matches, query, box: isOffered ? { value: query, onChange: setQuery } : null };
}
