import { useState } from 'react';
import type { Arrangement } from '../../../shared/types/arrangement';
import { useAction } from '../../hooks/useAction';
import { Button } from '../shared/Button';
import { Failure } from '../shared/Failure';
import { Field } from '../shared/Field';
import { Modal } from '../shared/Modal';

/** What an arrangement is called, and what the author wants to remember of it. */
export function ArrangementDialog({
  arrangement,
  onSaved,
  onClose,
}: {
  arrangement: Arrangement;
  onSaved(): void;
  onClose(): void;
}) {
  const [name, setName] = useState(arrangement.name);
  const [notes, setNotes] = useState(arrangement.notes);
  const saving = useAction(async () => {
    if (name.trim() !== arrangement.name) await taleweft.arrangement.rename(arrangement.id, name.trim());
    if (notes !== arrangement.notes) await taleweft.arrangement.setNotes(arrangement.id, notes);
    onSaved();
  });
  async function save(): Promise<void> {
    if (name.trim() !== '' && (await saving.run())) onClose();
  }
  return (
    <Modal
      open
      strict
      onClose={onClose}
      title="Name and notes"
      width="medium"
      actions={
        <>
          <Button disabled={saving.busy} onClick={onClose}>
            Cancel
          </Button>
          <Button tone="primary" disabled={name.trim() === ''} busy={saving.busy && 'Saving…'} onClick={save}>
            Save
          </Button>
        </>
      }
    >
      <Field focusFirst label="Name" value={name} onChange={setName} onEnter={save} />
      <Field label="Notes" lines={5} value={notes} onChange={setNotes} />
      <Failure sentence={saving.failure} />
    </Modal>
  );
}
