import { parseJson } from '../../../../shared/common/unknownValues';
import type { RawDatabase } from '../../../db/database';
import { identifier } from '../../../db/identifier';

/** For measures that look through all the text of a database, whatever its tables. */

export interface TextColumn {
  table: string;
  column: string;
}

export const columnLabel = ({ table, column }: TextColumn): string => `${table}.${column}`;

/** The columns without a declared type, and those whose type matches. */
export const textColumnsOf = (raw: RawDatabase, table: string, types: RegExp): TextColumn[] =>
  raw
    .prepare<[string], { name: string; type: string }>('SELECT name, type FROM pragma_table_info(?)')
    .all(table)
    .filter(({ type }) => type === '' || types.test(type))
    .map(({ name }) => ({ table, column: name }));

/** A column's texts that aren't empty; with `holding`, only those that contain it. */
export function textsIn(raw: RawDatabase, { table, column }: TextColumn, holding = ''): string[] {
  const value = identifier(column);
  const isWanted = `typeof(${value}) = 'text' AND ${value} <> '' AND instr(${value}, ?)`;
  return raw
    .prepare<[string], string>(`SELECT ${value} FROM ${identifier(table)} WHERE ${isWanted}`)
    .pluck()
    .all(holding);
}

function stringsInside(value: unknown): string[] {
  if (typeof value === 'string') return [value];
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(stringsInside) : [];
}

/** The strings at any depth of a stored JSON list or object; any other text is its own one piece. */
export function pieces(text: string): string[] {
  const parsed = /^\s*[[{]/.test(text) ? parseJson(text) : null;
  return parsed ? stringsInside(parsed) : [text];
}
