import { BIBLE_FIELDS, fieldNames, isCatalogued } from '../../../shared/facts/bibleFields';
import { BLANK_RECORDS } from '../../../shared/records/blankRecords';
import { isListChange } from '../../../shared/records/listChange';
import { nameMissingMessage } from '../../../shared/records/recordRefusals';
import type { BibleSubjectKind } from '../../../shared/types/facts/bible';
import type { CharacterListEdits } from '../../../shared/types/records/characterEdits';
import { requireName, requireText } from '../../db/queries/common/writtenFields';

/**
 * What a request brings is checked before it is written. The stores make the best of any value, as they must for what
 * a model has read; from an editor, a number in the place of a text is a fault, and would replace what she wrote.
 */

export function requireRecordName(kind: BibleSubjectKind, name: unknown): string {
  requireName(name, nameMissingMessage(kind));
  return name as string;
}

type Fields = Record<string, unknown>;

function requireFields(value: unknown, what: string): Fields {
  if (typeof value === 'object' && value !== null && !Array.isArray(value)) return value as Fields;
  throw new Error(`Nothing was saved: ${what} must have fields.`);
}

/** Null empties a field, and undefined leaves it alone. */
const isGiven = (value: unknown): boolean => value !== undefined && value !== null;

function requireTexts(record: Fields, fields: readonly string[]): void {
  for (const field of fields) if (isGiven(record[field])) requireText(record[field], `"${field}"`);
}

function entriesOf(record: Fields, field: string): readonly unknown[] {
  const value = record[field] ?? [];
  const list = isListChange(value) ? value.to : value;
  if (!Array.isArray(list)) throw new Error(`Nothing was saved: "${field}" must be a list.`);
  return list;
}

/** Also the texts that no catalogue names: a blank record has them all. */
function textsOf(kind: BibleSubjectKind): string[] {
  if (kind === 'draft') return ['stage', 'content'];
  const blank = Object.entries((BLANK_RECORDS as Partial<Record<BibleSubjectKind, object>>)[kind] ?? {});
  // A name is checked by `requireRecordName`.
  const texts = blank.flatMap(([field, value]) => (typeof value === 'string' && field !== 'name' ? field : []));
  return [...texts, ...(isCatalogued(kind) ? fieldNames(BIBLE_FIELDS[kind], 'scalar') : [])];
}

/** The lists whose entries have texts of their own. */
const PARTS: Partial<Record<BibleSubjectKind, { field: string; texts: string[] }>> = {
  location: { field: 'subLocations', texts: ['name', 'description'] },
  story_arc: { field: 'escalationPoints', texts: ['description'] },
};

/** Refuses fields that hold something else than their texts. What is no field of the kind, the stores pass over. */
export function checkFields<Data>(kind: BibleSubjectKind, data: Data): Data {
  const record = requireFields(data, 'a record');
  const catalogue = isCatalogued(kind) ? BIBLE_FIELDS[kind] : [];
  requireTexts(record, textsOf(kind));
  for (const field of fieldNames(catalogue, 'array')) {
    for (const entry of entriesOf(record, field)) requireText(entry, `each of "${field}"`);
  }
  const parts = PARTS[kind];
  if (!parts) return data;
  for (const part of entriesOf(record, parts.field)) {
    requireTexts(requireFields(part, `each of "${parts.field}"`), parts.texts);
  }
  return data;
}

export function checkListEdits(edits: CharacterListEdits = {}): CharacterListEdits {
  for (const skill of edits.addSkills ?? []) checkFields('skill', skill);
  for (const tie of edits.addTies ?? []) checkFields('relationship', tie);
  return edits;
}
