import { useState } from 'react';
import type { VariantAxis } from '../../../shared/types/records/variants';
import { type Action, useRowAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { useUnsavedPart } from '../../hooks/useUnsavedParts';

/** The author's sentence about one member of a group, as she is editing it. */
export interface EditedReason {
  text: string;
  isChanged: boolean;
  /** Absent while none is stored. */
  recordedBy?: string;
  write(text: string): void;
  saving: Action<[]>;
}

/** The reasons of all members of a group, read in one request. They are stored exactly as typed. */
export function useReasons(axis: VariantAxis, names: string[], onSaved: (name: string) => void) {
  const request = useRequest(() => taleweft.variants.reasons(axis, names), [axis], [JSON.stringify(names)]);
  const [drafts, setDrafts] = useState<ReadonlyMap<string, string>>(new Map());
  const reasons = new Map(Object.entries(request.data ?? {}));
  // A draft ends when it is what is stored, so what the author types on during a save stays.
  const differing = [...drafts].filter(([name, text]) => text !== (reasons.get(name)?.reason ?? ''));
  if (differing.length < drafts.size) setDrafts(new Map(differing));
  useUnsavedPart(differing.length > 0, {
    storedApart: `a reason on the ${axis === 'persona' ? 'Personas' : 'Variants'} tab`,
  });

  const savingOf = useRowAction(async (name: string, text: string) => {
    await taleweft.variants.setReason(axis, name, text);
    const readBack = await taleweft.variants.reasons(axis, [name]);
    if (readBack[name]?.reason !== text) {
      throw new Error('Saved without error, but the stored value did not come back. Nothing was recorded.');
    }
    request.reload();
    onSaved(name);
  });

  function reasonOf(name: string): EditedReason {
    const { reason = '', recordedBy } = reasons.get(name) ?? {};
    const text = drafts.get(name) ?? reason;
    const saving = savingOf(name);
    return {
      text,
      isChanged: text !== reason,
      recordedBy,
      write: (typed) => setDrafts((last) => new Map(last).set(name, typed)),
      saving: { ...saving, run: () => saving.run(name, text) },
    };
  }

  return { reasonOf, failure: request.failure && `Could not load recorded reasons: ${request.failure}` };
}
