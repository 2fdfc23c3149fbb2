import type { NameChange } from '../../../../shared/identity/nameRewrites';
import type { MergeSubjectKind } from '../../../../shared/types/identity/identity';
import type { TableRow } from '../../../../shared/types/identity/identityLedger';
import { hasRow, rowsOf, tableExists } from './tableRows';

/** Rows whose key holds two names. Both ends change at once, and may turn out to be the same. */
export interface PairTable {
  table: string;
  ends: [string, string];
  /** The other columns of the key. */
  keyedWith: string[];
  /** The axis of a link, whose pair has no direction: the smaller name stands first. */
  axis?: string;
}

export const CONTAINMENTS: PairTable = {
  table: 'location_containments',
  ends: ['child_ref', 'parent_ref'],
  keyedWith: [],
};

export const TIES: PairTable = {
  table: 'character_relationships',
  ends: ['from_ref', 'to_ref'],
  keyedWith: ['rel_type'],
};

/** Only characters have personas: a place of the same name leaves them alone. */
export const axesOf = (kind: MergeSubjectKind): string[] => (kind === 'character' ? [kind, 'persona'] : [kind]);

const LINK_KEYS = {
  entity_variants: ['kind'],
  entity_variant_rulings: ['kind'],
  entity_variant_disclosures: ['kind', 'knower_kind', 'knower_ref', 'event_kind'],
};

/** The links of a kind, what was ruled about them, and who knows of them. */
export const linkTablesOf = (kind: MergeSubjectKind): PairTable[] =>
  Object.entries(LINK_KEYS).flatMap(([table, keyedWith]) =>
    axesOf(kind).map((axis): PairTable => ({ table, ends: ['ref_a', 'ref_b'], keyedWith, axis })),
  );

export interface PairRow {
  keyBefore: TableRow;
  keyAfter: TableRow;
  namesBefore: string[];
  namesAfter: string[];
}

export function findPairRows(
  { table, ends, keyedWith, axis }: PairTable,
  { losing, canonical }: NameChange,
): PairRow[] {
  if (!tableExists(table)) return [];
  const withLosingAt = (end: string) => rowsOf(table, { ...(axis && { kind: axis }), [end]: losing });
  const rows = [...withLosingAt(ends[0]), ...withLosingAt(ends[1]).filter((row) => row[ends[0]] !== losing)];
  return rows.map((row) => {
    const keyWith = (names: string[]): TableRow =>
      Object.fromEntries([...ends, ...keyedWith].map((column, at) => [column, names[at] ?? row[column] ?? null]));
    const namesBefore = ends.map((end) => String(row[end]));
    const namesAfter = namesBefore.map((name) => (name === losing ? canonical : name));
    if (axis) namesAfter.sort();
    return { keyBefore: keyWith(namesBefore), keyAfter: keyWith(namesAfter), namesBefore, namesAfter };
  });
}

export const isSelfPair = ({ namesAfter }: PairRow): boolean => namesAfter[0] === namesAfter[1];

export const isDuplicatePair = ({ table }: PairTable, row: PairRow): boolean =>
  !isSelfPair(row) && hasRow(table, row.keyAfter);
