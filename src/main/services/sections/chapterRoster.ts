import { eq } from 'drizzle-orm';
import { isBranchedSection, type RosterEntry } from '../../../shared/types/section';
import { getDatabase, schema } from '../../db/database';
import { listArrangements } from '../../db/queries/arrangements';
import { familyRoot } from '../../db/queries/sections';

const { chapters } = schema;

type RosterRow = ReturnType<typeof rosterRows>[number];

function rosterRows(bookId: string) {
  const { id, title, parentId, branchReason, charStart, createdAt, detectionSource } = chapters;
  return getDatabase()
    .select({ id, title, parentId, branchReason, charStart, createdAt, origin: detectionSource })
    .from(chapters)
    .where(eq(chapters.bookId, bookId))
    .all();
}

type SortKey = readonly (string | number)[];

/** Families stand where their first chapter begins in the manuscript, those written here after them. */
function rosterSortKey(row: RosterRow, root: RosterRow, depth: number): SortKey {
  const written = root.charStart === null ? 1 : 0;
  return [written, root.charStart ?? 0, root.createdAt, root.id, depth, row.createdAt, row.id];
}

export function compareRosterKeys(a: SortKey, b: SortKey): number {
  const differing = a.findIndex((part, index) => part !== b[index]);
  if (differing < 0) return 0;
  return (a[differing] as string) < (b[differing] as string) ? -1 : 1;
}

/** Every section of a book in an order that no arrangement moves, each with its place in the chosen arrangement. */
export function listChapterRoster(bookId: string, arrangementId: string | null): RosterEntry[] {
  const rows = rosterRows(bookId);
  if (rows.length === 0) return [];
  const byId = new Map(rows.map((row) => [row.id, row]));
  const chosen = listArrangements(bookId).find((one) =>
    arrangementId === null ? one.isWorking : one.id === arrangementId,
  );
  const positions = new Map(chosen?.slots.map((slot) => [slot.chapterId, slot.position]));
  return rows
    .map((row) => {
      const { rootId, depth } = familyRoot(byId, row.id);
      const position = positions.get(row.id) ?? null;
      const entry: RosterEntry = {
        chapterId: row.id,
        title: row.title,
        inArrangement: position !== null,
        position,
        isVariant: isBranchedSection(row),
        branchReason: row.branchReason,
        hasSpan: row.charStart !== null,
        origin: row.origin,
        depth,
      };
      return { entry, key: rosterSortKey(row, byId.get(rootId) ?? row, depth) };
    })
    .sort((a, b) => compareRosterKeys(a.key, b.key))
    .map(({ entry }) => entry);
}
