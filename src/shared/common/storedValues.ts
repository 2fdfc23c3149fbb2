import { parseJson } from './unknownValues';

// Series files come from many versions and hands: whatever a column holds is read as the nearest thing it can mean.

export const toStringArray = (value: unknown): string[] => (Array.isArray(value) ? value.map(String) : []);

export const decodeList = (cell: unknown): unknown[] => {
  const list = parseJson(cell);
  return Array.isArray(list) ? list : [];
};

/** The same where the list may stand as itself, as in the saves of a record. */
export const listOf = <Entry>(value: unknown): Entry[] => (Array.isArray(value) ? value : decodeList(value)) as Entry[];

export const decodeStrings = (cell: unknown): string[] => toStringArray(parseJson(cell));

export function parseCharacterStates(cell: unknown): Record<string, unknown> {
  const states = parseJson(cell);
  return typeof states === 'object' && states !== null ? (states as Record<string, unknown>) : {};
}

/** The number in a value, 0 for none. It is kept within the safe integers: the graph refuses what lies beyond. */
export const toSafeNumber = (value: unknown): number =>
  Math.max(Number.MIN_SAFE_INTEGER, Math.min(Number.MAX_SAFE_INTEGER, Number(value) || 0));

export const toSafeInteger = (value: unknown): number => Math.trunc(toSafeNumber(value)) || 0;

/** The chapter that a text begins with, 0 for none. */
export const toChapter = (value: unknown): number => toSafeInteger(Number.parseInt(String(value ?? ''), 10));
