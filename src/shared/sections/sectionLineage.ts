import { groupBy } from '../common/groupBy';
import { isInBook, type LineageRow, type RosterEntry } from '../types/sections/section';

interface Relative {
  parentId: string | null;
}

/** The first of a section's family, and how many steps up it stands. A loop in the links ends the walk. */
export function familyRoot(rows: ReadonlyMap<string, Relative>, id: string): { rootId: string; depth: number } {
  const line = new Set([id]);
  let rootId = id;
  for (;;) {
    const parentId = rows.get(rootId)?.parentId;
    if (!parentId || !rows.has(parentId) || line.has(parentId)) return { rootId, depth: line.size - 1 };
    line.add(parentId);
    rootId = parentId;
  }
}

type Placeable = Relative & { id: string; number: number };

/** The families of a book's sections, and which member of each has a place in the book. */
export function familiesIn<Row extends Placeable>(outline: readonly Row[]) {
  const rows = new Map(outline.map((row) => [row.id, row]));
  const rootOf = (id: string): string => familyRoot(rows, id).rootId;
  const placedRows = groupBy(
    outline.filter(({ number }) => isInBook(number)),
    ({ id }) => rootOf(id),
  );
  return { rootOf, placedIn: (rootId: string): Row | undefined => placedRows.get(rootId)?.[0] };
}

/** Answers which member of a section's family has a place in the book, if any has. */
export function placedRelativeIn<Row extends Placeable>(
  outline: readonly Row[],
): (sectionId: string) => Row | undefined {
  const { rootOf, placedIn } = familiesIn(outline);
  return (sectionId) => placedIn(rootOf(sectionId));
}

type Unplaced = Omit<LineageRow, 'depth' | 'inBook'>;

const bySpawn = (a: Unplaced, b: Unplaced): number =>
  a.createdAt < b.createdAt ? -1 : a.createdAt > b.createdAt ? 1 : 0;

/**
 * Orders a book's sections as a forest: each original with its variants beneath it, in the book's order. Those made in
 * one second stay in the order in which they are given.
 */
export function buildLineageOrder(rows: Unplaced[]): LineageRow[] {
  const ids = new Set(rows.map(({ id }) => id));
  const childrenOf = groupBy([...rows].sort(bySpawn), ({ parentId }) =>
    parentId !== null && ids.has(parentId) ? parentId : null,
  );

  const familyOf = (row: Unplaced, depth: number): LineageRow[] => [
    { ...row, depth, inBook: isInBook(row.number) },
    ...(childrenOf.get(row.id) ?? []).flatMap((child) => familyOf(child, depth + 1)),
  ];
  const families = (childrenOf.get(null) ?? []).map((root) => {
    const members = familyOf(root, 0);
    const places = members.filter(({ inBook }) => inBook).map(({ number }) => number);
    return { members, place: Math.min(...places, Number.MAX_SAFE_INTEGER) };
  });
  // Families without a place share the last one, and the sort leaves equals in the order in which they were spawned.
  return families.sort((a, b) => a.place - b.place).flatMap(({ members }) => members);
}

/**
 * A roster in the order in which the book is read: by place, and what has none below its family's first. A family that
 * isn't in the arrangement comes last.
 */
export function inReadingOrder(roster: readonly RosterEntry[]): RosterEntry[] {
  // In a roster each family follows its original, which stands at depth 0.
  const families: RosterEntry[][] = [];
  for (const entry of roster) {
    if (entry.depth === 0 || families.length === 0) families.push([]);
    families.at(-1)?.push(entry);
  }
  return families
    .flatMap((family) => {
      const firstPlace = Math.min(...family.map(({ position }) => position ?? Number.POSITIVE_INFINITY));
      return family.map((entry) => ({
        entry,
        place: entry.position ?? firstPlace,
        unplaced: Number(entry.position === null),
      }));
    })
    .sort((a, b) => (a.place === b.place ? a.unplaced - b.unplaced : a.place - b.place))
    .map(({ entry }) => entry);
}
