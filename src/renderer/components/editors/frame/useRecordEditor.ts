import { useState } from 'react';
import type { RecordChanges } from '../../../../shared/records/listChange';
import type { HistoryKind } from '../../../../shared/types/facts/history';
import type { ImageEdits } from '../../../../shared/types/records/image';
import type { StagedImages } from '../../pictures/useStagedImages';
import { type EditorSave, useEditorSave } from './useEditorSave';
import { type StagedForm, useStagedForm } from './useStagedForm';

interface RecordEditing<Stored> {
  kind: HistoryKind;
  /** None for a new record. */
  record: Stored | null | undefined;
  blank: Stored;
  pictures?: StagedImages;
  create(data: NoInfer<Stored>): Promise<unknown>;
  /** Fails when it is refused. */
  rename(from: string, to: string): Promise<unknown>;
  update(name: string, data: RecordChanges<NoInfer<Stored>>, imageEdits: ImageEdits | undefined): Promise<unknown>;
  onClose(): void;
}

interface RecordEditor<Stored> {
  form: StagedForm<Stored>;
  /** What the record is called in the series now, whatever is typed; none while it is new. Its panes take this one. */
  storedName: string | undefined;
  save: EditorSave;
}

/** The form and the Save of a record whose name is one of its fields: a new name is stored first, then the rest. */
export function useRecordEditor<Stored extends { name: string }>(editing: RecordEditing<Stored>): RecordEditor<Stored> {
  const { record, pictures } = editing;
  const form = useStagedForm(record ?? editing.blank);
  const [storedName, setStoredName] = useState(record?.name);
  const name = form.values.name.trim();

  async function write(imageEdits?: ImageEdits): Promise<void> {
    if (storedName === undefined) {
      await editing.create({ ...form.toSave, name });
      return;
    }
    // It may have been renamed elsewhere. The old name in the form is then nobody's wish.
    const nameNow = await taleweft.identity.nameNow(editing.kind, storedName);
    const newName = name === storedName ? nameNow : name;
    if (newName !== nameNow) await editing.rename(nameNow, newName);
    // The update may still fail, and the next Save must not begin from a name that is gone.
    setStoredName(newName);
    if (newName !== name) form.set({ name: newName } as Partial<Stored>);
    await editing.update(newName, form.toUpdate, imageEdits);
  }

  const save = useEditorSave(() => (pictures ? pictures.saveWith(write) : write()), name !== '', editing.onClose);
  return { form, storedName, save };
}
