import { eq, getTableColumns, sql } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import { decodeStrings } from '../../../../shared/common/storedValues';
import type { FieldSpec } from '../../../../shared/facts/bibleFields';
import { serializeFieldValue } from '../../../../shared/facts/fieldValues';
import { getDatabase, type SeriesDatabase } from '../../database';
import { perConnection } from '../../perConnection';

/** How a field of a record goes into its column, whatever was given for it, and how it is read again. */
export interface Field {
  write(value: unknown): string | number;
  read?(value: unknown): unknown;
  /** The column's own name where the record says something else. */
  column?: string;
}

/** What a kind of record makes of values that don't fit, such as a number for a text or a single text for a list. */
export interface Coercion {
  text(value: unknown): string;
  list(value: unknown): string[];
}

export const LENIENT: Coercion = {
  text: serializeFieldValue,
  list: (value) => {
    if (value === null || value === undefined) return [];
    return (Array.isArray(value) ? value : [value]).map(serializeFieldValue);
  },
};

export const STRICT: Coercion = {
  text: (given) => (typeof given === 'string' ? given : ''),
  list: (given) => (Array.isArray(given) ? given.map(serializeFieldValue) : []),
};

export const cataloguedFields = <Name extends string>(
  catalogue: readonly FieldSpec<Name>[],
  { text, list }: Coercion,
): Record<Name, Field> =>
  Object.fromEntries(
    catalogue.map(({ field, kind }): [string, Field] => [
      field,
      kind === 'array' ? { write: (given) => JSON.stringify(list(given)), read: decodeStrings } : { write: text },
    ]),
  ) as Record<Name, Field>;

export const coerceList = (given: unknown): string => JSON.stringify(Array.isArray(given) ? given : []);

/** Whether two lists hold the same entries, in whatever order. */
export function hasSameEntries<Entry>(list: readonly Entry[], otherList: readonly Entry[]): boolean {
  const textOf = (entries: readonly Entry[]) =>
    entries
      .map((entry) => JSON.stringify(entry))
      .sort()
      .join();
  return textOf(list) === textOf(otherList);
}

interface RecordShape {
  table: SQLiteTable;
  /** The column that names the record. */
  key?: string;
  fields: Record<string, Field>;
  /** Columns that readers see and the store never writes. */
  readOnly?: readonly string[];
  /** Lists by name; without it records come as they were stored. */
  sorted?: boolean;
}

/** The fields that somebody gives, whatever they hold. One that is undefined counts as not given, null as emptied. */
export type Given<Stored> = { [Field in keyof Stored]?: unknown };

export interface RecordChange<Stored> {
  /** Null where the change made the record. */
  before: Stored | null;
  after: Stored;
}

export interface UpdateOptions {
  /** For a restore: rooms and points are written as they were saved, where an edit would put them in order. */
  listsAsGiven?: boolean;
}

type Row = Record<string, unknown>;

/**
 * The rows of one kind of record. Whether a record exists and what it holds is read here and nowhere else: a service
 * changes one with `update`, and tells facts, History and the graph about the record before and after.
 */
function openStore<Stored>({ table, key = 'name', fields, readOnly = [], sorted = false }: RecordShape) {
  const tableColumns = getTableColumns(table);
  const keyColumn = tableColumns[key] as SQLiteColumn;
  const rules = Object.entries(fields);

  // A long series has thousands of records, so their rows come as bare lists of values, and each record is a copy of a
  // blank one: an object that grows field by field takes several times as long.
  const places = Object.keys(tableColumns);
  const asItIs = (value: unknown): unknown => value;
  const readers = [
    ...[key, ...readOnly].map((column) => ({ field: column, column, read: asItIs })),
    ...rules.map(([field, { column = field, read = asItIs }]) => ({ field, column, read })),
  ].map((reader) => ({
    ...reader,
    at: places.indexOf(reader.column),
    from: tableColumns[reader.column] as SQLiteColumn,
  }));
  const blank: Row = Object.fromEntries(
    [key, ...rules.map(([field]) => field), ...readOnly].map((field) => [field, null]),
  );

  function recordOf(row: unknown[]): Stored {
    const record = { ...blank };
    for (const { field, at, from, read } of readers) {
      const value = row[at];
      record[field] = read(value === null ? null : from.mapFromDriverValue(value));
    }
    return record as Stored;
  }

  /** The columns of the fields that pass, as the table keeps them. */
  const columnsOf = (record: Row, passes: (field: string) => boolean): Row =>
    Object.fromEntries(
      rules
        .filter(([field]) => passes(field))
        .map(([field, { column = field, write }]) => [column, write(record[field])]),
    );
  const stamped = (columns: Row): Row => ({ ...columns, updatedAt: new Date().toISOString() });

  // A promotion writes thousands of records, and each of these would take longer to build than to run.
  const rowNamed = perConnection((series: SeriesDatabase) =>
    series
      .select()
      .from(table)
      .where(eq(keyColumn, sql.placeholder('name')))
      .prepare(),
  );
  const writeWholeRow = perConnection((series: SeriesDatabase) => {
    const columns = [...rules.map(([field, { column = field }]) => column), 'updatedAt'];
    const parameter = (column: string) => sql`${sql.placeholder(column)}`;
    const set = Object.fromEntries(columns.map((column) => [column, parameter(column)]));
    return series
      .insert(table)
      .values({ [key]: parameter(key), ...set })
      .onConflictDoUpdate({ target: keyColumn, set })
      .prepare();
  });

  function get(name: string): Stored | null {
    const [row] = rowNamed(getDatabase()).values({ name }) as unknown[][];
    return row ? recordOf(row) : null;
  }

  return {
    get,

    list(): Stored[] {
      const rows = getDatabase().select().from(table);
      return (sorted ? rows.orderBy(keyColumn) : rows).values().map(recordOf);
    },

    /** Writes the whole record: a field that isn't given is emptied. */
    upsert(record: Given<Stored>): void {
      const columns = stamped(columnsOf(record, () => true));
      writeWholeRow(getDatabase()).run({ [key]: (record as Row)[key], ...columns });
    },

    /** Writes the given fields and no other. Null when no such record exists, or no field of it was given. */
    update(name: string, changes: Given<Stored>): RecordChange<Stored> | null {
      const columns = columnsOf(changes, (field) => (changes as Row)[field] !== undefined);
      const recordBefore = Object.keys(columns).length > 0 ? get(name) : null;
      if (!recordBefore) return null;
      getDatabase().update(table).set(stamped(columns)).where(eq(keyColumn, name)).run();
      return { before: recordBefore, after: get(name) as Stored };
    },

    remove(name: string): void {
      getDatabase().delete(table).where(eq(keyColumn, name)).run();
    },
  };
}

interface WholeShape<Stored, Key extends keyof Stored, Shown extends keyof Stored> extends RecordShape {
  key?: Key & string;
  fields: Record<Exclude<keyof Stored, Key | Shown>, Field>;
  readOnly?: readonly (Shown & string)[];
}

/** `recordStore<PropProfile>()({ … })`. What the record has and the store lacks doesn't compile: Save would drop it. */
export const recordStore =
  <Stored>() =>
  <Key extends keyof Stored = keyof Stored & 'name', Shown extends keyof Stored = never>(
    shape: WholeShape<Stored, Key, Shown>,
  ) =>
    openStore<Stored>(shape);
