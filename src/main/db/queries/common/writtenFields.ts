import { getTableColumns, type Table } from 'drizzle-orm';

/** What a request brings is checked before it is stored: SQLite would keep the number 42 as the prose "42.0". */

export function requireText(value: unknown, what: string): string {
  if (typeof value !== 'string') throw new Error(`Nothing was saved: ${what} must be a text.`);
  return value;
}

export function requireFinite(value: unknown, what: string): number {
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  throw new Error(`Nothing was done: ${what} must be a number.`);
}

export function requireName(name: unknown, refusal: string): void {
  if (typeof name !== 'string' || name.trim() === '') throw new Error(refusal);
}

const KEPT_BY_THE_STORE = ['id', 'createdAt', 'updatedAt'];

/** The fields that are columns of the table and may be written. A value that its column can't hold refuses them all. */
export function writtenFields<Fields extends object>(table: Table, fields: Fields, fixed: string[] = []): Fields {
  const values: Record<string, unknown> = {};
  for (const [field, { dataType, notNull }] of Object.entries(getTableColumns(table))) {
    const value = (fields as Record<string, unknown>)[field];
    if (value === undefined || KEPT_BY_THE_STORE.includes(field) || fixed.includes(field)) continue;
    values[field] = value;
    if (value === null && !notNull) continue;
    if (dataType === 'string') requireText(value, `"${field}"`);
    else if (!Number.isSafeInteger(value)) throw new Error(`Nothing was saved: "${field}" must be a whole number.`);
  }
  return values as Fields;
}
