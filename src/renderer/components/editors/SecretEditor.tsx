/*
 * Builds the editor for one secret. It uses useStagedForm and useEditorSave directly instead of
 * useRecordEditor, because a stored secret cannot be renamed here and there is no rename step to
 * run. The write function picks create or update by whether a secret was passed in.
 */
import { SECRET_FIELDS } from '../../../shared/facts/bibleFields';
import { fieldLabel } from '../../../shared/history/fieldLabels';
import { emptySecret } from '../../../shared/records/blankRecords';
import { nameMissingMessage } from '../../../shared/records/recordRefusals';
import type { SecretProfile } from '../../../shared/types/records/records';
import { useWritingStore } from '../../stores/writingStore';
import { DisclosurePanel } from '../disclosure/DisclosurePanel';
import { Fold } from '../shared/layout/Fold';
import { EditorFrame } from './frame/EditorFrame';
import { EditorOpening, type EditorProps } from './frame/EditorOpening';
import { type FormField, FormFields } from './frame/FormFields';
import { useEditorSave } from './frame/useEditorSave';
import { useStagedForm } from './frame/useStagedForm';

/**
 * Looked up by field name. A field without an entry simply gets no note, and array fields show
 * "Comma-separated." instead of anything listed here.
 */
const HINT: Record<string, string> = {
  secretType: 'e.g. a hidden identity, a crime, a relationship.',
  content: 'The concealed truth itself, stated plainly.',
  leverage: 'The power it gives whoever holds it.',
  stakes: 'What the keeper loses if it comes out.',
  carrier: 'An object or document that proves it, if any.',
  firstHinted: 'Where the reader first gets a glimpse.',
};
const MULTILINE = new Set(['content', 'leverage', 'stakes', 'revelation']);

/**
 * Separate from FIELDS because it is shown for a new secret and left out for a stored one.
 */
const NAME: FormField<SecretProfile> = {
  field: 'name',
  label: 'Name',
  note: 'A short name you will recognise, e.g. "The forged will".',
};
/**
 * Turns the shared field list into form fields. A field of kind "array" is typed as
 * comma-separated text; the others take their note from HINT.
 */
const FIELDS = SECRET_FIELDS.map(
  ({ field, kind }): FormField<SecretProfile> => ({
    field: field as keyof SecretProfile,
    label: fieldLabel('secret', field),
    multiline: MULTILINE.has(field),
    commaSeparated: kind === 'array',
    note: kind === 'array' ? 'Comma-separated.' : HINT[field],
  }),
);

function SecretForm({ secret, onClose }: { secret?: SecretProfile | null; onClose(): void }) {
  const form = useStagedForm(secret ?? emptySecret);
  // An update is addressed by the name the secret came with. A create puts the trimmed name over
  // the staged one, so " The forged will " is created as "The forged will".
  async function write(): Promise<void> {
    const { createSecret, updateSecret } = useWritingStore.getState();
    const name = form.toSave.name.trim();
    // Throwing is how a blank name is refused: the error leaves write before either store action
    // is called.
    if (name === '') throw new Error(nameMissingMessage('secret'));
    await (secret ? updateSecret(secret.name, form.toUpdate) : createSecret({ ...form.toSave, name }));
  }
  // The condition is a plain true, even while the name is blank, since write does that check
  // itself.
  const save = useEditorSave(write, true, onClose);
  // The disclosure panel refers to the secret by name, so it has to wait until there is a stored
  // one.
  return (
    <EditorFrame
      title={secret?.name ?? 'Create Secret'}
      description={
        secret
          ? "Every Save is kept in this secret's History. A secret's name cannot be changed here."
          : 'A concealed truth: what is hidden, who hides it, who it is hidden from, and how it comes out.'
      }
      record={{ kind: 'secret', subjectRef: secret?.name }}
      save={save}
    >
      <FormFields form={form} fields={secret ? FIELDS : [NAME, ...FIELDS]} />
      {secret && (
        <Fold flush title="What the reader knows">
          <DisclosurePanel subjectKind="secret" subjectRef={secret.name} />
        </Fold>
      )}
    </EditorFrame>
  );
}

export function SecretEditor({ secret, ...editor }: EditorProps & { secret?: SecretProfile | null }) {
  return (
    <EditorOpening {...editor} on={secret?.name}>
      {(onClose) => <SecretForm secret={secret} onClose={onClose} />}
    </EditorOpening>
  );
}
