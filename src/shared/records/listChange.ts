import { asList, asRecord, isRecord } from '../common/unknownValues';

/** A list as an editor read it and as the author left it, so that what came into it meanwhile can stay. */
export interface ListChange<Entry = unknown> {
  from: readonly Entry[];
  to: readonly Entry[];
}

/** The fields that an editor changed; a list comes whole or as its change. */
export type RecordChanges<Stored> = {
  [Field in keyof Stored]?:
    | Stored[Field]
    | (Stored[Field] extends readonly (infer Entry)[] ? ListChange<Entry> : never);
};

export const isListChange = (given: unknown): given is ListChange =>
  isRecord(given) && Array.isArray(given.from) && Array.isArray(given.to);

/** One entry is taken out for each that `taken` holds: a list may hold two that say the same. */
function without<Entry>(list: readonly Entry[], taken: readonly Entry[]): Entry[] {
  const left = taken.map((entry) => JSON.stringify(entry));
  return list.filter((entry) => {
    const at = left.indexOf(JSON.stringify(entry));
    if (at >= 0) left.splice(at, 1);
    return at < 0;
  });
}

/** Does to a list what the author did to the one that she saw. Her order counts unless others have changed it too. */
export function changeList<Entry>(now: readonly Entry[], { from, to }: ListChange<Entry>): Entry[] {
  const isAsRead = now.length === from.length && without(now, from).length === 0;
  if (isAsRead) return [...to];
  const kept = without(now, without(from, to));
  return [...kept, ...without(without(to, from), now)];
}

/** A record with what was changed of it, also when it has been read anew since. */
export const laidOver = <Stored extends object>(stored: Stored, changes: RecordChanges<Stored>): Stored => ({
  ...stored,
  ...withListsChanged(changes, () => stored),
});

/** What was changed of a record as it was read: a list as its change, anything else as it is. */
export const changesFrom = <Stored extends object>(stored: Stored, changed: Partial<Stored>): RecordChanges<Stored> =>
  Object.fromEntries(
    Object.entries(changed).map(([field, to]) => {
      const from: unknown = Reflect.get(stored, field);
      return [field, Array.isArray(from) && Array.isArray(to) ? { from, to } : to];
    }),
  ) as RecordChanges<Stored>;

/** Makes whole lists of those that are given as their change. The record is read only when there is one. */
export function withListsChanged<Given extends object>(given: Given, read: () => object | null): Given {
  const changes = Object.entries(given).filter(([, value]) => isListChange(value));
  if (changes.length === 0) return given;
  const stored = asRecord(read());
  const lists = changes.map(([field, change]) => [field, changeList(asList(stored[field]), change)]);
  return { ...given, ...Object.fromEntries(lists) };
}
