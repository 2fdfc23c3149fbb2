import { type MergeSite, PROFILE_TABLE } from '../../../../shared/identity/nameSites';
import type { DeletedRowRecord, RowOp, TableRow } from '../../../../shared/types/identity/identityLedger';
import { findPairRows, isDuplicatePair, isSelfPair, type PairTable, TIES } from '../../../db/queries/identity/pairRows';
import { collides, findSiteRows, keyAfter, type SiteRow } from '../../../db/queries/identity/siteRows';
import { deleteRows, hasRow, rowsOf, updateCells, updateRows } from '../../../db/queries/identity/tableRows';
import type { Merge } from './merge';

type UndoNotes = Pick<DeletedRowRecord, 'duplicateOf' | 'recordedEnds'>;

export function dropRows({ payload, result }: Merge, table: string, key: TableRow, notes: UndoNotes = {}): void {
  for (const row of rowsOf(table, key)) payload.deletedRows.push({ table, row, ...notes });
  result.rowsDeleted += deleteRows(table, key);
}

export function rewriteRow(
  { payload, result }: Merge,
  op: RowOp,
  values: TableRow = { [op.column]: op.newValue },
): void {
  updateRows(op.table, op.keyBefore, values);
  payload.rowOps.push(op);
  result.rowsRewritten += 1;
}

/** Rows with an id or a name of their own can't collide, and are rewritten all at once. */
function rewriteCells(
  { table, column }: MergeSite,
  keyColumn: string,
  rows: SiteRow[],
  { payload, result }: Merge,
): number {
  updateCells(
    table,
    keyColumn,
    column,
    rows.map(({ key, rewritten }) => [key[keyColumn], rewritten]),
  );
  for (const { key, cell, rewritten } of rows) {
    payload.rowOps.push({ table, keyBefore: key, keyAfter: key, column, oldValue: cell, newValue: rewritten });
  }
  result.rowsRewritten += rows.length;
  return rows.length;
}

/** Gives the rows of a site the kept name, and drops those that it has already. Says how many it rewrote. */
export function applySite(site: MergeSite, merge: Merge): number | null {
  const { table, column, shape } = site;
  const siteRows = findSiteRows(site, merge);
  if (!siteRows) return null;
  const keyColumns = Object.keys(siteRows[0]?.key ?? {});
  if (keyColumns[0] && !keyColumns.includes(column)) return rewriteCells(site, keyColumns[0], siteRows, merge);
  const { result } = merge;
  const countBefore = result.rowsRewritten;
  // A node has a row for each layout; they share their key and move together.
  const rows = shape === 'prefixed' ? new Map(siteRows.map((row) => [row.cell, row])).values() : siteRows;
  for (const row of rows) {
    const newKey = keyAfter(site, row);
    if (collides(site, row)) {
      dropRows(merge, table, row.key, { duplicateOf: newKey });
      if (shape === 'pipe-segments') result.rowsRewritten += 1;
    } else {
      const { key: keyBefore, cell: oldValue, rewritten: newValue } = row;
      rewriteRow(merge, { table, keyBefore, keyAfter: newKey, column, oldValue, newValue });
    }
  }
  return result.rowsRewritten - countBefore;
}

/** The same for ties, containments and links, where a row that would join the kept name to itself goes too. */
export function applyPairs(pairs: PairTable, merge: Merge): void {
  const { table, ends } = pairs;
  // Only ties are deleted with a record; containments and links outlast it.
  const recordedAmong = (names: string[]) =>
    pairs === TIES
      ? names.filter((name) => name !== merge.losing && hasRow(PROFILE_TABLE.character, { name }))
      : undefined;
  for (const row of findPairRows(pairs, merge)) {
    const { keyBefore, keyAfter, namesBefore, namesAfter } = row;
    if (isSelfPair(row)) dropRows(merge, table, keyBefore, { recordedEnds: recordedAmong(namesBefore) });
    else if (isDuplicatePair(pairs, row)) {
      dropRows(merge, table, keyBefore, { duplicateOf: keyAfter, recordedEnds: recordedAmong(namesBefore) });
    } else {
      const type = keyBefore.rel_type ? [keyBefore.rel_type] : [];
      const [oldValue = '', newValue = ''] = [namesBefore, namesAfter].map((names) => [...names, ...type].join('|'));
      rewriteRow(merge, { table, keyBefore, keyAfter, column: ends.join('|'), oldValue, newValue }, keyAfter);
    }
  }
}
