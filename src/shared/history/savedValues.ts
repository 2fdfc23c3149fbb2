/*
 * Turns the raw values of a saved record into readable text and finds what differs between two
 * saves. `shownValue` words a single field, `listChanges` pairs the items of two lists by a key,
 * and `compareWithNow` goes through whole records. Whether a value has changed is judged by its
 * serialized form, so two values that differ only in wording rules are not confused with each
 * other.
 */
import { asText, isRecord, parseJson } from '../common/unknownValues';
import { isNothingThere, serializeFieldValue } from '../facts/fieldValues';
import { typeInWords } from '../records/kinship';
import { GENDER_SEEDS, PRONOUN_SET_SEEDS } from '../records/vocabularySeeds';
import type { RestorePreview, SavedForm } from '../types/facts/history';
import { isShownField, TIE_DETAILS, type Words, wordFor } from './fieldLabels';
import { dotted, formatWhen, stampInWords } from './historyWords';

/** How the values of a saved record read. `selfName` is the record's name: it decides which way a tie is told. */

export type ShownValue = { kind: 'empty' } | { kind: 'text'; text: string } | { kind: 'list'; items: string[] };

export interface ListChanges {
  added: string[];
  removed: string[];
  changed: { before: string; after: string }[];
}

const FACE_RULING_WORDS: Words = {
  different: 'No — two different people',
  unsettled: 'Deliberately unclear',
  deferred: 'Not now',
};

type Item = Record<string, unknown>;

/**
 * Only the presence of the keys counts; their values may be null or empty.
 */
const has = (item: Item, ...keys: string[]): boolean => keys.every((key) => key in item);
const isTie = (item: Item): boolean => has(item, 'from', 'to', 'type');
const isPersonaAnswer = (item: Item): boolean => has(item, 'with', 'ruling');
const isEmpty = (value: unknown): boolean => isNothingThere(serializeFieldValue(value));
const withAside = (text: unknown, aside: unknown): string => (aside ? `${text} (${aside})` : `${text}`);

