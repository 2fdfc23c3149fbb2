import { useState } from 'react';
import type { Arrangement } from '../../../shared/types/sections/arrangement';
import { useAction } from '../../hooks/useAction';
import { FormDialog } from '../shared/dialogs/FormDialog';
import { Field } from '../shared/fields/Field';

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
    <FormDialog
      title="Name and notes"
      width="medium"
      action={saving}
      submitLabel="Save"
      busyLabel="Saving…"
      canSubmit={name.trim() !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <Field focusFirst label="Name" value={name} onChange={setName} onEnter={save} />
      <Field label="Notes" lines={5} value={notes} onChange={setNotes} />
    </FormDialog>
  );
}
