import { hasAuthoredBody } from '../../../shared/sections/sectionBody';
import { familyRoot } from '../../../shared/sections/sectionLineage';
import { isBranchedSection, originOfWords, type RosterEntry } from '../../../shared/types/sections/section';
import { listArrangements } from '../../db/queries/sections/arrangements';
import { getChapter } from '../../db/queries/sections/chapters';
import { type OutlineRow, outlineOf } from '../../db/queries/sections/spine';

type SortKey = readonly (string | number)[];

/** Families stand where their first chapter begins in the manuscript, those written here after them. */
function rosterSortKey(row: OutlineRow, root: OutlineRow, depth: number): SortKey {
  const rank = root.charStart === null ? 1 : 0;
  return [rank, root.charStart ?? 0, root.createdAt, root.row, depth, row.createdAt, row.row];
}

function compareRosterKeys(a: SortKey, b: SortKey): number {
  const differing = a.findIndex((part, index) => part !== b[index]);
  if (differing < 0) return 0;
  return (a[differing] as string) < (b[differing] as string) ? -1 : 1;
}

/** The outline has no prose. Only a chapter that was planned or edited here, and stands in a file as well, is asked for it. */
const hasOwnText = (id: string): boolean => hasAuthoredBody(getChapter(id)?.bodyText ?? '');

/** Every section of a book in an order that no arrangement moves, each with its place in the chosen arrangement. */
export function listChapterRoster(bookId: string, arrangementId: string | null): RosterEntry[] {
  const rows = outlineOf(bookId);
  if (rows.length === 0) return [];
  const byId = new Map(rows.map((row) => [row.id, row]));
  const chosen = listArrangements(bookId).find((arrangement) =>
    arrangementId === null ? arrangement.isWorking : arrangement.id === arrangementId,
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
        origin: originOfWords(row, () => hasOwnText(row.id)),
        depth,
      };
      return { entry, key: rosterSortKey(row, byId.get(rootId) ?? row, depth) };
    })
    .sort((a, b) => compareRosterKeys(a.key, b.key))
    .map(({ entry }) => entry);
}
