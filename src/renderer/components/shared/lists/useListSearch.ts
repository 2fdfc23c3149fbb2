import { useMemo, useState } from 'react';
import { filterList, type ListNoun, listFilterSentence, listFilterTone } from '../../../../shared/common/listSearch';

/** The rows that a search keeps, and in `box` what `ListSearch` needs. `textsOf` gives exactly what a row shows. */
export function useListSearch<Row>(rows: readonly Row[], textsOf: (row: Row) => readonly unknown[], noun: ListNoun) {
  const [query, setQuery] = useState('');
  // biome-ignore lint/correctness/useExhaustiveDependencies: what a row shows follows from the row
  const slice = useMemo(() => filterList(rows, query, textsOf), [rows, query]);
  return {
    rows: slice.rows,
    query,
    box: { value: query, onChange: setQuery, summary: listFilterSentence(slice, noun), tone: listFilterTone(slice) },
  };
}
