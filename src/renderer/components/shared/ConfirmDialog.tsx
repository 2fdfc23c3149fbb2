import { Button } from './Button';
import { Modal } from './Modal';

/** The question before something is destroyed. Its caller closes it when the action is done. */
export function ConfirmDialog({
  open,
  onOpenChange,
  title,
  description,
  confirmLabel = 'Delete',
  onConfirm,
  loading = false,
}: {
  open: boolean;
  onOpenChange(open: boolean): void;
  title: string;
  description: string;
  confirmLabel?: string;
  onConfirm(): void;
  loading?: boolean;
}) {
  return (
    <Modal
      open={open}
      onClose={() => loading || onOpenChange(false)}
      title={title}
      description={description}
      actions={
        <>
          <Button disabled={loading} onClick={() => onOpenChange(false)}>
            Cancel
          </Button>
          <Button tone="danger" busy={loading && 'Deleting...'} onClick={onConfirm}>
            {confirmLabel}
          </Button>
        </>
      }
    />
  );
}
