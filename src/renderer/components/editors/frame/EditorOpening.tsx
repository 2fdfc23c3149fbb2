import type { ReactNode } from 'react';
import { UnsavedParts } from '../../../hooks/useUnsavedParts';
import { DialogBoundary } from '../../shared/dialogs/DialogBoundary';

/** What the host of any editor gives it. */
export interface EditorProps {
  open: boolean;
  onOpenChange(open: boolean): void;
}

/**
 * An editor's state lives for one opening on one record. The record counts by its name: a list that is read anew hands
 * in another object for the same record, and must not cost what was typed.
 */
export function EditorOpening({
  open,
  onOpenChange,
  on,
  children,
}: EditorProps & {
  /** The record's name; none for a new one. */
  on?: string | null;
  children(onClose: () => void): ReactNode;
}) {
  if (!open) return null;
  const onClose = (): void => onOpenChange(false);
  return (
    <DialogBoundary key={on ?? ''} onClose={onClose}>
      <UnsavedParts>{children(onClose)}</UnsavedParts>
    </DialogBoundary>
  );
}
