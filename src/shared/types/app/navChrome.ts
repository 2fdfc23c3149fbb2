/** The navigation rail as a table: a page joins the rail by a row here. */

export interface NavGroup {
  id: string;
  label: string;
  defaultOpen: boolean;
}

export type NavBadge = 'pendingIdentity' | 'citationCount' | 'retconCount' | 'unplacedCount';
export type NavCounts = Partial<Record<NavBadge, number>>;

export interface NavEntry {
  route: string;
  label: string;
  /** Null for the area above the groups. */
  group: string | null;
  /** Drawn even when no series is open. */
  alwaysVisible?: true;
  /** The counter whose number the entry shows. */
  badge?: NavBadge;
  /** Where the entry leads instead while its counter is above zero. */
  badgeRoute?: string;
}

export const NAV_GROUPS: readonly NavGroup[] = [
  { id: 'ingest', label: 'Ingest', defaultOpen: true },
  { id: 'reference', label: 'Reference', defaultOpen: true },
  { id: 'map', label: 'Map', defaultOpen: true },
  { id: 'reading-order', label: 'Reading Order', defaultOpen: true },
];

export const NAV_ENTRIES: readonly NavEntry[] = [
  { route: '/', label: 'Dashboard', group: null, alwaysVisible: true },
  { route: '/search', label: 'Search', group: null },
  { route: '/writers-room', label: "Writer's Room", group: null },
  { route: '/writing-runs', label: 'Writing Runs', group: null },
  { route: '/ingestion', label: 'Ingestion Review', group: 'ingest' },
  { route: '/identity', label: 'Identity Queue', group: 'ingest', badge: 'pendingIdentity' },
  { route: '/ratify', label: 'Ratification', group: 'ingest' },
  { route: '/citations', label: 'Quotes to check', group: 'ingest', badge: 'citationCount' },
  { route: '/retcons', label: 'Retcons', group: 'ingest', badge: 'retconCount' },
  { route: '/graph', label: 'Knowledge Graph', group: 'reference' },
  { route: '/tables', label: 'Tables', group: 'reference' },
  { route: '/vocabularies', label: 'Vocabularies', group: 'reference' },
  { route: '/lexicon', label: 'Lexicon', group: 'reference' },
  { route: '/kinship', label: 'Kinship Query', group: 'reference' },
  { route: '/arrangements', label: 'Arrangements', group: 'reading-order' },
  { route: '/timeline', label: 'Timeline', group: 'reading-order' },
  { route: '/map', label: 'Globe', group: 'map', badge: 'unplacedCount', badgeRoute: '/map?tray=open' },
  { route: '/local-map', label: 'Frames', group: 'map' },
  { route: '/terrain-import', label: 'Terrain Import', group: 'map' },
];

export const entriesInGroup = (groupId: string): NavEntry[] => NAV_ENTRIES.filter((entry) => entry.group === groupId);
export const unassignedEntries = (): NavEntry[] => NAV_ENTRIES.filter((entry) => entry.group === null);

/** What waits inside a closed group; null when nothing does. */
export function rollUpBadge(groupId: string, counts: NavCounts): number | null {
  const waitingCounts = entriesInGroup(groupId)
    .map(({ badge }) => (badge ? counts[badge] : undefined))
    .filter((count): count is number => Number.isFinite(count) && Number(count) > 0);
  return waitingCounts.length > 0 ? waitingCounts.reduce((sum, count) => sum + count, 0) : null;
}

/** The left indent for each depth, in rem. */
export const NAV_INDENT_REM = [0, 0.75, 1.5] as const;
export const NAV_MAX_DEPTH = NAV_INDENT_REM.length - 1;

export function navIndentRem(depth: number): number {
  return NAV_INDENT_REM[Math.min(NAV_MAX_DEPTH, Math.max(0, Math.trunc(depth)))] ?? 0;
}
