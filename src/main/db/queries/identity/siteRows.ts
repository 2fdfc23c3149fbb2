import {
  JOINED_SHAPES,
  type JoinedShape,
  type NameChange,
  type PickReading,
  rewriteCell,
} from '../../../../shared/identity/nameRewrites';
import { kindFilterOf, type MergeSite, PROFILE_TABLE, SITES } from '../../../../shared/identity/nameSites';
import type { TableRow } from '../../../../shared/types/identity/identityLedger';
import { identifier } from '../../identifier';
import { hasRow, listTexts, matching, statement, tableColumns, tableExists } from './tableRows';

/** Finds the rows that name a subject. The plan counts what this finds and the merge rewrites it, so the two agree. */

export const listMissingSiteTables = (): string[] =>
  [...new Set(SITES.map(({ table }) => table))].filter((table) => !tableExists(table));

/** The row that a joined reference stands for. */
const JOINED_ROWS: Record<JoinedShape, { table: string; columns: string[] }> = {
  'composite-pipe': { table: 'location_containments', columns: ['child_ref', 'parent_ref'] },
  'relationship-triple': { table: 'character_relationships', columns: ['from_ref', 'to_ref', 'rel_type'] },
  'skill-pipe': { table: 'character_skills', columns: ['char_ref', 'skill_name'] },
};

/** "A|B|C" is A in "B|C" or "A|B" in C: the row that it stands for decides, or else the records that there are. */
export function readingPicker({ kind, losing }: NameChange): PickReading {
  const isKnown = (name: string) => name === losing || hasRow(PROFILE_TABLE[kind], { name });
  return (shape, readings) => {
    const { table, columns } = JOINED_ROWS[shape];
    const standsForRow = (parts: string[]) =>
      tableExists(table) && hasRow(table, Object.fromEntries(columns.map((column, at) => [column, parts[at] ?? ''])));
    // The type of a tie never holds a bar.
    const namesRecords = (parts: string[]) =>
      parts.slice(0, JOINED_SHAPES[shape].names).every(isKnown) && !parts[2]?.includes('|');
    return readings.find(standsForRow) ?? readings.find(namesRecords);
  };
}

/** What tells the rows of a site apart. Its unique columns come before an id, which an edit may replace. */
function keyColumnsOf({ column, shape, kindColumn, uniqueWith, knownBy = [] }: MergeSite, columns: string[]): string[] {
  if (uniqueWith) return [...uniqueWith, kindColumn ?? column, column].filter((key) => columns.includes(key));
  if (shape === 'prefixed') return [column];
  const [keyColumn] = ['id', 'name', 'source_event_id', 'chapter_number'].filter((key) => columns.includes(key));
  return keyColumn === undefined ? [] : [keyColumn, ...knownBy];
}

/** A first sieve, which the exact rule follows. In JSON a name may stand with escapes, so any escape passes. */
function sieveOf({ column, shape }: MergeSite): string {
  const cell = identifier(column);
  if (shape === 'scalar') return `${cell} = ?`;
  return ['json-array', 'json-keys', 'mint-json', 'pipe-segments'].includes(shape)
    ? `(instr(${cell}, ?) OR instr(${cell}, '\\'))`
    : `instr(${cell}, ?)`;
}

/** The other records whose names hold this one beside a bar. An id that names one of them only seems to name this. */
const longerNames = ({ kind, losing }: NameChange): string[] =>
  listTexts(PROFILE_TABLE[kind], 'name').filter((name) => name.includes(`${losing}|`) || name.includes(`|${losing}`));

export interface SiteRow {
  key: TableRow;
  cell: string;
  rewritten: string;
}

/** The rows of a site that name the losing name; null when the site isn't for the kind or an older series lacks it. */
export function findSiteRows(site: MergeSite, change: NameChange): SiteRow[] | null {
  const ofKind = kindFilterOf(site, change.kind);
  const columns = ofKind ? tableColumns(site.table) : [];
  if (!ofKind || !columns.includes(site.column)) return null;
  const keyColumns = [...new Set(keyColumnsOf(site, columns))].map(identifier);
  const rows = statement(
    `SELECT ${identifier(site.column)} AS cell, ${keyColumns.join(', ')} FROM ${identifier(site.table)}
     WHERE ${matching(ofKind)} AND ${sieveOf(site)}`,
  ).all(Object.values(ofKind), change.losing) as TableRow[];
  const pick = readingPicker(change);
  const holders = site.shape === 'pipe-segments' && rows.length > 0 ? longerNames(change) : [];
  return rows
    .filter(({ cell }) => holders.every((losing) => rewriteCell(site, String(cell), { ...change, losing }) === cell))
    .map(({ cell, ...key }) => ({ key, cell: String(cell), rewritten: rewriteCell(site, String(cell), change, pick) }))
    .filter(({ cell, rewritten }) => cell !== rewritten);
}

/** The key that a row has under the kept name. */
export const keyAfter = ({ column }: MergeSite, { key, rewritten }: SiteRow): TableRow =>
  column in key ? { ...key, [column]: rewritten } : key;

/** Whether the kept name has such a row already. */
export const collides = (site: MergeSite, row: SiteRow): boolean =>
  site.column in row.key && hasRow(site.table, keyAfter(site, row));
