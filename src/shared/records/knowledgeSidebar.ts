import { filterList, isInertQuery, type ListSlice, outcomeOf } from '../common/listSearch';
import type { CharacterRecord } from '../types/records/character';
import type {
  KnowledgeDraft,
  KnowledgeLocation,
  KnowledgeNote,
  KnowledgeStoryArc,
  PropProfile,
  SecretProfile,
} from '../types/records/records';
import type { StoryEventWithChapter } from '../types/timeline/timeline';

/** The lists of the bible beside the writers' room, which one query searches together. */

export interface ListedRecords {
  character: CharacterRecord;
  location: KnowledgeLocation;
  prop: PropProfile;
  arc: KnowledgeStoryArc;
  secret: SecretProfile;
  event: StoryEventWithChapter;
  draft: KnowledgeDraft;
  role: KnowledgeNote;
  reference: KnowledgeNote;
}
export type ListKind = keyof ListedRecords;
export type SidebarLists = { [Kind in ListKind]: readonly ListedRecords[Kind][] };

/** What a row shows, which is also what it is found by. What only the editors show finds nothing. */
export const LIST_SEARCH_TEXT: { [Kind in ListKind]: (record: ListedRecords[Kind]) => unknown[] } = {
  character: ({ name, role }) => [name, role],
  location: ({ name, locationType, sceneHeadingFormat, mood, subLocations }) => [
    ...[name, locationType, sceneHeadingFormat, mood],
    ...subLocations.map((room) => room.name),
  ],
  prop: ({ name, propType, currentHolder, currentStatus }) => [name, propType, currentHolder, currentStatus],
  arc: ({ name, type, summary, currentStatus }) => [name, type, summary, currentStatus],
  secret: ({ name, secretType, keeper, currentStatus }) => [name, secretType, keeper, currentStatus],
  event: ({ title, description, chapterTitle, timeAnchor, participants }) => [
    ...[title, description, chapterTitle, timeAnchor],
    ...participants.map(({ entityRef }) => entityRef),
  ],
  draft: ({ filename, version, stage }) => [filename, version, stage],
  role: ({ name }) => [name],
  reference: ({ name }) => [name],
};

export const LIST_SEARCH_ORDER = Object.keys(LIST_SEARCH_TEXT) as ListKind[];

export const LIST_SECTION_VALUE: Record<ListKind, string> = {
  character: 'characters',
  location: 'locations',
  prop: 'props',
  arc: 'arcs',
  secret: 'secrets',
  event: 'events',
  draft: 'drafts',
  role: 'roles',
  reference: 'references',
};

export const LIST_LABEL: Record<ListKind, string> = {
  character: 'Characters',
  location: 'Locations',
  prop: 'Props',
  arc: 'Story Arcs',
  secret: 'Secrets',
  event: 'Events',
  draft: 'Drafts',
  role: 'Roles',
  reference: 'References',
};

const filterSidebarList = <Kind extends ListKind>(
  kind: Kind,
  rows: readonly ListedRecords[Kind][],
  query: string,
): ListSlice<ListedRecords[Kind]> => filterList(rows, query, LIST_SEARCH_TEXT[kind]);

interface SidebarChip {
  kind: ListKind;
  count: number;
  total: number;
  /** Whether the author switched the list off. */
  hidden: boolean;
}

export interface SidebarFilter {
  lists: { [Kind in ListKind]: ListSlice<ListedRecords[Kind]> };
  visibleKinds: ListKind[];
  chips: SidebarChip[];
  /** There is something to show, and each list that holds it is switched off. */
  allHidden: boolean;
  totalMatched: number;
  totalRows: number;
  listsWithMatches: number;
  totalLists: number;
  reason: ListSlice<unknown>['reason'];
}

export function filterSidebar(
  records: SidebarLists,
  query: string,
  hiddenKinds: ReadonlySet<ListKind> = new Set(),
): SidebarFilter {
  const lists = Object.fromEntries(
    LIST_SEARCH_ORDER.map((kind) => [kind, filterSidebarList(kind, records[kind], query)]),
  ) as SidebarFilter['lists'];
  const sizes = LIST_SEARCH_ORDER.map((kind) => ({ kind, ...lists[kind], hidden: hiddenKinds.has(kind) }));
  const totalMatched = sizes.reduce((sum, { matched }) => sum + matched, 0);
  const totalRows = sizes.reduce((sum, { total }) => sum + total, 0);
  const isInert = isInertQuery(query);
  const visibleKinds = sizes
    .filter(({ hidden, matched }) => !hidden && (isInert || matched > 0))
    .map(({ kind }) => kind);
  return {
    lists,
    visibleKinds,
    chips: sizes
      .filter(({ total }) => total > 0)
      .map(({ kind, matched, total, hidden }) => ({ kind, count: matched, total, hidden })),
    allHidden: totalMatched > 0 && visibleKinds.length === 0,
    totalMatched,
    totalRows,
    listsWithMatches: sizes.filter(({ matched }) => matched > 0).length,
    totalLists: sizes.length,
    reason: outcomeOf(query, totalMatched, totalRows),
  };
}

export function sidebarSummary(filter: SidebarFilter, query: string): string {
  if (filter.allHidden) return 'Every list is switched off. Turn one back on below.';
  if (filter.reason === 'no-matches') return `Nothing matches “${query.trim()}”.`;
  if (filter.reason === 'empty') return 'This series has nothing in it yet.';
  return `${filter.totalMatched} match in ${filter.listsWithMatches} of ${filter.totalLists} lists.`;
}

/** A search opens the lists that hold something; without one they stand as the author left them. */
export const sidebarOpenSections = (
  chosen: readonly string[],
  { visibleKinds }: SidebarFilter,
  query: string,
): readonly string[] => (isInertQuery(query) ? chosen : visibleKinds.map((kind) => LIST_SECTION_VALUE[kind]));
