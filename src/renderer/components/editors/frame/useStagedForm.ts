import { useState } from 'react';
import { changesFrom, laidOver, type RecordChanges } from '../../../../shared/records/listChange';
import { useUnsavedPart } from '../../../hooks/useUnsavedParts';
import { usePendingLists } from '../../shared/fields/usePendingLists';

export interface StagedForm<Form> {
  values: Form;
  set(changes: Partial<Form>): void;
  /** For the `onDraft` of a list's add box. */
  draftFor(field: keyof Form & string): (text: string) => void;
  /** Is told the entry that stands complete in the add line of a list of records, or null. */
  setNextEntry(field: keyof Form & string, entry: object | null): void;
  /** What a Save makes a new record of: the values, and what still stands in add boxes and add lines. */
  toSave: Form;
  /** What a Save sends of a record that exists. A task or the ghostwriter may have written the rest since it was read. */
  toUpdate: RecordChanges<Form>;
}

/**
 * What the author changed, laid over what is stored. When the record is read anew while she types, her typing stays,
 * and the fields she didn't touch follow, as do the entries of her lists.
 */
export function useStagedForm<Form extends object>(storedForm: Form): StagedForm<Form> {
  const [edits, setEdits] = useState<RecordChanges<Form>>({});
  const pendingLists = usePendingLists<Form>();
  const [nextEntries, setNextEntries] = useState<Record<string, object | null>>({});
  const values = laidOver(storedForm, edits);
  const lengthened = Object.entries(nextEntries).flatMap(([field, entry]) =>
    entry ? [[field, [...(values[field as keyof Form] as object[]), entry]]] : [],
  );
  const toSave: Form = { ...pendingLists.apply(values), ...Object.fromEntries(lengthened) };
  const differs = (field: keyof Form): boolean =>
    toSave[field] !== storedForm[field] && JSON.stringify(toSave[field]) !== JSON.stringify(storedForm[field]);
  const differing = Object.fromEntries(
    Object.entries(toSave).filter(([field]) => differs(field as keyof Form)),
  ) as Partial<Form>;
  useUnsavedPart(Object.keys(differing).length > 0);
  return {
    values,
    set: (changes) => setEdits((last) => ({ ...last, ...changesFrom(storedForm, changes) })),
    draftFor: pendingLists.draftFor,
    setNextEntry: (field, entry) => setNextEntries((last) => ({ ...last, [field]: entry })),
    toSave,
    toUpdate: changesFrom(storedForm, differing),
  };
}
