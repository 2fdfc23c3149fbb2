import { useMemo, useState } from 'react';
import { filterOptions, type ListNoun, listFilterSentence, listFilterTone } from '../../../../shared/common/listSearch';
import { Choice } from '../../shared/fields/Choice';
import { ListSearch } from '../../shared/lists/ListSearch';

export const PLACE_NOUN: ListNoun = { one: 'place', many: 'places' };

/** One name out of many. A choice that the search hides counts as none until it is shown again. */
export function usePlaceChoice(names: readonly string[]) {
  const [query, setQuery] = useState('');
  const [picked, pick] = useState('');
  const slice = useMemo(() => filterOptions(names, query, picked), [names, query, picked]);
  return {
    /** Empty for none. The names may have changed since it was picked. */
    chosen: slice.rows.includes(picked) ? picked : '',
    slice,
    query,
    setQuery,
    pick,
    clear(): void {
      pick('');
      setQuery('');
    },
  };
}

export function PlaceChoice({
  of: { chosen, slice, query, setQuery, pick },
  label,
  searchLabel,
  noChoice,
}: {
  of: ReturnType<typeof usePlaceChoice>;
  label: string;
  searchLabel: string;
  /** The words of the first entry. */
  noChoice: string;
}) {
  return (
    <>
      <ListSearch
        label={searchLabel}
        placeholder="search places…"
        value={query}
        onChange={setQuery}
        summary={listFilterSentence(slice, PLACE_NOUN)}
        tone={listFilterTone(slice)}
      />
      <Choice
        wide
        hideLabel
        label={label}
        value={chosen}
        options={[{ value: '', label: noChoice }, ...slice.rows.map((name) => ({ value: name, label: name }))]}
        onChange={pick}
      />
    </>
  );
}
