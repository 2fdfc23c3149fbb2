import type { KnowledgeNote, NoteKind } from '../../../shared/types/records/records';
import { useWritingStore } from '../../stores/writingStore';
import { Field } from '../shared/fields/Field';
import { Failure } from '../shared/status/Failure';
import { EditorFrame } from './frame/EditorFrame';
import { EditorOpening, type EditorProps } from './frame/EditorOpening';
import { useEditorSave } from './frame/useEditorSave';
import { useStagedForm } from './frame/useStagedForm';
import { useStoredRecord } from './frame/useStoredRecord';

const KINDS = {
  role: { title: 'Role', get: 'getRole', create: 'createRole', update: 'updateRole' },
  reference: { title: 'Reference', get: 'getReference', create: 'createReference', update: 'updateReference' },
} as const;

function ContentForm({ kind, name, onClose }: { kind: NoteKind; name: string | undefined; onClose(): void }) {
  const { title, get, create, update } = KINDS[kind];
  const isNew = name === undefined;
  const storedNote = useStoredRecord(kind, name, taleweft.writing[get]);
  const isReady = isNew || storedNote.data !== null;
  const { values, set } = useStagedForm<KnowledgeNote>(storedNote.data ?? { name: name ?? '', content: '' });
  const save = useEditorSave(
    () => useWritingStore.getState()[isNew ? create : update](values.name, values.content),
    isReady && values.name.trim() !== '',
    onClose,
  );
  return (
    <EditorFrame
      title={isNew ? `Create ${title}` : `Edit ${title}: ${name}`}
      record={{ kind, subjectRef: name }}
      save={save}
    >
      <Field label="Name" disabled={!isNew} value={values.name} onChange={(typed) => set({ name: typed })} />
      <Failure sentence={storedNote.failure} onRetry={storedNote.reload} />
      {/* The box stands from the start, so that it has the caret when its text arrives. */}
      {storedNote.failure === null && (
        <Field
          code
          label="Content"
          lines={16}
          focusFirst={!isNew}
          readOnly={!isReady}
          placeholder={isReady ? `Write ${kind} content in markdown...` : 'Loading...'}
          value={values.content}
          onChange={(content) => set({ content })}
        />
      )}
    </EditorFrame>
  );
}

/** A role or a reference note: a name, and a text in Markdown. */
export function ContentEditor({ kind, name, ...editor }: EditorProps & { kind: NoteKind; name?: string | null }) {
  return (
    <EditorOpening {...editor} on={name}>
      {(onClose) => <ContentForm key={kind} kind={kind} name={name ?? undefined} onClose={onClose} />}
    </EditorOpening>
  );
}
