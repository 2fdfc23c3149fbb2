import { useEffect, useRef } from 'react';
import { type Action, useAction } from '../../../hooks/useAction';

export interface EditorSave extends Action<[]> {
  /** Whether the form may be saved as it stands. */
  enabled: boolean;
  close(): void;
}

/** An editor's Save: success closes the editor, a failure leaves it as it was typed. */
export function useEditorSave(write: () => Promise<unknown>, enabled: boolean, onClose: () => void): EditorSave {
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  // A write can outlast its editor. By then the author may be typing in the next one, which it must not close.
  function close(): void {
    if (isOpen.current) onClose();
  }

  const saving = useAction(async () => {
    await write();
    close();
  });
  return { ...saving, enabled, close };
}
