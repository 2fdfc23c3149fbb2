import { useState } from 'react';
import { useUnsavedParts } from '../../../hooks/useUnsavedParts';
import { useUnsavedTyping } from '../../../hooks/useUnsavedTyping';
import type { EditorSave } from './useEditorSave';

/** The two ways out of an editor that lose nothing: `store` saves it, and `leave` asks first when anything is unsaved. */
export function useLeaving(save: EditorSave, name: string | undefined) {
  const parts = useUnsavedParts();
  const apart = parts.find(({ storedApart }) => storedApart)?.storedApart;
  const canSave = save.enabled && apart === undefined;
  const typing = useUnsavedTyping(parts.length > 0, {
    name,
    save: canSave ? () => save.run() : undefined,
    discard: save.close,
  });

  // A Save closes the editor, which would be the end of a text that it doesn't store.
  const [isRefused, setRefused] = useState(false);
  if (isRefused && !apart) setRefused(false);
  return {
    refusal: isRefused ? `Not saved yet: closing would lose ${apart}. Finish it or clear it first.` : null,
    /** Answers whether all is stored. */
    async store(): Promise<boolean> {
      if (!apart) return typing.save();
      setRefused(true);
      return false;
    },
    leave: (): void => typing.leaveBy(save.close),
  };
}
