import type { Leaving } from '../../hooks/useUnsavedTyping';
import { Button } from './Button';
import { Modal } from './Modal';

/** Asked once before typing would be lost. Whatever isn't a clear answer keeps it. */
export function UnsavedTypingDialog({
  leaving,
  name,
  saving,
  onSave,
}: {
  leaving: Leaving | null;
  /** What the author is writing. */
  name: string;
  saving: boolean;
  onSave(): void;
}) {
  return (
    <Modal
      open={leaving !== null}
      onClose={() => saving || leaving?.stay()}
      title="Save what you typed?"
      description={`“${name}” has changes that are not saved yet.`}
      width="medium"
      actions={
        <>
          <Button tone="quietDanger" className="mr-auto" disabled={saving} onClick={leaving?.leave}>
            Discard
          </Button>
          <Button disabled={saving} onClick={leaving?.stay}>
            Keep typing
          </Button>
          <Button tone="primary" data-focus-first busy={saving && 'Saving…'} onClick={onSave}>
            Save
          </Button>
        </>
      }
    />
  );
}
