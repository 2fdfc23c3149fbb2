/*
 * Gives the Deleted list its labels, its search text and its order. Search and sort by kind both
 * use the words of `KIND_LABEL`, not the stored keys, so "Lexicon term" is found and ordered under
 * that wording.
 */
import { inNameOrder } from '../common/collator';
import type { DeletedRecord, HistoryKind } from '../types/facts/history';

/** The Deleted list offers a search and a sort when it is longer than this. */
export const SEARCH_OVER = 20;

export const KIND_LABEL: Record<HistoryKind, string> = {
  character: 'Character',
  location: 'Location',
  prop: 'Prop',
  story_arc: 'Story Arc',
  secret: 'Secret',
  series_bible: 'Series Bible',
  role: 'Role',
  reference: 'Reference',
  draft: 'Draft',
  lexicon: 'Lexicon term',
};

export const DELETED_SORTS = { newest: 'Newest', name: 'Name', kind: 'Kind' };
export type DeletedSort = keyof typeof DELETED_SORTS;

export const removalWord = ({ disowned }: DeletedRecord): string => (disowned ? 'Disowned' : 'Deleted');

export const deletedFilterText = (row: DeletedRecord): string =>
  [row.ref, row.name, KIND_LABEL[row.kind], removalWord(row)].join(' ');

/** The rows arrive with the newest first. */
export function sortDeleted(rows: readonly DeletedRecord[], sort: DeletedSort): readonly DeletedRecord[] {
  // This is the caller's own array and not a copy, unlike the result of the other sorts.
  if (sort === 'newest') return rows;
  const kindOf = ({ kind }: DeletedRecord): string => (sort === 'kind' ? KIND_LABEL[kind] : '');
  // By name, `kindOf` gives '' for both rows, so the first comparison ties and `ref` decides.
  return [...rows].sort((one, other) => inNameOrder(kindOf(one), kindOf(other)) || inNameOrder(one.ref, other.ref));
}
