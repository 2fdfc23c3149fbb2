import type { LbugValue } from '@ladybugdb/core';
import type { GraphParams } from './literals';

/**
 * One statement that runs `cypher` for each of many rows. The engine takes a list of texts in faster than a record
 * of as many fields, so the fields that are texts in every row travel as one list.
 */
export function unwindRows(cypher: string, rows: GraphParams[]): { statement: string; rows: LbugValue[] } {
  const fields = Object.keys(rows[0] ?? {});
  const texts = fields.filter((field) => rows.every((row) => typeof row[field] === 'string'));
  const others = fields.filter((field) => !texts.includes(field));
  if (texts.length < 2) return { statement: `UNWIND $rows AS row ${cypher}`, rows };

  const list = others.length > 0 ? 'row._texts' : 'row';
  const packed = cypher.replace(/\brow\.(\w+)/g, (asGiven, field: string) =>
    texts.includes(field) ? `${list}[${texts.indexOf(field) + 1}]` : asGiven,
  );
  const pack = (row: GraphParams): LbugValue => {
    const _texts = texts.map((field) => row[field] as string);
    return others.length > 0 ? { _texts, ...Object.fromEntries(others.map((field) => [field, row[field]])) } : _texts;
  };
  return { statement: `UNWIND $rows AS row ${packed}`, rows: rows.map(pack) };
}
