import { readOr, tableDefinition } from '../../../db/queries/identity/censusCounts';
import { countRowsOf } from '../../../db/queries/identity/tableRows';

export interface StorageAudit {
  supersededRecords: number;
  verdictHasCheck: boolean;
  fieldHasCheck: boolean;
}

/** From the parenthesis at `start` to the one that closes it, or to the end. */
function parenthesisAt(text: string, start: number): string {
  let depth = 0;
  for (let at = start; at < text.length; at += 1) {
    if (text[at] === '(') depth += 1;
    if (text[at] === ')') depth -= 1;
    if (depth === 0) return text.slice(start, at + 1);
  }
  return text.slice(start);
}

/** By the text of the table's definition: a column that is named in another column's CHECK counts too. */
export function hasCheckOnColumn(table: string, column: string): boolean {
  const definition = tableDefinition(table);
  return [...definition.matchAll(/\bCHECK\s*(?=\()/gi)].some((check) =>
    parenthesisAt(definition, check.index + check[0].length)
      .split(/\W+/)
      .includes(column),
  );
}

/** A CHECK on either column would make a new verdict or field a rebuild of the table. */
export const auditStorage = (): StorageAudit => ({
  supersededRecords: readOr(0, () => countRowsOf('superseded_records')),
  verdictHasCheck: hasCheckOnColumn('identity_merges', 'verdict'),
  fieldHasCheck: hasCheckOnColumn('superseded_records', 'field'),
});
