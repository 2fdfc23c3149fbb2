/*
 * Filters, orders and sums up the model rows of one provider. A row matches on its model name or
 * on the title of a book it read; an empty query matches each row that has a name. Filtering makes
 * a new array, so the sort leaves the report's own rows untouched.
 */
import { providerNeedsApiKey } from '../../../../shared/ai/constants';
import { byCodeUnits, inNameOrder } from '../../../../shared/common/collator';
import { MODEL_STATUSES, type ModelReportGroup, type ModelReportRow } from '../../../../shared/types/ai/modelReport';

export const SORT_WORDS = { newest: 'Newest first', name: 'Name', status: 'Status' };
/**
 * Derived from the labels, so adding a sort order there also demands a comparator below.
 */
export type ModelSort = keyof typeof SORT_WORDS;

const ORDERS: Record<ModelSort, (row: ModelReportRow, otherRow: ModelReportRow) => number> = {
  // The arguments are swapped to put the greater stored time first.
  newest: (one, other) => byCodeUnits(other.firstSeen, one.firstSeen),
  // Zero is falsy, so matchingRows falls through to its tie-break by name.
  name: () => 0,
  // The order of MODEL_STATUSES decides which status comes first.
  status: (one, other) => MODEL_STATUSES.indexOf(one.status) - MODEL_STATUSES.indexOf(other.status),
};

/** `query` is in lower case. */
export const matchingRows = (rows: readonly ModelReportRow[], query: string, sort: ModelSort): ModelReportRow[] =>
  rows
    .filter(({ model, books }) =>
      [model, ...books.map(({ title }) => title)].some((text) => text.toLowerCase().includes(query)),
    )
    .sort((one, other) => ORDERS[sort](one, other) || inNameOrder(one.model, other.model));

/** `matches` is null while nothing is searched for. */
export function groupSummary({ provider, rows, counts }: ModelReportGroup, matches: number | null): string {
  if (rows.length === 0) return 'none seen yet';
  // New models count as listed too: 10 listed, 2 new and 1 retired give "12 listed · 2 new · 1
  // retired". Parts that are false drop out, while a search without hits still says "0 match".
  return [
    `${counts.listed + counts.new} listed`,
    counts.new > 0 && `${counts.new} new`,
    counts.retired > 0 && `${counts.retired} ${providerNeedsApiKey(provider) ? 'retired' : 'removed'}`,
    counts['not-checked'] > 0 && `${counts['not-checked']} not checked`,
    matches !== null && `${matches} match`,
  ]
    .filter(Boolean)
    .join(' · ');
}
