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

export const isListChange = (value: unknown): value is ListChange =>
  isRecord(value) && Array.isArray(value.from) && Array.isArray(value.to);

/** One entry is taken out for each that `removals` holds: a list may hold two that say the same. */
function without<Entry>(list: readonly Entry[], removals: readonly Entry[]): Entry[] {
  const keys = removals.map((entry) => JSON.stringify(entry));
  return list.filter((entry) => {
    const at = keys.indexOf(JSON.stringify(entry));
    if (at >= 0) keys.splice(at, 1);
    return at < 0;
  });
}

/** Does to a list what the author did to the one that she saw. Her order counts unless others have changed it too. */
export function changeList<Entry>(list: readonly Entry[], { from, to }: ListChange<Entry>): Entry[] {
  const isAsRead = list.length === from.length && without(list, from).length === 0;
  if (isAsRead) return [...to];
  const keptEntries = without(list, without(from, to));
  return [...keptEntries, ...without(without(to, from), list)];
}

/** A record with what was changed of it, also when it has been read anew since. */
export const laidOver = <Stored extends object>(record: Stored, changes: RecordChanges<Stored>): Stored => ({
  ...record,
  ...withListsChanged(changes, () => record),
});

/** What was changed of a record as it was read: a list as its change, anything else as it is. */
export const changesFrom = <Stored extends object>(record: Stored, newValues: Partial<Stored>): RecordChanges<Stored> =>
  Object.fromEntries(
    Object.entries(newValues).map(([field, to]) => {
      const from: unknown = Reflect.get(record, field);
      return [field, Array.isArray(from) && Array.isArray(to) ? { from, to } : to];
    }),
  ) as RecordChanges<Stored>;

/** Makes whole lists of those that are given as their change. The record is read only when there is one. */
export function withListsChanged<Given extends object>(fields: Given, read: () => object | null): Given {
  const changes = Object.entries(fields).filter(([, value]) => isListChange(value));
  if (changes.length === 0) return fields;
  const record = asRecord(read());
  const lists = changes.map(([field, change]) => [field, changeList(asList(record[field]), change)]);
  return { ...fields, ...Object.fromEntries(lists) };
}
