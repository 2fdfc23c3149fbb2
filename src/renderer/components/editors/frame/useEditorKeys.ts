import type { KeyboardEvent } from 'react';
import { saveKeySaves } from '../../../../shared/records/keyChords';
import { placeInDialog } from '../../../hooks/useUnsavedTyping';

/** Ctrl+S, or Cmd+S. Answers the listener for the editor's panel; a key that doesn't save passes on untouched. */
export function useEditorKeys(saveEnabled: boolean, save: () => unknown): (event: KeyboardEvent) => void {
  return (event) => {
    if (!saveKeySaves(event, { saveEnabled, ...placeInDialog(event) })) return;
    event.preventDefault();
    event.stopPropagation();
    save();
  };
}
