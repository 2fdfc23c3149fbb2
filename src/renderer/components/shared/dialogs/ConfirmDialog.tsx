import type { ReactNode } from 'react';
import { Button } from '../buttons/Button';
import { Modal } from './Modal';

/** The question before something is destroyed. Its caller closes it when the action is done. */
export function ConfirmDialog({
  open,
  onOpenChange,
  title,
  description,
  confirmLabel = 'Delete',
  busyLabel = confirmLabel.startsWith('Delete') ? 'Deleting...' : 'Working…',
  tone = 'danger',
  onConfirm,
  loading = false,
  failure,
  children,
}: {
  open: boolean;
  onOpenChange(open: boolean): void;
  title: string;
  description: string;
  confirmLabel?: string;
  /** What the button reads while `loading`. */
  busyLabel?: string;
  /** `primary` for a step that is worth a question and destroys nothing. */
  tone?: 'danger' | 'primary';
  onConfirm(): void;
  loading?: boolean;
  /** Why it didn't work; the question stays, so that it can be tried again. */
  failure?: string | null;
  /** What else she can choose there. */
  children?: ReactNode;
}) {
  return (
    <Modal
      open={open}
      onClose={() => loading || onOpenChange(false)}
      title={title}
      description={description}
      failure={failure}
      actions={
        <>
          <Button disabled={loading} onClick={() => onOpenChange(false)}>
            Cancel
          </Button>
          <Button tone={tone} busy={loading && busyLabel} onClick={onConfirm}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      {children}
    </Modal>
  );
}
