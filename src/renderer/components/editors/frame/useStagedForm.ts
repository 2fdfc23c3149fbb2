import { useState } from 'react';
import { usePendingLists } from '../../shared/fields/usePendingLists';

export interface StagedForm<Form> {
  values: Form;
  set(changes: Partial<Form>): void;
  /** For the `onDraft` of a list's add box. */
  draftFor(field: keyof Form & string): (text: string) => void;
  /** What a Save sends: the values, and the texts that still stand in add boxes. */
  toSave: Form;
}

/**
 * What the author changed, laid over what is stored. When the record is read anew while she types, her typing stays
 * and the fields she didn't touch follow, so her Save doesn't put old values back.
 */
export function useStagedForm<Form extends object>(stored: Form): StagedForm<Form> {
  const [changed, setChanged] = useState<Partial<Form>>({});
  const pending = usePendingLists<Form>();
  const values = { ...stored, ...changed };
  return {
    values,
    set: (changes) => setChanged((last) => ({ ...last, ...changes })),
    draftFor: pending.draftFor,
    toSave: pending.apply(values),
  };
}
