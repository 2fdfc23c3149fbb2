import { BIBLE_FIELDS, type CataloguedKind, type FieldSpec } from './bibleFields';

/** The one way in which values of record fields are compared, wherever they come from. */
export function serializeFieldValue(value: unknown): string {
  if (value === null || value === undefined) return '';
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

export const isNothingThere = (serialised: string): boolean => ['', '[]', '{}'].includes(serialised);

/** What a field of a record says, when it says it as text. */
export function resolveFromRow(row: object | null | undefined, field: string): string | undefined {
  const value = row && Object.hasOwn(row, field) ? (row as Record<string, unknown>)[field] : undefined;
  return typeof value === 'string' ? value : undefined;
}

/** Any value as one readable text: a list sent for a field of one text keeps all its items. */
function scalarText(value: unknown): string {
  return Array.isArray(value) ? value.map(scalarText).join('; ') : serializeFieldValue(value);
}

/** Makes what a reading sent fit the fields of its kind. What isn't there stays away: an empty text would count as read. */
export function coercePayload(kind: CataloguedKind, payload: Record<string, unknown>): Record<string, unknown> {
  const kinds = new Map<string, FieldSpec['kind']>(BIBLE_FIELDS[kind].map((spec) => [spec.field, spec.kind]));
  const coerced: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(payload)) {
    const fieldKind = kinds.get(key);
    // An unknown key passes as it is; the writer drops it and says so.
    if (fieldKind === undefined) coerced[key] = value;
    else if (value === null || value === undefined) continue;
    else if (fieldKind === 'array') coerced[key] = (Array.isArray(value) ? value : [value]).map(scalarText);
    else if (fieldKind === 'scalar') coerced[key] = scalarText(value);
    else if (typeof value === 'number' || typeof value === 'string') coerced[key] = value;
  }
  return coerced;
}
