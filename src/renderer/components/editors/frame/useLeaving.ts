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
  return {
    store(): void {
      // A Save closes the editor, and would take such a text along.
      if (apart) save.setFailure(`Nothing was saved yet: this would lose ${apart}. Finish it or clear it first.`);
      else void typing.save();
    },
    leave: (): void => typing.leaveBy(save.close),
  };
}