/** A list may have been saved as its JSON text. */
const parsed = (value: unknown): unknown =>
  typeof value === 'string' && /^\s*[[{]/.test(value) ? (parseJson(value) ?? value) : value;

function tieText(tie: Item, selfName: string): string {
  const type = typeInWords(String(tie.type));
  // An empty detail yields '', which `dotted` leaves out.
  const details = TIE_DETAILS.map(({ key, label }) => asText(tie[key]).trim() && `${label}: ${tie[key]}`);
  // The arrow depends on the side from which the tie is told: one from Ann to Bob points "→ Bob"
  // in Ann's record and "← Ann" in Bob's.
  return dotted(tie.from === selfName ? `${type} → ${tie.to}` : `${type} ← ${tie.from}`, ...details);
}

function itemText(item: unknown, selfName: string): string {
  if (typeof item !== 'object' || item === null) return serializeFieldValue(item);
  if (isRecord(item)) {
    // The short form needs exactly these two keys. An item with more falls through to the last
    // line, where its other values are shown too.
    if (has(item, 'name', 'level') && Object.keys(item).length === 2) return withAside(item.name, item.level);
    if (has(item, 'fileName', 'caption'))
      return withAside(item.caption || 'A picture with no caption', item.sourceNote);
    if (isTie(item)) return tieText(item, selfName);
    if (isPersonaAnswer(item)) {
      return withAside(`${wordFor(FACE_RULING_WORDS, String(item.ruling)) ?? item.ruling}: ${item.with}`, item.reason);
    }
  }
  // Other shapes, nested arrays included, show their values without their keys.
  return dotted(...Object.values(item).map(serializeFieldValue));
}

/** Times and stamps that the application wrote, and that nobody typed. */
function writtenByTheTool(field: string, v: unknown): string | null {
  if (typeof v !== 'string') return null;
  if (field === 'canonSetBy') return stampInWords(v);
  return /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d+)?Z$/.test(v) ? formatWhen(v) : null;
}

const IDENTITY_FIELDS = ['gender', 'pronouns'];
const IDENTITY_LABELS = new Map([
  ...GENDER_SEEDS.map(({ gender, label }) => [gender, label] as const),
  ...PRONOUN_SET_SEEDS.map(({ set, label }) => [set, label] as const),
]);

/** The text of a field, with the label of a gender or pronouns. Those that the author has added read as their token does. */
export const withLabel = (field: string, text: string): string =>
  IDENTITY_FIELDS.includes(field) ? (IDENTITY_LABELS.get(text) ?? typeInWords(text)) : text;

export function shownValue(v: unknown, selfName: string, field = ''): ShownValue {
  // The order matters: emptiness is settled first, and stamps and booleans are worded before
  // `parsed` and `itemText` see the value.
  if (isEmpty(v)) return { kind: 'empty' };
  const stamp = writtenByTheTool(field, v);
  if (stamp) return { kind: 'text', text: stamp };
  if (typeof v === 'boolean') return { kind: 'text', text: v ? 'Yes' : 'No' };
  const value = parsed(v);
  if (!Array.isArray(value)) return { kind: 'text', text: withLabel(field, itemText(value, selfName)) };
  const items = value.map((item) => itemText(item, selfName)).filter(Boolean);
  // A list whose items all read as nothing is shown as empty.
  return items.length > 0 ? { kind: 'list', items } : { kind: 'empty' };
}

/** What makes an item the same one in two saves, so that a new caption or level is a change and no exchange. */
function itemKey(item: unknown): string {
  if (isRecord(item)) {
    // The type is part of the key, so a tie whose type changes appears as one removed and one
    // added. A new detail such as `since` is a change.
    if (isTie(item)) return `tie|${item.from}|${item.to}|${item.type}`;
    if (isPersonaAnswer(item)) return `face|${item.with}`;
    if (has(item, 'name', 'level')) return `skill|${item.name}`;
    if (has(item, 'fileName')) return `picture|${item.fileName}`;
  }
  // Other objects are keyed by their whole content, so an edit to one is an exchange. Null also
  // comes this way, as "null".
  return typeof item === 'object' ? JSON.stringify(item) : String(item);
}

/** Null when `valueAfter` is no list. */
export function listChanges(valueBefore: unknown, valueAfter: unknown, selfName: string): ListChanges | null {
  const [earlier, later] = [parsed(valueBefore), parsed(valueAfter)];
  if (!Array.isArray(later)) return null;
  // An earlier value that is no list counts as an empty one, and all later items are then added.
  const earlierItems: unknown[] = Array.isArray(earlier) ? earlier : [];
  // Of earlier items with the same key the last is kept for comparison. Going from ["a"] to ["a",
  // "a"] therefore reports nothing.
  const earlierByKey = new Map(earlierItems.map((item) => [itemKey(item), item]));
  const laterKeys = new Set(later.map(itemKey));
  const textOf = (item: unknown): string => itemText(item, selfName);
  return {
    added: later.filter((item) => !earlierByKey.has(itemKey(item))).map(textOf),
    removed: earlierItems.filter((item) => !laterKeys.has(itemKey(item))).map(textOf),
    changed: later.flatMap((item) => {
      const earlierItem = earlierByKey.get(itemKey(item));
      // Undefined means that the item is new and already under `added`. A skill "Fencing" that
      // goes from "novice" to "expert" gives "Fencing (novice)" before and "Fencing (expert)"
      // after.
      const differs = earlierItem !== undefined && serializeFieldValue(earlierItem) !== serializeFieldValue(item);
      return differs ? [{ before: textOf(earlierItem), after: textOf(item) }] : [];
    }),
  };
}

/**
 * Both lists keep the key order of the snapshot, without the hidden fields.
 */
export function orderedFields(snapshot: SavedForm): { filled: string[]; empty: string[] } {
  const fields = Object.keys(snapshot).filter(isShownField);
  return {
    filled: fields.filter((field) => !isEmpty(snapshot[field])),
    empty: fields.filter((field) => isEmpty(snapshot[field])),
  };
}

export function compareWithNow(save: SavedForm, live: SavedForm): { differ: RestorePreview['changes']; same: number } {
  // The union of both key sets is taken, so a field that only one side has is compared with
  // undefined.
  const fields = Object.keys({ ...save, ...live }).filter(isShownField);
  const differ = fields
    .filter((field) => serializeFieldValue(save[field]) !== serializeFieldValue(live[field]))
    // biome-ignore lint/suspicious/noThenProperty: the value of that time, as a restore's preview names it
    .map((field) => ({ field, then: save[field], now: live[field] }));
  // Hidden fields count on neither side: 12 shown fields with 2 that differ leave 10 the same.
  return { differ, same: fields.length - differ.length };
}
