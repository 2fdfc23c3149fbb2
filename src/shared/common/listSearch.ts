import { plainLetters } from './plainLetters';

/**
 * The one way in which lists are searched. A list hands over exactly the texts that its rows show, so that no row stays
 * for a word that is nowhere on screen.
 */

export interface ListSlice<Row> {
  rows: readonly Row[];
  matched: number;
  total: number;
  reason: 'inert' | 'empty' | 'no-matches' | 'matches';
}

/** What a list calls the things it holds. */
export interface ListNoun {
  one: string;
  many: string;
}

type Texts = readonly unknown[];

export const isInertQuery = (query: string): boolean => query.trim() === '';

function matcherOf(query: string): (texts: Texts) => boolean {
  const needle = plainLetters(query.trim());
  const holds = (text: unknown) => text !== null && text !== undefined && plainLetters(String(text)).includes(needle);
  return (texts) => needle === '' || texts.some(holds);
}

export const matchesQuery = (texts: Texts, query: string): boolean => matcherOf(query)(texts);

/** Why a search shows what it shows. */
export function outcomeOf(query: string, matched: number, total: number): ListSlice<unknown>['reason'] {
  if (isInertQuery(query)) return 'inert';
  if (total === 0) return 'empty';
  return matched === 0 ? 'no-matches' : 'matches';
}

export function filterList<Row>(rows: readonly Row[], query: string, textsOf: (row: Row) => Texts): ListSlice<Row> {
  const matches = matcherOf(query);
  const matchingRows = isInertQuery(query) ? rows : rows.filter((row) => matches(textsOf(row)));
  const [matched, total] = [matchingRows.length, rows.length];
  return { rows: matchingRows, matched, total, reason: outcomeOf(query, matched, total) };
}

/** What a search did to a list, and how to see the rest of it; null while nothing is searched for. */
export function listFilterSentence(
  { matched, total, reason }: Omit<ListSlice<unknown>, 'rows'>,
  { one, many }: ListNoun,
): string | null {
  const hidden = total - matched;
  switch (reason) {
    case 'inert':
      return null;
    case 'empty':
      return `There are no ${many} here to search.`;
    case 'no-matches':
      return `No ${one} matches what you typed. All ${total} ${total === 1 ? 'is' : 'are'} hidden — clear the search to see ${total === 1 ? 'it' : 'them'}.`;
    case 'matches':
      if (hidden === 0) return `All ${total} ${many} match — nothing is hidden.`;
      return `${matched} of ${total} ${many} · ${hidden} hidden by this search — clear it to see ${hidden === 1 ? 'it' : 'them all'}.`;
  }
}

export const listFilterTone = ({ reason }: Pick<ListSlice<unknown>, 'reason'>): 'empty' | 'normal' =>
  reason === 'no-matches' || reason === 'empty' ? 'empty' : 'normal';

/** For a list that draws only its first rows; null when it draws them all. */
export function capNote(rowsShown: number, rowsMatched: number, { many }: ListNoun): string | null {
  const withheld = rowsMatched - rowsShown;
  if (withheld <= 0) return null;
  return `Showing the first ${rowsShown} of ${rowsMatched} ${many} — this list stops at ${rowsShown}; narrow the search to reach the other ${withheld}.`;
}

/** Filters a drop-down. A choice that is no longer among its options counts as none, an empty text. */
export function filterOptions(
  options: readonly string[],
  query: string,
  selected: string,
): ListSlice<string> & { selected: string } {
  const slice = filterList(options, query, (option) => [option]);
  return { ...slice, selected: slice.reason === 'inert' || slice.rows.includes(selected) ? selected : '' };
}

/** Names that may mean one subject, as far as a search reads them. */
export interface NameGroup {
  subjectKind: string;
  members: readonly { name: string }[];
  proposal?: { canonicalRef?: string | null } | null;
}

export interface IdentityQueueView<Group> {
  visible: Group[];
  /** By kind, those that the search found, whether their kind is shown or not. */
  kindCounts: [kind: string, groups: number][];
  matchedByText: number;
}

function groupMemberNames({ members, proposal }: NameGroup): string[] {
  const names = members.map(({ name }) => name);
  return proposal?.canonicalRef ? [...names, proposal.canonicalRef] : names;
}

const matchingGroups = <Group extends NameGroup>(groups: readonly Group[], query: string): readonly Group[] =>
  filterList(groups, query, groupMemberNames).rows;

function countKinds(groups: readonly NameGroup[]): [string, number][] {
  const counts = new Map<string, number>();
  for (const { subjectKind } of groups) counts.set(subjectKind, (counts.get(subjectKind) ?? 0) + 1);
  return [...counts].sort(([one], [other]) => (one < other ? -1 : 1));
}

export function filterIdentityQueue<Group extends NameGroup>(
  groups: readonly Group[],
  kindsOff: ReadonlySet<string>,
  query: string,
): IdentityQueueView<Group> {
  const matching = matchingGroups(groups, query);
  return {
    visible: matching.filter(({ subjectKind }) => !kindsOff.has(subjectKind)),
    kindCounts: countKinds(matching),
    matchedByText: matching.length,
  };
}
