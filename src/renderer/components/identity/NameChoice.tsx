import { useMemo } from 'react';
import { inNameOrder } from '../../../shared/common/collator';
import type { ChoiceProps } from '../shared/fields/Choice';
import { SearchChoice } from '../shared/fields/SearchChoice';

const NAMES = { one: 'name', many: 'names' };

/** The options for every name but one. Thousands are sorted once, and not at each letter typed beside them. */
export const useOtherNames = (names: readonly string[], ownName: string) =>
  useMemo(
    () =>
      names
        .filter((name) => name !== ownName)
        .sort(inNameOrder)
        .map((name) => ({ value: name, label: name })),
    [names, ownName],
  );

/** One of the series' names, or none: the empty value, which reads as `none`. */
export function NameChoice({ none, options, ...choice }: ChoiceProps<string, { group?: string }> & { none: string }) {
  const isChosen = choice.value !== '';
  const entries = useMemo(
    () => (isChosen ? [{ value: '', label: none }, ...options] : options),
    [isChosen, none, options],
  );
  return <SearchChoice wide {...choice} noun={NAMES} placeholder={none} options={entries} />;
}
