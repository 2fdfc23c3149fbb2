import type { LbugValue } from '@ladybugdb/core';
import type { GraphParams } from './literals';

/** One statement that does for each of many rows what was asked for one, and its parameter `rows`. */
interface Unwound {
  statement: string;
  rows: LbugValue[];
}

/** The fields that are texts in every row, and the others. */
function fieldsOf(rows: GraphParams[]): { textFields: string[]; otherFields: string[] } {
  const fields = Object.keys(rows[0] ?? {});
  const textFields = fields.filter((field) => rows.every((row) => typeof row[field] === 'string'));
  return { textFields, otherFields: fields.filter((field) => !textFields.includes(field)) };
}

const textsIn = (row: GraphParams, fields: string[]): string[] => fields.map((field) => row[field] as string);
const othersIn = (row: GraphParams, fields: string[]) =>
  Object.fromEntries(fields.map((field) => [field, row[field] as LbugValue]));

/** Has the statement read each text by its place in `list`, which counts from 1. */
const readTexts = (cypher: string, texts: string[], list: string, part = ''): string =>
  cypher.replace(/\brow\.(\w+)/g, (asGiven, field: string) =>
    texts.includes(field) ? `${list}[${texts.indexOf(field) + 1}]${part}` : asGiven,
  );

/**
 * The engine takes a list of texts in faster than a record of as many fields, so the fields that are texts in every row
 * travel as one list.
 */
export function unwindRows(cypher: string, rows: GraphParams[]): Unwound {
  const { textFields, otherFields } = fieldsOf(rows);
  if (textFields.length < 2) return { statement: `UNWIND $rows AS row ${cypher}`, rows };
  const isMixed = otherFields.length > 0;
  return {
    statement: `UNWIND $rows AS row ${readTexts(cypher, textFields, isMixed ? 'row._texts' : 'row')}`,
    rows: rows.map((row) => {
      const _texts = textsIn(row, textFields);
      return isMixed ? { _texts, ...othersIn(row, otherFields) } : _texts;
    }),
  };
}

/** Stands between joined texts. */
const BETWEEN = '\u001f';
/**
 * Begins each joined text, since the engine passes over empty ones where it parts them. No letter would do: with an accent
 * or a joiner that begins the text, the engine takes it for one sign, and cuts off both.
 */
const MARK = '\u001e';

/** A long text gains nothing by being joined, and would take the engine's memory three times. */
const canBeJoined = (text: string): boolean => text.length < 5000 && !text.includes(BETWEEN);

/**
 * New nodes are made in half the time when the texts of a row travel as one, and are parted by the engine. Null where that
 * can't be: to find a node by a part of a text, it would go through all of them for each row.
 */
export function unwindJoined(cypher: string, rows: GraphParams[]): Unwound | null {
  const { textFields, otherFields } = fieldsOf(rows);
  if (textFields.length < 2 || cypher.includes('MATCH')) return null;
  if (!rows.every((row) => textsIn(row, textFields).every(canBeJoined))) return null;
  return {
    statement: `UNWIND $rows AS row WITH row, string_split(row._texts, '${BETWEEN}') AS texts ${readTexts(cypher, textFields, 'texts', '[2:]')}`,
    rows: rows.map((row) => ({
      _texts: textsIn(row, textFields)
        .map((text) => MARK + text)
        .join(BETWEEN),
      ...othersIn(row, otherFields),
    })),
  };
}
